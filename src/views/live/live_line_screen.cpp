#include "views/live/live_line_screen.h"

#include "foundation/current.h"
#include "foundation/external_settings.h"
#include "foundation/language.h"
#include "foundation/round.h"
#include "link/encoder_list.h"
#include "link/instrument_connection.h"
#include "model/channel/channel_list.h"
#include "model/preferences.h"
#include "platform/station.h"
#include "ui/key_target.h"
#include "ui/screen_tools.h"
#include "views/live/live_window.h"

LineRules RulesOf(const LiveScanKind& kind) {
    const CZ8M1Settings* settings = Provide<CZ8M1Settings>::Current();
    const bool newer = CurrentInstrument().HardwareGeneration >= 2;
    return {.NewerHardware = newer,
            .RateRounding = kind.RateRounding,
            .TimeRatio = RedrawRatio(settings ? settings->redrawRefreshRate : 0)};
}

// --- Its life

CLiveLineScreen::CLiveLineScreen(const LiveScanKind& kind, const LineRules& rules, bool imperial,
                                 QWidget* parent)
    : CDialogNC({.SizeButtons = !CurrentStation().IsInstrument}, parent),
      m_parameters(kind.Lengths, imperial), m_kind(kind), m_acquisition(*this, rules) {
    SetGrowth(Growth::Own);
    ResizeClient(DesignSize);
    SetSizeLimits(size());
    MakeControls();
    // No record waits for a picture, and however long one takes, records have their turn after it.
    const CZ8M1Settings* settings = Provide<CZ8M1Settings>::Current();
    m_nextPicture.setInterval(settings ? RoundToInt(settings->RedrawPeriod() * 1000) : 20);
    m_nextPicture.setSingleShot(true);
    m_nextPicture.callOnTimeout(this, [this] { FollowProbe(m_acquisition.Position()); });
    m_tick.callOnTimeout(this, [this] {
        m_acquisition.OnTick(Now());
        FollowState();
        const FocusGuard focus(*this); // what the next scan needs comes and goes
        EnableControl(IdStartStop, CanStartOrStop());
        ShowReadouts();
    });
}

void CLiveLineScreen::OnInitDialog() {
    m_listening.emplace(this, Entries());
    LoadSettings(CRegistry(GetAppPreferences().RegistryPath + m_kind.SettingsKey));
    m_acquisition.Setup = m_parameters.Setup();
    m_acquisition.Open(Now(), Rate().Restore());
    if (m_kind.F10SkipsMeasurement && KeyRouter::IsF10Held())
        m_acquisition.SkipMeasurement(Now());
    OpenChannels();
    InstrumentLink().SetDataStreaming(m_kind.Streaming);
    ClearScan();

    m_menu.SetMenu(Menu());
    m_menu.SetItemText(CmdSave, LangText(Text::Save) + QStringLiteral("..."));
    UpdateCaption();
    UpdateTimeModeControls();
    m_notice.Say(m_parameters.LimitText());
    FollowState();
    setFocus();
    TakeKeys({.ArrowsOnPress = true});
    if (Setup().Code != ScreenCode::OwnWindow)
        FillDisplay(*this);

    if (const CInstrumentConnection* connection = InstrumentConnection()) {
        const auto lose = [this] {
            m_acquisition.OnConnectionLost(); // the navigation tells it
            ForgetAScans();
            FollowState();
        };
        connect(connection, &CInstrumentConnection::ConnectionLost, this, lose);
        if (!connection->IsConnected()) // while a file was open
            lose();
    }
    m_tick.start(100);
}

void CLiveLineScreen::LetGo() {
    constexpr int RateAfterwards = 2000;
    if (!m_listening)
        return;
    m_listening.reset();
    m_tick.stop();
    m_services.ShowWaiting({});
    SetAveraging(true);
    CRegistry key(GetAppPreferences().RegistryPath + m_kind.SettingsKey);
    SaveSettings(key);
    InstrumentLink().SetDataStreaming(false);
    if (m_kind.RestoresRate && !IsNewerHardware())
        SendDataRate(RateAfterwards, false);
}

void CLiveLineScreen::LoadSettings(const CRegistry& key) {
    m_parameters.LoadSettings(key);
    m_encoder.LoadSettings(key);
}

void CLiveLineScreen::SaveSettings(CRegistry& key) {
    m_parameters.SaveSettings(key);
    m_encoder.SaveSettings(key);
}

// --- What it hears

intptr_t CLiveLineScreen::OnMessage(const Message& message) {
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
        if (!IsAcquiring()) { // a new choice would take the scan's zero away
            m_encoder.OnEncoderListChanged();
            m_acquisition.OnEncoderChosen();
        }
        EnableControls();
        break;
    case MessageId::Alarm:
        OnInstrumentAlarm(message.code != 0);
        FollowState();
        return true;
    case MessageId::F10Key:
        if (!m_services.OnF10Key(InstrumentKey(message.code)) &&
            InstrumentKey(message.code) == InstrumentKey::F5 && CanSetUp())
            BeforeLoss(this, [this] {
                m_acquisition.MeasureAgain(Now());
                FollowState();
            });
        break;
    default:
        return CDialogNC::OnMessage(message);
    }
    FollowState();
    return 0;
}

void CLiveLineScreen::ClearScan() {
    SendStartRecord();
    m_saved = SavedScan();
}

LinePlace CLiveLineScreen::TakeRecord(const CLinkDataRecord& record, int ascans) {
    m_services.OnRecord();
    const LinePlace place = m_acquisition.OnRecord(
        Now(), {.AScans = ascans,
                .Cut = record.cut,
                .HasEncoder = record.encoderConnected != 0,
                .Encoder = record.positions.front(),
                .TimeStamp = record.timeStamps.empty() ? 0 : record.timeStamps.back(),
                .Waiting = InstrumentLink().WaitingDataMessages(),
                .Heard = HearsInstrument()});
    if (place.What == LinePlace::First) {
        // Also when it is empty: it may have been prepared for A-scans of the set-up before.
        ClearScan();
        m_services.CloseStatusMessage(); // it can only tell of places of before
        m_services.Gps.ForgetPlace();
    }
    if (place.AfterGap)
        m_services.TellGap(m_kind.StatusCaption);
    return place;
}

void CLiveLineScreen::FollowPlace(const LinePlace& place, int frame, int frames) {
    if (place.What == LinePlace::Counted)
        return;
    if (frame > 0 && HasScanData())
        m_saved.reset();
    if (std::exchange(m_frame, frame) != frame || place.What == LinePlace::First)
        m_services.Gps.NotePlace(); // a probe that rests may have been carried away
    if (place.What == LinePlace::First)
        m_services.Camera.BeginRecording(frames, frame);
    else
        m_services.Camera.SetPlace(frame);
    if (!m_nextPicture.isActive())
        m_nextPicture.start();
}

/// After whatever the acquisition was told.
void CLiveLineScreen::FollowState() {
    m_services.ShowWaiting(m_acquisition.Waiting());
    const State state = GetState(), before = std::exchange(m_shownState, state);
    if (state == before)
        return;
    if (state == State::Measuring)
        m_services.Camera.DiscardRecording();
    // The A-scans of the measurement go where those of a scan go, and none of them may stay.
    if (state == State::Measuring || before == State::Measuring) {
        SetAveraging(state != State::Measuring); // first, as each scan notes its own
        ClearScan();
    }
    const bool rested = before == State::Idle || before == State::Lost;
    if (!IsAcquiring() && !(rested && IsAtRest())) {
        m_services.Camera.EndScan();
        m_nextPicture.stop();
        FollowProbe({});
        m_mayThinkItRuns = m_acquisition.HasEndedByItself();
        m_late.BeginToIgnore();
    }
    EnableControls();
}

/// With it, fewer A-scans may come than the screen can take. The rate is measured without it, and
/// so holds whatever is averaged later. A peek leaves alone what a screen of its own has set.
void CLiveLineScreen::SetAveraging(bool on) {
    for (CChannelSettingsEntry* entry : ChannelList()->CollectActiveChannels()) {
        CPulrecParam& averaging = entry->Settings->At(Param::Averaging);
        if (on)
            averaging.EndPeek();
        else
            averaging.Peek(0);
    }
}

/// Beyond the ends of the scan the operator is told that his way there is lost.
void CLiveLineScreen::FollowProbe(std::optional<float> position) {
    ShowProbe(position);
    const float slack = m_acquisition.Setup.Imperial ? 0.02F : 0.5F; // an encoder trembles
    if (position && *position > m_acquisition.Setup.Length + slack)
        m_notice.Say(LangText(Text::BeyondScanLength));
    else if (position && *position < -slack)
        m_notice.Say(LangText(Text::BeforeScanStart));
    else
        m_notice.Say(position || HasScanData() ? QString() : m_parameters.LimitText());
}

// --- What the acquisition asks for

void CLiveLineScreen::LiftRateLimit() {
    InstrumentLink().SendDataRateEx(1, 0, 0, 0, 0);
}

void CLiveLineScreen::SendDataRate(int rate, bool confirm) {
    InstrumentLink().SendDataRate(rate, confirm);
}

void CLiveLineScreen::ZeroEncoder() {
    CEncoderInfo& axis = *EncoderList().GetAxis(0);
    axis.zeroTicks = axis.ticks;
}

void CLiveLineScreen::OnRateMeasured(double ascansPerSecond) {
    Rate().Save(ascansPerSecond);
}

void CLiveLineScreen::OnTrouble(LineTrouble trouble) {
    if (trouble == LineTrouble::NeverAny || trouble == LineTrouble::NoData)
        ForgetAScans();
    if (trouble == LineTrouble::NeverAny)
        TellDeviceNewsSoon(*this, LangText(Text::LostConnectionInScan), MessageIcon::Error);
    else if (trouble == LineTrouble::NoData && GetState() == m_shownState)
        m_services.TellSilence(m_kind.StatusCaption, IsAcquiring());
    else if (trouble == LineTrouble::NoData)
        m_services.ShowStatusMessage(m_kind.StatusCaption, LangText(Text::SilenceEndedScan));
    else
        m_services.ShowStatusMessage(m_kind.StatusCaption, LangText(Text::EncoderLostInScan));
}
