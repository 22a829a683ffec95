#include "setup/multi_ascan/pane_grid.h"

#include "model/multi_ascan.h"
#include "ui/base_dialog.h"

static const QString MenuModeName = QStringLiteral("MenuMode");

static PaneChoices ChoicesOf(const CChannelSettingsEntry& view) {
    int16_t menuMode = 0;
    ViewKey(view.Channel).ReadShort(MenuModeName, menuMode);
    return {.Measurements = menuMode == 1, .ScanType = view.WantedStrip()};
}

CCTL_MGPRAScan::CCTL_MGPRAScan(QWidget* parent, CPulrec& wideChannel)
    : QWidget(parent), m_wideChannel(wideChannel) {}

// --- The views

void CCTL_MGPRAScan::CreatePanes() {
    constexpr int FirstPaneId = 13312;
    for (int i = Count(); i < m_views.Count(); ++i) {
        auto& pane = *m_panes.emplace_back(std::make_unique<CCTL_MASinglePRAScan>(
            this, *m_views.GetChannel(i + 1), m_wideChannel));
        SetControlId(&pane, FirstPaneId + i);
        if (!IsOfFile())
            pane.SetChoices(ChoicesOf(*m_views.GetChannel(i + 1)));
        connect(&pane, &CCTL_MASinglePRAScan::Changed, this, &CCTL_MGPRAScan::ViewChanged);
        connect(&pane, &CCTL_MASinglePRAScan::Activated, this, [this, i] { Activate(i); });
        connect(&pane, &CCTL_MASinglePRAScan::ZoomAsked, this, [this, i] {
            Activate(i);
            emit ZoomAsked();
        });
    }
    Activate(0);
    Layout();
    for (const auto& pane : m_panes)
        pane->show();
}

void CCTL_MGPRAScan::LoadSettings() {
    m_panes.clear();
    LoadViews(m_views, m_wideChannel);
    CreatePanes();
}

void CCTL_MGPRAScan::SaveSettings() const {
    if (IsOfFile())
        return;
    for (const CChannelSettingsEntry* view : m_views.CollectActiveChannels()) {
        SaveView(*view, m_wideChannel);
        ViewKey(view->Channel)
            .WriteShort(MenuModeName, Pane(view->Channel - 1).Choices().Measurements);
    }
}

void CCTL_MGPRAScan::SetCount(int count) {
    SaveSettings(); // of those that go, too
    const int before = Count();
    for (int n = before; n > count; --n) {
        const PaneChoices choices = Pane(n - 1).Choices();
        m_panes.pop_back();
        if (IsOfFile())
            m_switchedOff.push_back({std::move(m_views.GetChannel(n)->Settings), choices});
    }
    m_views.Resize(count, ChannelKind::Offline);
    std::vector<std::optional<PaneChoices>> choices;
    for (int n = before + 1; n <= count; ++n) {
        choices.emplace_back();
        if (!IsOfFile() && IsViewStored(n)) { // perhaps on an earlier visit
            LoadView(*m_views.GetChannel(n), m_wideChannel);
            continue;
        }
        StartView(*m_views.GetChannel(n), m_wideChannel);
        CPulrec& channel = *m_views.GetChannelSettings(n);
        if (m_switchedOff.empty()) {
            channel.CopyFrom(*m_views.GetChannelSettings(n - 1));
        } else {
            channel.CopyFrom(*m_switchedOff.back().Channel);
            choices.back() = m_switchedOff.back().Choices;
            m_switchedOff.pop_back();
        }
    }
    CreatePanes();
    for (int i = before; i < count; ++i)
        if (const auto& kept = choices[size_t(i - before)])
            Pane(i).SetChoices(*kept);
}

ViewPackage CCTL_MGPRAScan::MakePackage() const {
    ViewPackage package{RecordOfWide(m_wideChannel), {}, Pane(0).Channel().AScanLogic};
    for (const auto& pane : m_panes)
        package.Panes.push_back({RecordOf(pane->Channel()), pane->Choices()});
    return package;
}

/// Views are windows at fixed times, which it would move with the water. No screen leads here while
/// it is on, but a package may say so, also of one that waits for another instrument.
static void EndInterfaceGate(CPulrec& channel) {
    if (channel.At(Param::IEActive).OwnValue() != 0)
        channel.ChangeParamValue(Param::IEActive, 0);
}

void CCTL_MGPRAScan::TakePackage(const ViewPackage& package) {
    SaveSettings();
    m_panes.clear();
    m_switchedOff.clear();
    TakeRecord(m_wideChannel, package.WideChannel);
    if (!IsOfFile())
        EndInterfaceGate(m_wideChannel);
    for (int n = 1; n <= MostViews && !IsOfFile(); ++n) // those that are off belong to others
        ForgetView(n);
    m_views.Allocate(int(package.Panes.size()), ChannelKind::Offline);
    for (int n = 1; const ViewPackage::Pane& stored : package.Panes) {
        CChannelSettingsEntry& view = *m_views.GetChannel(n++);
        StartView(view, m_wideChannel);
        TakeRecord(*view.Settings, stored.Channel);
        EndInterfaceGate(*view.Settings);
        view.Settings->AScanLogic = package.AScanLogic;
        OpenWindowParams(*view.Settings);
    }
    CreatePanes();
    for (int i = 0; i < Count(); ++i)
        if (const auto& choices = package.Panes[size_t(i)].Choices)
            Pane(i).SetChoices(*choices);
    Activate(0);
    SetFreezeMode(FreezeMode::Frozen);
}

// --- A-scans

void CCTL_MGPRAScan::TakeAScan(const CAScan& wide) {
    for (const auto& pane : m_panes)
        ProcessWideAScan(m_wideChannel, pane->Channel(), wide.Traces());
}

void CCTL_MGPRAScan::ShowAScans() {
    for (const auto& pane : m_panes)
        pane->ShowAScan();
}

void CCTL_MGPRAScan::ForgetAScans() {
    for (const auto& pane : m_panes)
        pane->Channel().CurrentAScan().Resize(0);
    ShowAScans();
}

void CCTL_MGPRAScan::SetFreezeMode(FreezeMode mode) {
    m_wideChannel.SetFreezeMode(mode);
    for (const auto& pane : m_panes) {
        CPulrec& view = pane->Channel();
        // What comes from the instrument is formed as the inspection will, not as a package was.
        if (mode != FreezeMode::Frozen && !IsOfFile())
            view.AScanLogic = m_wideChannel.AScanLogic;
        view.SetFreezeMode(mode);
    }
}

FreezeMode CCTL_MGPRAScan::NextFreeze() const {
    if (m_wideChannel.Freeze == FreezeMode::Live)
        return FreezeMode::Frozen;
    const bool rectified = std::ranges::all_of(
        m_panes, [](const auto& pane) { return IsRectified(pane->Channel().GetDisplayMode()); });
    return m_wideChannel.Freeze == FreezeMode::Frozen && rectified ? FreezeMode::PeakHold
                                                                   : FreezeMode::Live;
}

// --- Look

void CCTL_MGPRAScan::Activate(int index) {
    m_active = index;
    for (int i = 0; i < Count(); ++i)
        Pane(i).SetActive(i == index);
}

void CCTL_MGPRAScan::Layout() {
    constexpr int Gap = 6;
    const int rows = (Count() + 1) / 2;
    for (int i = 0; i < Count(); ++i) {
        const QSize cell((width() + Gap) / 2, (height() + Gap) / rows);
        Pane(i).setGeometry(i % 2 * cell.width(), i / 2 * cell.height(), cell.width() - Gap,
                            cell.height() - Gap);
        Pane(i).SetTall(rows == 1);
    }
}
