#include "views/cscan/live/live_cscan.h"

#include "foundation/exceptions.h"
#include "foundation/language.h"
#include "link/instrument_link.h"
#include "model/channel/channel_list.h"
#include "model/cscan_store.h"
#include "platform/paths.h"
#include "platform/station.h"
#include "ui/screen_tools.h"
#include "views/cscan/live/hand_scanner.h"
#include "views/cscan/live/motor_scanner.h"

#include <cmath>

static constexpr int TickInterval = 100, PictureInterval = 50; ///< ms

static CXYEncoderSettings LoadScanSetup(CScanKind kind, LengthUnit unit) {
    if (kind == CScanKind::FloorMap)
        return CFloorMapSettings::LoadFromRegistry(unit);
    if (kind == CScanKind::MotorXY)
        return CMotorXYScanSettings::LoadFromRegistry(unit);
    return CXYScanSettings::LoadFromRegistry(unit);
}

static CXYEncoderSettings LoadScanSetupFor(CScanKind kind, const CPulrec& channel) {
    CXYEncoderSettings setup = LoadScanSetup(kind, channel.MetricUnit);
    const bool can = CanNormalizeToDac(channel, kind == CScanKind::FloorMap);
    std::visit([can](auto& record) { record.NormalizeToDAC &= can; }, setup);
    return setup;
}

static std::unique_ptr<LiveScanner> MakeScanner(CDLGT_CScan& screen,
                                                const CXYEncoderSettings& setup) {
    if (const auto* motor = std::get_if<CMotorXYScanSettings>(&setup))
        return std::make_unique<MotorScanner>(screen, *motor);
    return std::make_unique<HandScanner>(screen, setup);
}

// --- Its life

CDLGT_CScan::CDLGT_CScan(QWidget* parent)
    : CDialogNC({.SizeButtons = !CurrentStation().IsInstrument}, parent),
      m_channel(GetActivePulrec()) {
    SetGrowth(Growth::Own);
    ResizeClient(DesignSize);
    SetSizeLimits(size());
    MakeControls();
    m_nextPicture.setSingleShot(true);
    m_nextPicture.setInterval(PictureInterval);
    m_nextPicture.callOnTimeout(this, &CDLGT_CScan::ShowProbe);
    m_tick.callOnTimeout(this, &CDLGT_CScan::OnTick);
    connect(&m_silence, &SilenceWatch::Silent, this, &CDLGT_CScan::OnSilence);
}

CDLGT_CScan::~CDLGT_CScan() {
    LetGo();
    m_work.Abandon();
}

void CDLGT_CScan::OnInitDialog() {
    m_setup = LoadScanSetupFor(Logic().Kind, m_channel);
    m_scanner = MakeScanner(*this, m_setup);
    m_folder = Paths::ResultsRoot() + u'/' + QLatin1String(Logic().InspectionFolder);
    LoadViewState();
    Listen();
    m_channel.SendAllParams();
    m_ascan.SetChannel(m_channel);
    ShowTexts();
    LayoutControls();
    ClearScan();
    setFocus();
    TakeKeys();
    if (Setup().Code != ScreenCode::OwnWindow)
        FillDisplay(*this);

    if (Is(CScanKind::XY))
        MotorClient().SendMotorIpcFlag(true);
    m_scanner->OnOpened();
    FollowState();
}

void CDLGT_CScan::Listen() {
    m_listening.emplace(this, std::vector{1});
    m_silence.Restart();
    m_tick.start(TickInterval);
}

void CDLGT_CScan::StopListening() {
    m_listening.reset();
    m_tick.stop();
    m_services.ShowWaiting({});
    m_services.CloseStatusMessage();
}

void CDLGT_CScan::showEvent(QShowEvent* event) {
    CDialogNC::showEvent(event);
    if (event->spontaneous() || !m_away)
        return;
    m_away.reset();
    Listen();
    m_probe.reset();
    m_ascan.ForgetAScan();
    m_scanner->OnShownAgain();
    setFocus();
    FollowState();
}

/// The motor stands and no more records come before any member goes.
void CDLGT_CScan::LetGo() {
    if (!m_listening && !m_away)
        return;
    m_scanner->OnClosed();
    StopListening();
    m_away.reset();
    SaveViewState();
}

// --- The scan

void CDLGT_CScan::ClearScan() {
    m_plan.SetData(nullptr);
    m_placement.reset();
    m_scan.reset(); // there may be no room for two
    m_probe.reset();
    m_full = false;
    m_saved = SavedScan();
    m_lastPlace.reset();
    m_newPlaces = 0;
    m_services.OnScanCleared();
    m_services.Gps.ForgetPlace();
    const ResultCode result = GuardFileOperation([this] {
        m_scan = std::make_unique<CScanData>(m_setup, m_channel, m_colors);
        return ResultCode::Ok;
    });
    if (result != ResultCode::Ok) {
        QTimer::singleShot(0, this, [this] {
            ModalMessageBox(this, LangText(Text::ScanNeedsMoreMemory), MessageIcon::Error);
            OnBack();
        });
        return;
    }
    m_placement.emplace(*m_scan);
    m_plan.SetData(m_scan.get());
    ShowView();
    ShowProbe();
}

/// No hand holds a probe quite still.
static bool HasMoved(const ProbePosition& from, const ProbePosition& to) {
    constexpr double Tremble = 2; // mm, or degrees
    return std::hypot(to.X - from.X, to.Y - from.Y, to.Angle - from.Angle) > Tremble;
}

void CDLGT_CScan::AddAScan(const std::optional<ProbePosition>& position, const CAScan& scan) {
    using Placed = CScanPlacement::Placed;
    if (m_late && position)
        m_late->emplace_back(*position, scan);
    if (!m_scan || m_full || m_late || (!position && !m_probe))
        return;
    if (!m_nextPicture.isActive())
        m_nextPicture.start();
    m_probe.reset();
    if (!position)
        return;
    if (scan.SurfaceMissing) { // so its cell can be scanned again
        m_probe = {*position, !m_placement->RecordAt(*position)};
        m_placement->BreakWay();
        return;
    }
    m_scan->TakeSurface(m_channel);
    // It was made when nobody knew the length of the A-scans, or with another pulse.
    if (!m_scan->Records().Count() && (m_scan->SampleCount() != scan.SampleCount() ||
                                       !m_scan->Channel().HasSameSettings(m_channel)))
        ClearScan();
    if (!m_scan)
        return;
    const Placed placed = m_placement->AddAScan(*position, scan.Traces());
    if (placed != Placed::NoMemory) {
        m_probe = {*position, placed == Placed::Outside};
        // While the rate is told there is nothing to lose, nor by one place: that is where the
        // probe rests before the scan, or was laid aside after saving.
        if (placed == Placed::Yes && !m_scanner->State().Waiting &&
            (!m_lastPlace || HasMoved(*m_lastPlace, *position))) {
            m_lastPlace = position;
            m_services.Gps.NotePlace(); // a probe that rests may have been carried away
            if (++m_newPlaces > 1)
                m_saved.reset();
        }
        return;
    }
    m_full = true;
    TellDeviceNewsSoon(*this, LangText(Text::ScanHasUsedUpMemory), MessageIcon::Warning);
}

void CDLGT_CScan::ShowProbe() {
    m_plan.TrackProbePosition(m_shownState.Recording ? m_probe : std::nullopt);
    ShowProbePosition();
    ShowNotice();
}

void CDLGT_CScan::ShowNotice() {
    const Text why = WhyNothingIsRecorded();
    const QString notice = m_scanner->Notice();
    m_notice.Say(!notice.isEmpty() || why == Text::NoText ? notice : LangText(why));
}

Text CDLGT_CScan::WhyNothingIsRecorded() {
    constexpr LiveTime MotorTurns = std::chrono::seconds(2); // beside the area, between two lines
    if (m_full)
        return m_saved ? Text::FullScanIsSaved : Text::ScanHasUsedUpMemory;
    if (m_late && m_shownState.Recording)
        return Text::ScanWaitsForSaving;
    if (!m_shownState.Recording || !m_probe || !m_probe->Outside) {
        m_outsideSince.reset();
        return Text::NoText;
    }
    if (!m_outsideSince)
        m_outsideSince = Now();
    if (Is(CScanKind::MotorXY) && Now() - *m_outsideSince < MotorTurns)
        return Text::NoText;
    const auto* floor = std::get_if<CFloorMapSettings>(&m_setup);
    ProbePosition turned = m_probe->Position;
    turned.Angle = floor ? floor->minAngle : 0;
    return floor && m_placement->RecordAt(turned) ? Text::AngleOutsideLimits
                                                  : Text::OutsideScanArea;
}

void CDLGT_CScan::ShowLinkStateBox(bool connected) {
    m_services.ShowStatusMessage(
        LangText(Logic().LinkMessageTitle),
        LangText(connected ? Logic().ConnectedMessage : Logic().DisconnectedMessage));
}

// --- What it hears

intptr_t CDLGT_CScan::OnMessage(const Message& message) {
    if (!m_listening)
        return 0;
    if (message.id == MessageId::AScanData) {
        if (const auto* record = message.Data<const CLinkDataRecord*>(); record && *record)
            OnDataPacket(**record);
    } else if (message.id == MessageId::Alarm) {
        OnAlarm(message.code != 0);
        return true;
    } else if (message.id == MessageId::F10Key) {
        if (!Is(CScanKind::MotorXY) || InstrumentKey(message.code) != InstrumentKey::F2)
            m_services.OnF10Key(InstrumentKey(message.code));
    } else if (m_scanner->OnMessage(message)) {
        FollowState();
    } else {
        return CDialogNC::OnMessage(message);
    }
    return 0;
}

void CDLGT_CScan::OnDataPacket(const CLinkDataRecord& record) {
    const CChannelAScans* item = ActiveChannelItem(record);
    const auto scans = item ? m_ascan.ProcessIncomingData(*item) : std::span<CAScan* const>();
    if (scans.empty())
        return;
    m_silence.Restart();
    m_services.OnRecord();
    if (m_late && !Is(CScanKind::MotorXY))
        return;
    const bool wasFull = m_full;
    m_scanner->OnRecord(record, scans);
    if (m_full && !wasFull) // not from inside its own call
        m_scanner->OnMemoryFull();
    // The bar of a wait follows the ticks.
    ScannerState state = m_scanner->State();
    if (state.Waiting && m_shownState.Waiting)
        state.Waiting = m_shownState.Waiting;
    if (state != m_shownState || m_full != wasFull)
        FollowState();
}

void CDLGT_CScan::OnAlarm(bool on) {
    m_services.Alarm.Take(on, {&m_channel}, *this);
    m_ascan.ShowBlinkingMessage(m_services.Alarm.Message());
    if (!on)
        return;
    m_scanner->OnAlarm();
    FollowState();
}

void CDLGT_CScan::OnTick() {
    m_scanner->OnTick();
    FollowState();
}

void CDLGT_CScan::OnSilence(bool isNews) {
    const bool isLost = !InstrumentLink().IsConnected(); // which the navigation tells
    if (!m_listening || (!isNews && !isLost))
        return;
    if (isLost)
        m_scanner->OnConnectionLost();
    m_ascan.ForgetAScan();
    m_probe.reset();
    const bool told = m_scanner->OnSilence();
    FollowState();
    ShowProbe();
    if (!told && !isLost)
        m_services.TellSilence(Logic().GetName(), m_shownState.Recording && !m_late && m_scan &&
                                                      m_scan->Records().Count());
}
