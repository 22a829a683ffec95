#include "views/live/base_scan.h"

#include "camera/camera_recording.h"
#include "foundation/current.h"
#include "foundation/external_settings.h"
#include "foundation/language.h"
#include "foundation/logger.h"
#include "foundation/round.h"
#include "link/instrument_connection.h"
#include "model/channel/channel_list.h"
#include "model/preferences.h"
#include "platform/station.h"
#include "views/scan/scan_data.h"

static bool IsNewerHardware() {
    return CurrentInstrument().HardwareGeneration >= 2;
}

static LineRules RulesOf(const LiveScanKind& kind) {
    const CZ8M1Settings* settings = Provide<CZ8M1Settings>::Current();
    return {.NewerHardware = IsNewerHardware(),
            .StartIsConfirmed = IsNewerHardware() || kind.StartIsConfirmedOnOlderHardware,
            .NearestRate = kind.NearestRate,
            .TimeRatio = RedrawRatio(settings ? settings->redrawRefreshRate : 0)};
}

// --- Its life

CDLGT_BaseScan::CDLGT_BaseScan(const LiveScanKind& kind, QWidget* parent)
    : CDialogNC({.Id = kind.DialogId, .SizeButtons = !CurrentStation().IsInstrument}, parent),
      m_channel(GetActivePulrec()), m_parameters(kind.Lengths, m_channel.InInches()), m_kind(kind),
      m_acquisition(*this, RulesOf(kind)) {
    ResizeClient(DesignSize);
    SetSizeLimits(size());
    MakeControls();
    m_clock.start();
    // No record waits for a picture, and however long one takes, records have their turn after it.
    const CZ8M1Settings* settings = Provide<CZ8M1Settings>::Current();
    m_nextPicture.setInterval(settings ? RoundToInt(settings->RedrawPeriod() * 1000) : 20);
    m_nextPicture.setSingleShot(true);
    m_nextPicture.callOnTimeout(this, [this] { ShowProbe(m_acquisition.Position()); });
    m_tick.callOnTimeout(this, [this] {
        m_acquisition.OnTick(Now());
        FollowState();
    });
}

void CDLGT_BaseScan::OnInitDialog() {
    m_listening.emplace(this, std::vector{1});
    LoadSettings(CRegistry(GetAppPreferences().RegistryPath + m_kind.SettingsKey));
    m_acquisition.Setup = m_parameters.Setup();
    m_acquisition.Open(Now(), Rate().Restore());
    m_channel.SendAllParams();
    PrepareChannel();
    m_channel.CurrentAScan().Reset(); // what it holds is of another time
    m_ascan.SetChannel(m_channel);
    SendStartRecord();
    m_channel.SetOwnerWindow(this);

    m_menu.SetMenu(Menu());
    m_menu.SetItemText(CmdSave, LangText(Text::Save) + QStringLiteral("..."));
    UpdateCaption();
    ShowScanMode();
    FollowState();
    setFocus();
    TakeKeys({.ArrowsOnPress = true});
    if (Setup().Code != ScreenCode::OwnWindow) // as large as the screen that it follows
        setWindowState(CurrentStation().IsInstrument ? Qt::WindowFullScreen : Qt::WindowMaximized);

    if (const CInstrumentConnection* connection = InstrumentConnection())
        connect(connection, &CInstrumentConnection::ConnectionLost, this, [this] {
            m_acquisition.OnConnectionLost(); // the navigation tells it
            m_ascan.ForgetAScan();
            FollowState();
        });
    m_tick.start(100);
    InstrumentLink().SetDataStreaming(true);
}

void CDLGT_BaseScan::LetGo() {
    constexpr int RateAfterwards = 2000;
    if (!m_listening)
        return;
    m_listening.reset();
    m_tick.stop();
    m_progress.reset();
    m_channel.SetOwnerWindow({});
    CRegistry key(GetAppPreferences().RegistryPath + m_kind.SettingsKey);
    SaveSettings(key);
    if (!IsNewerHardware())
        SendDataRate(RateAfterwards, false);
}

void CDLGT_BaseScan::LoadSettings(const CRegistry& key) {
    m_parameters.LoadSettings(key);
    m_encoder.LoadSettings(key);
}

void CDLGT_BaseScan::SaveSettings(CRegistry& key) {
    m_channel.SaveToRegistry();
    m_parameters.SaveSettings(key);
    m_encoder.SaveSettings(key);
}

// --- What it hears

intptr_t CDLGT_BaseScan::OnMessage(const Message& message) {
    if (!m_listening)
        return 0;
    switch (message.id) {
    case MessageId::AScanData:
        if (const auto* record = message.Data<const CLinkDataRecord*>(); record && *record)
            OnDataPacket(**record);
        break;
    case MessageId::RateAcknowledged:
        m_acquisition.OnRateAcknowledged(Now());
        break;
    case MessageId::EncoderList:
        if (!IsAcquiring()) // a new choice would take the scan's zero away
            m_encoder.OnEncoderListChanged();
        EnableControls();
        break;
    case MessageId::Alarm:
        m_services.OnInstrumentAlarm(message.code != 0, {&m_channel}, &m_ascan);
        break;
    case MessageId::ParamValue:
        if (Param(message.code) == Param::DacCurve)
            m_ascan.UpdateCurves();
        break;
    case MessageId::F10Key:
        if (!m_services.OnF10Key(InstrumentKey(message.code)) &&
            InstrumentKey(message.code) == InstrumentKey::F5)
            m_acquisition.MeasureAgain(Now());
        break;
    default:
        return CDialogNC::OnMessage(message);
    }
    FollowState();
    return 0;
}

void CDLGT_BaseScan::OnDataPacket(const CLinkDataRecord& record) {
    const CChannelAScans* item = ActiveChannelItem(record);
    if (!item) {
        if (!record.cut)
            Logger().Error("CDLGT_BaseScan::ProcessIncomingData no AScans received");
        return;
    }
    const std::span<CAScan* const> scans = m_ascan.ProcessIncomingData(*item);
    if (scans.empty())
        return;
    if (std::exchange(m_silentWhileIdle, false)) // nothing is left to be said
        m_services.CloseStatusMessage();
    const auto encoder = [this] {
        return std::pair(m_acquisition.HasEncoder(), m_acquisition.LacksEncoder());
    };
    const auto before = encoder();
    const LinePlace place = m_acquisition.OnRecord(
        Now(), {.AScans = int(scans.size()),
                .Cut = record.cut,
                .HasEncoder = record.encoderConnected != 0,
                .Encoder = record.positions.front(),
                .TimeStamp = record.timeStamps.empty() ? 0 : record.timeStamps.back()});
    if (place.What != LinePlace::Nowhere)
        PlaceAScans(place, record, scans);
    if (encoder() != before)
        EnableControls();
}

void CDLGT_BaseScan::PlaceAScans(const LinePlace& place, const CLinkDataRecord& record,
                                 std::span<CAScan* const> scans) {
    const LineSetup& setup = m_acquisition.Setup;
    const bool counted = place.What == LinePlace::Counted, first = place.What == LinePlace::First;
    if (first) {
        m_incoming.SetSource(setup.TimeBased ? IncomingAScans::Source::Time
                                             : IncomingAScans::Source::Encoder);
        m_incoming.Imperial = setup.Imperial;
        m_incoming.Speed = setup.Speed();
        m_incoming.StartTime = m_acquisition.StartStamp();
        m_incoming.LastPosition = 0;
    }
    if (!IsNewerHardware())
        AddLiveAScan(counted ? float(m_counted++) / 10 : place.Position, *scans.front());
    else if (first && setup.TimeBased) // the others were taken before the scan began
        AddLiveAScan(0, *scans.back());
    else
        AddAScans(m_incoming.Place(scans, record.positions, record.timeStamps, Scan().GetStep()));
    if (counted)
        return;

    const int columns = Scan().GetAScanCount();
    const int frame = CameraFrameOf(place.Position, Scan().GetScanLength(), columns);
    if (first)
        m_services.Camera.BeginRecording(columns, frame);
    else
        m_services.Camera.SetPlace(frame);
    if (!m_nextPicture.isActive())
        m_nextPicture.start();
}

/// After whatever the acquisition was told.
void CDLGT_BaseScan::FollowState() {
    if (const std::optional<double> part = m_acquisition.Measurement().Progress(); !part)
        m_progress.reset();
    else if (!m_progress)
        m_progress = BeginProgressByKind(this, 0, CProgressDlg::Steps, ProgressKind::PleaseWait);
    else
        m_progress->SetPart(*part);

    const State state = GetState(), before = std::exchange(m_shownState, state);
    if (state == before)
        return;
    if (state == State::Measuring) {
        m_incoming.SetSource(IncomingAScans::Source::Count);
        m_incoming.LastPosition = 0;
        m_counted = 0;
        m_services.Camera.DiscardRecording();
    }
    // The A-scans of the measurement go where those of a scan go, and none of them may stay.
    if (state == State::Measuring || before == State::Measuring)
        SendStartRecord();
    if (!IsAcquiring()) {
        m_services.Camera.EndScan();
        m_nextPicture.stop();
        ShowProbe({});
    }
    EnableControls();
}

// --- What the acquisition asks for

void CDLGT_BaseScan::LiftRateLimit() {
    InstrumentLink().SendDataRateEx(1, 0, 0, 0, 0);
}

void CDLGT_BaseScan::SendDataRate(int rate, bool confirm) {
    InstrumentLink().SendDataRate(rate, confirm);
}

void CDLGT_BaseScan::ZeroEncoder() {
    InstrumentLink().SendEncoderAxisMask(1);
}

void CDLGT_BaseScan::OnRateMeasured(double ascansPerSecond) {
    Rate().Save(ascansPerSecond);
}

void CDLGT_BaseScan::OnTrouble(LineTrouble trouble) {
    const bool silent = trouble == LineTrouble::NoData;
    m_silentWhileIdle = silent && m_shownState == State::Idle;
    if (trouble != LineTrouble::NoEncoder)
        m_ascan.ForgetAScan();
    if (trouble == LineTrouble::NoAnswer)
        m_services.TellSoon(LangText(Text::LostConnectionInScan), MessageIcon::Error);
    else
        m_services.ShowStatusMessage(
            m_kind.StatusCaption,
            LangText(silent ? Text::NoDataFromInstrument : Text::EncoderLostInScan));
}
