#include "setup/two_channels/multi_channel_dialog.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "link/instrument_link.h"
#include "model/preferences.h"
#include "report/print_report.h"
#include "setup/channel_file_kinds.h"
#include "setup/pulser/readiness.h"
#include "setup/two_channels/channel_pair.h"
#include "setup/two_channels/setup_report.h"
#include "ui/file_dialog.h"
#include "ui/message_box.h"
#include "ui/pictures.h"
#include "ui/progress.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QButtonGroup>
#include <QPainter>

CDLG_MultiChannel::CDLG_MultiChannel() : CChannelListScreen(IdNext) {
    MakeControls();
    m_sendAgain.setSingleShot(true);
    m_sendAgain.callOnTimeout(this, [this] { SendAllChannelParams(); });
}

/// Whoever comes back finds the channels as he left them, not as a file has them.
CDLG_MultiChannel::~CDLG_MultiChannel() {
    if (!IsInitialised() || m_list.CollectActiveChannels().empty())
        return;
    m_list.SetupFile.Loaded = false;
    StoreChannelList(m_list);
    StoreChannelSettings(m_list);
}

void CDLG_MultiChannel::MakeControls() {
    constexpr int PanelIds[] = {1490, 1492};
    QRect half(5, 5, (DesignSize().width() - 15) / 2, DesignSize().height() - 55);
    for (const int n : PairedChannels) {
        m_panels[size_t(n - 1)] =
            std::make_unique<CCTL_ChannelSettings>(*m_list.GetChannel(n), half.size());
        Put(&Panel(n), PanelIds[n - 1], half);
        connect(&Panel(n), &CCTL_ChannelSettings::Touched, this,
                [=, this] { SelectActivePanel(n); });
        half.translate(half.width() + 5, 0);
    }

    const int top = ButtonPlace(0).top();
    Put(new QGroupBox(LangText(Text::FiringMode)), IdFiringMode, {85, top - 4, 225, 44});
    Put(new QRadioButton(LangText(Text::Parallel)), IdParallel, {95, top + 16, 95, 20});
    Put(new QRadioButton(LangText(Text::Sequential)), IdSequential, {195, top + 16, 110, 20});
    for (const int id : {IdFiringMode, IdParallel, IdSequential})
        FindControl(id)->setFont(UiFont(8.5));
    auto* modes = new QButtonGroup(this); // else Qt counts the panels' strip types among them
    for (const int id : {IdParallel, IdSequential})
        modes->addButton(&Control<QRadioButton>(id));

    constexpr std::tuple<int, Text, PictureId> Buttons[] = {
        {IdFreeze, Text::Freeze, PictureId::Freeze},
        {IdPrint, Text::Print, PictureId::Print},
        {IdLoad, Text::Open, PictureId::Open},
        {IdSave, Text::Save, PictureId::Save}};
    for (int left = 325; const auto& [id, text, icon] : Buttons)
        AddButton(id, LangText(text), ButtonPlace(left += 75)).SetIcon(PictureIcon(icon), 16, 16);
}

void CDLG_MultiChannel::OnInitDialog() {
    TakeKeys({.ArrowsOnPress = true, .ArrowCapture = true});
    setFocus();
    m_activePanel = 1;
    RefreshPanels();
    SetFrozen(false);
    for (const auto& panel : m_panels)
        panel->ForgetAScan();

    RequestSetUpRate();
    SendChannels();
    StreamForSetUp();
    QTimer::singleShot(0, this, &CDLG_MultiChannel::TellValues);
}

/// What is in force in place of what was set. True when there was something to tell.
bool CDLG_MultiChannel::TellValues() {
    QStringList texts;
    for (const CChannelSettingsEntry* entry : m_list.CollectActiveChannels()) {
        ValueNotice notice = Panel(entry->Channel).TakeNotice();
        notice.AddLimits(*entry->Settings);
        if (!notice.IsEmpty())
            texts << LangText(Text::SettingsOfChannel).arg(entry->Channel) + u'\n' +
                         notice.Words(*entry->Settings);
    }
    if (!texts.isEmpty())
        ModalMessageBox(this, texts.join(QLatin1String("\n\n")), MessageIcon::Information);
    return !texts.isEmpty();
}

// --- What it shows

/// After every change of which channels there are.
void CDLG_MultiChannel::RefreshPanels() {
    Listen();
    const size_t count = m_list.ActiveNumbers().size();
    for (const int n : PairedChannels)
        Panel(n).BindChannel(n == m_list.FirstActiveChannel());
    SelectActivePanel(count == 1 ? m_list.FirstActiveChannel() : m_activePanel);

    Control<QRadioButton>(m_list.FiresInParallel() ? IdParallel : IdSequential).setChecked(true);
    for (const int id : {IdFiringMode, IdParallel, IdSequential})
        FindControl(id)->setVisible(count > 1);
    for (const int id : {IdFreeze, IdPrint, IdNext})
        EnableControl(id, count > 0);

    QString caption = LangText(Text::MultiChannelSettings);
    if (const SplitPath file = SplitFilePath(m_list.SetupFile.Path);
        m_list.SetupFile.Loaded && file.hasExtension)
        caption += QLatin1String(" - ") + file.name;
    setWindowTitle(caption);
    Client()->update();
}

void CDLG_MultiChannel::SelectActivePanel(int n) {
    m_activePanel = n;
    for (const int other : PairedChannels)
        Panel(other).SetActive(other == n);
}

void CDLG_MultiChannel::OnPaint(QPainter& painter) {
    painter.setPen(ThemeColor(ThemeSmallButtonTextDisabled));
    painter.setFont(UiFont(11 * ZoomOf(*this)));
    for (const int n : PairedChannels)
        if (Panel(n).isHidden())
            painter.drawText(Panel(n).geometry(), Qt::AlignCenter,
                             LangText(Text::ChannelNotUsed).arg(n));
}

void CDLG_MultiChannel::ShowPulserAlarm(const QString& message) {
    for (const auto& panel : m_panels)
        panel->AScan().ShowBlinkingMessage(message);
}

void CDLG_MultiChannel::WriteReport(CPrinter& printer) const {
    WriteSetupReport(m_list, {{1, &Panel(1).AScan()}, {2, &Panel(2).AScan()}}, printer);
}

// --- The instrument

/// And once more, when the instrument has had time for its firing mode.
void CDLG_MultiChannel::SendChannels() {
    SendAllChannelParams();
    SendFiringMode();
    m_sendAgain.start(std::chrono::milliseconds(500));
}

void CDLG_MultiChannel::SendFiringMode() {
    InstrumentLink().Send(Command::FiringMode, int32_t(m_list.FiresInParallel()));
}

void CDLG_MultiChannel::OnDataPacket(const CLinkDataRecord& record) {
    for (const auto& panel : m_panels)
        panel->OnDataPacket(record);
}

bool CDLG_MultiChannel::IsFrozen() const {
    const CPulrec* first = m_list.GetChannelSettings(m_list.FirstActiveChannel());
    return first && first->Freeze != FreezeMode::Live;
}

void CDLG_MultiChannel::SetFrozen(bool on) {
    for (const CChannelSettingsEntry* entry : m_list.CollectActiveChannels()) {
        CPulrec& channel = *entry->Settings;
        channel.SetFreezeMode(on ? FreezeMode::Frozen : FreezeMode::Live);
        // A settings file can bring a gate view with which nothing is recorded.
        if (!on && !UnmetConditions(Needs::SurfaceInAScans, channel, {}).empty())
            channel.EndGateView();
    }
    SetText(IdFreeze, LangText(on ? Text::Unfreeze : Text::Freeze));
}

void CDLG_MultiChannel::KeepAScans(std::function<void()> command, QWidget* asksOver) {
    std::vector<LiveData*> live;
    for (const int n : m_list.ActiveNumbers())
        live.push_back(&Panel(n).Data());
    m_keepAScans.Then(std::move(live), std::move(command), asksOver);
}

// --- Commands

void CDLG_MultiChannel::OnNext() {
    SetFrozen(false);
    if (!TellValues()) // he sees what is in force before he records with it
        Leave(StageResult::Next);
}

void CDLG_MultiChannel::OnCommand(int id) {
    for (const auto& panel : m_panels) // no strip goes on that the last change has made impossible
        panel->Refresh();
    switch (id) {
    case IdFreeze:
        if (!IsFrozen())
            return KeepAScans([this] { SetFrozen(true); });
        SetFrozen(false);
        TellValues();
        return;
    case IdPrint:
        return KeepAScans(
            [this] { PrintReport(this, [this](CPrinter& printer) { WriteReport(printer); }); },
            this);
    case IdLoad:
        return OnLoad();
    case IdSave:
        return KeepAScans([this] { OnSave(); }, this);
    case IdNext:
        return OnNext();
    case IdParallel:
    case IdSequential:
        m_list.ParallelFiring = id == IdParallel;
        return SendFiringMode();
    default:
        CChannelListScreen::OnCommand(id);
    }
}

void CDLG_MultiChannel::OnKey(InstrumentKey key) {
    switch (key) {
    case InstrumentKey::F6:
        return PressSoon(IdFreeze);
    case InstrumentKey::F11:
        return PressSoon(IdLoad);
    case InstrumentKey::F12:
        return PressSoon(IdSave);
    case InstrumentKey::F8:
    case InstrumentKey::Escape:
        return CChannelListScreen::OnKey(key);
    default:
        Panel(m_activePanel).OnInstrumentKey(key);
    }
}

// --- The file

static FileDialogOptions SetupFileOptions() {
    return {.Folder = GetAppPreferences().GetDefaultFolder(ScanStage::MultiChannelSettings),
            .Kinds = {{LangText(Text::MultiChannelSettings), SetupFileExtension}},
            .Prefix = QStringLiteral("MCS"),
            .Title = SelectFileTitle()};
}

static std::optional<QString> RememberSetupFolder(std::optional<QString> path) {
    if (path)
        GetAppPreferences().SetDefaultFolder(ScanStage::MultiChannelSettings,
                                             QFileInfo(*path).absolutePath());
    return path;
}

void CDLG_MultiChannel::OnSave() {
    const FileWriter file = MakeSetupFile(m_list, m_activePanel); // what the operator sees now
    const auto path = RememberSetupFolder(ShowSaveFileDialog(this, SetupFileOptions()));
    if (!path)
        return;
    const ResultCode result = SaverOf(this)(file, *path);
    if (result == ResultCode::Ok)
        m_list.SetupFile.Path = *path;
    TellFailure(this, LangText(Text::FileNotSaved), *path, result);
}

void CDLG_MultiChannel::OnLoad() {
    const auto path = RememberSetupFolder(ShowOpenFileDialog(this, SetupFileOptions()));
    if (!path)
        return;
    const ResultCode result = LoadSetupFile(*path, m_list, m_activePanel, [this] {
        const auto isLost = [this](int n) { return HasOwnSettings(m_list, n, true); };
        return std::ranges::none_of(PairedChannels, isLost) ||
               Agrees(this, Text::LoseSettingsQuestion);
    });
    if (result != ResultCode::Ok)
        return TellFailure(this, LangText(Text::FileNotOpened), *path, result);
    m_list.SetupFile = {*path, true};
    SetFrozen(true);
    RefreshPanels();
    m_sendAgain.stop();
    if (!CheckPrfConsistency())
        return;
    SendChannels();
    TellValues();
}
