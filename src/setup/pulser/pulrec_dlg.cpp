#include "setup/pulser/pulrec_dlg.h"

#include "ascan/ascan_colors.h"
#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "foundation/result_info.h"
#include "link/data_record.h"
#include "link/devices/gps_receiver.h"
#include "model/channel/channel_fields.h"
#include "model/channel/dgs_data.h"
#include "model/channel/settings_to_compare.h"
#include "platform/station.h"
#include "setup/channel_files.h"
#include "setup/pulser/pulrec_dlg_parts.h"
#include "setup/pulser/pulser_layout.h"
#include "ui/screen_tools.h"
#include "ui/zoom.h"

#include <QPointer>
#include <QScopedValueRollback>

// --- Its life

CPulrecDlg::CPulrecDlg(QWidget* parent)
    : CDialogNC({.SizeButtons = !parent && !CurrentStation().IsInstrument}, parent) {
    SetGrowth(Growth::Own);
    SetSizeLimits(PulserLayout::Window);
    resize(PulserLayout::Window);
    m_nextPicture.setSingleShot(true);
    m_nextPicture.setTimerType(Qt::PreciseTimer);
    connect(&m_nextPicture, &QTimer::timeout, this, [this] { m_stale ? Refresh() : ShowData(); });
}

/// Whichever way the screen is left, the instrument's channel goes on without it.
CPulrecDlg::~CPulrecDlg() {
    if (!m_parts)
        return;
    CPulrec& channel = Channel();
    channel.SetOwnerWindow({});
    m_parts->Prompt.Dismiss();
    if (channel.IsAutoGainRunning()) // for a question that has not come yet
        channel.AutoGainGateA(false);
    m_parts->Traces.SetFullScreen(false);
    m_parts->Dgs.Leave();
    m_parts->Traces.SaveMarkers(channel);
    m_parts.reset();
    if (!m_ownChannel) {
        channel.SetTemplateMode(false);
        channel.SaveToRegistry();
        channel.SetExtendedView(false); // a scan has the range that was set
    }
}

CPulrec& CPulrecDlg::Channel() const {
    return m_ownChannel ? *m_ownChannel : GetActivePulrec();
}

void CPulrecDlg::SetPostProcessingRecord(CPulrec& record) {
    record.Settle();
    m_record = &record;
    m_ownChannel = std::make_unique<CPulrec>();
    m_ownChannel->CopyFrom(record);
}

void CPulrecDlg::ApplySettings() {
    Channel().CurrentAScan().ClearProcParams(); // how this screen showed it is no setting
    m_record->CopyFrom(Channel());
}

// --- The file

QByteArray CPulrecDlg::Evaluation() const {
    CPulrec settings;
    settings.CopyFrom(Channel());
    CPulrecParam& readout = settings.At(Param::MeasValue); // which one is looked at is no work
    readout.ForceValue(0);
    FileWriter work;
    WriteSettings(work, settings);
    Channel().DgsData().WriteRecord(work);
    if (m_parts)
        m_parts->Traces.SaveMarkers(settings);
    for (const FftMarker& marker : settings.FftMarkers)
        work.Write(marker.Frequency);
    return work.Bytes();
}

QString CPulrecDlg::SaveQuestion() const {
    if (m_record)
        return m_parts && SettingsToCompare(Channel()) != m_recordedSettings
                   ? LangText(Text::ApplySettingsQuestion)
                   : QString();
    const bool canSave =
        m_parts && m_parts->State.Source == ChannelSource::File && !m_parts->State.TemplateFile;
    return canSave ? FileWork::SaveQuestion() : QString();
}

std::pair<Text, Text> CPulrecDlg::SaveAnswers() const {
    return m_record ? std::pair(Text::Yes, Text::No) : FileWork::SaveAnswers();
}

void CPulrecDlg::SaveWork(std::function<void()> saved) {
    if (m_record) {
        OnApply();
        if (result() == IDOK)
            saved();
        return;
    }
    if (Save())
        saved();
}

/// The live screen, or a file in its place; not a file from the browser, nor a recording.
bool CPulrecDlg::FollowsMenu() const {
    return Setup().Code != ScreenCode::OwnWindow && Setup().Code != ScreenCode::SettingsFile;
}

void CPulrecDlg::OpenFile(const FileOpened& opened) {
    const QString path = Setup().Path;
    if (path.isEmpty())
        return opened(ResultCode::Ok);
    m_ownChannel = std::make_unique<CPulrec>();
    m_ownChannel->Recorded = true;
    CameraFrameSet frames;
    const FileState file(path);
    const ResultCode result = LoadChannelFile(*m_ownChannel, path, &frames);
    // Behind a live screen only the navigation can bring that one back, and let it send again.
    if (!IsRead(result) && !FollowsMenu())
        return opened(result);
    KeepWork(file, Evaluation());
    QTimer::singleShot(0, this,
                       [this, file, path, result, frames] { // when there is a window to ask over
                           if (!IsRead(result)) {
                               TellFailure(this, LangText(Text::FileNotOpened), path, result);
                               return LeaveScreen(this, StageResult::Back);
                           }
                           TellIfNewer(this, file, result);
                           SettleChannelFile(this, Channel());
                           KeepWork(file, Evaluation());
                           if (m_parts)
                               m_parts->Pictures.Open(path, frames);
                           Refresh();
                       });
    opened(ResultCode::Ok);
}

QString CPulrecDlg::FilePath() const {
    return m_chosenFile.isEmpty() ? File().Path() : m_chosenFile;
}

bool CPulrecDlg::IsUnderWay() const {
    return !m_ownChannel && MotorClient().IsMoving();
}

void CPulrecDlg::OnInitDialog() {
    CPulrec& channel = Channel();
    const ChannelSource source = m_record       ? ChannelSource::Recording
                                 : m_ownChannel ? ChannelSource::File
                                                : ChannelSource::Live;
    m_parts.reset(new Parts{*this,
                            channel,
                            {.Source = source,
                             .Motorised = Setup().Code == ScreenCode::MotorXYChannel,
                             .TemplateFile = IsTemplateFile(Setup().Path)}});
    Parts& parts = *m_parts;
    AddControl(&parts.Measure, 1031);
    AddControl(&parts.Module, 1163);
    parts.Module.setGeometry(PulserLayout::Reference);

    connect(&parts.Pages, &ParameterPages::Changed, this, &CPulrecDlg::RequestRefresh);
    connect(&parts.Curves, &CurveTools::Changed, this, &CPulrecDlg::RequestRefresh);
    connect(&parts.Dgs, &DgsPanel::Changed, this, &CPulrecDlg::RequestRefresh);
    connect(&parts.Api, &ApiTools::Changed, this, &CPulrecDlg::RequestRefresh);
    connect(&parts.Motor, &MotorTools::Changed, this, &CPulrecDlg::RequestRefresh);
    connect(&parts.Motor, &MotorTools::Refused, this,
            [&parts](const QString& text) { parts.Prompt.Tell(text); });
    connect(&parts.Popups, &PulserPopups::Changed, this, &CPulrecDlg::RequestRefresh);
    connect(&parts.Popups, &PulserPopups::Key, this, &CPulrecDlg::OnKey);
    parts.Popups.TakesFirst = [&parts](InstrumentKey key) { return parts.Prompt.OnKey(key); };
    connect(&parts.Traces, &TraceViews::DoubleClicked, this, [this] {
        m_parts->Traces.SetFullScreen(!m_parts->State.FullScreen);
        Refresh();
    });
    parts.Tools.ReportPictures = [&parts] {
        return TakeReportPictures(parts.Channel, parts.Traces.Views());
    };
    setFocus();
    RegisterColorSchemeWindow(this);
    TakeKeys({.ArrowsOnPress = true, .ArrowReleases = true, .ArrowCapture = true});

    channel.SetOwnerWindow(this);
    if (source == ChannelSource::Live)
        StartLive();
    parts.Notice.AddLimits(channel);
    TellValuesSoon();
    ShowLoadedChannel();
    if (m_record)
        m_recordedSettings = SettingsToCompare(channel);
    if (source == ChannelSource::Live)
        BeginChannelWork(channel);
    if (FollowsMenu())
        FillDisplay(*this);
}

void CPulrecDlg::StartLive() {
    CPulrec& channel = Channel();
    m_parts->Listening.emplace(this, std::vector{channel.ChannelNumber});
    channel.OnIEGateCapability();
    if (channel.StandardLevelOn) // the preference may have changed
        channel.EnableStandardLevel(true);
    m_parts->Motor.Start();
    m_parts->Data.Start(Setup().Mask);
    connect(&m_parts->Silence, &SilenceWatch::Silent, this, &CPulrecDlg::OnSilence);
    m_parts->Silence.Restart();
    if (!m_parts->State.Motorised)
        connect(&m_parts->Gps.emplace(), &ScreenGps::Changed, this, &CPulrecDlg::RequestRefresh);
}

/// The screen begins anew with what the channel holds.
void CPulrecDlg::ShowLoadedChannel() {
    m_parts->State.LogarithmicReference = false;
    m_parts->State.SelectedTemplate = -1;
    m_parts->Traces.LoadMarkers();
    m_parts->Pages.ShowFirstPage();
    Refresh();
}

// --- What it hears

intptr_t CPulrecDlg::OnMessage(const Message& message) {
    if (!m_parts)
        return 0;
    switch (message.id) {
    case MessageId::AScanData:
        OnDataPacket(message);
        return 0;
    case MessageId::KeyRepeat:
        m_parts->Pages.OnKeyRepeat(InstrumentKey(message.code));
        return 0;
    case MessageId::ArrowReleased:
        m_parts->Pages.OnArrowReleased();
        return 0;
    case MessageId::F10Key:
        if (InstrumentKey(message.code) == InstrumentKey::F1)
            m_parts->Camera().ToggleCamera();
        if (InstrumentKey(message.code) == InstrumentKey::F2)
            QTimer::singleShot(0, this, [this] {
                Press(Channel().GetDisplayMode() == DisplayMode::Spectrum
                          ? PulserButton::SpectrumGps
                          : PulserButton::Gps);
            });
        return 0;
    case MessageId::ParamValue:
        if (Param(message.code) == Param::FreezeState)
            OnFreezeState();
        break;
    case MessageId::DacRequest:
        OnChannelRequest(DacRequest(message.code));
        break;
    case MessageId::LeftByMode:
    case MessageId::LimitedByInstrument:
        m_parts->Notice.Take(message, Channel());
        TellValuesSoon();
        break;
    case MessageId::TemplateMode:
        m_parts->State.SelectedTemplate = -1;
        break;
    case MessageId::MessageBoxAnswer:
        m_parts->Prompt.OnAnswer(message.code);
        break;
    case MessageId::Alarm:
        OnInstrumentAlarm(message.code != 0);
        RequestRefresh();
        return true;
    case MessageId::IeAvailable:
        Channel().OnIEGateCapability();
        if (!Channel().DgsPanelOpen)
            m_parts->Pages.ShowFirstPage();
        break;
    case MessageId::MotorController:
    case MessageId::MotorScanDone:
    case MessageId::MotorZPosition:
    case MessageId::ConnectedResults:
        m_parts->Motor.OnMessage(message);
        break;
    case MessageId::RangeReapplied:
    case MessageId::MotorPositionsRead:
    case MessageId::IeFlagsTaken:
    case MessageId::PRFReleased:
    case MessageId::ColorSchemeChanged:
        break;
    default:
        return CDialogNC::OnMessage(message);
    }
    RequestRefresh();
    return 0;
}

/// A frozen A-scan was taken here; that of a file keeps its place. Beside a motor no receiver is
/// read.
void CPulrecDlg::OnFreezeState() {
    CPulrec& channel = Channel();
    const bool isNew = std::exchange(m_parts->KnownFreeze, channel.Freeze) != channel.Freeze;
    if (m_parts->State.IsLive() && isNew && channel.Freeze == FreezeMode::Frozen &&
        !ShowsAScanOfFile(channel))
        PutGpsPosition(channel, m_parts->Gps ? PresentGpsPosition() : std::nullopt);
}

/// The channel may be in the middle of its work.
void CPulrecDlg::TellValuesSoon() {
    QTimer::singleShot(0, this, [this] {
        if (const ValueNotice notice = std::exchange(m_parts->Notice, {}); !notice.IsEmpty())
            m_parts->Prompt.TellValues(notice);
    });
}

void CPulrecDlg::OnChannelRequest(DacRequest request) {
    if (request == DacRequest::PreparePoint)
        m_parts->KeepAScan.Then(
            m_parts->Live(), [this] { m_parts->Prompt.AskForDacPoint(); }, this);
    else if (request == DacRequest::ReleaseLock)
        m_parts->Prompt.AskToReleaseLock();
    else if (request == DacRequest::TellNearEcho)
        m_parts->Prompt.Tell(LangText(Text::NoEchoBehindDacPoint));
}

void CPulrecDlg::OnDataPacket(const Message& message) {
    const auto* record = message.Data<const CLinkDataRecord*>();
    if (!record || !*record || !m_parts->State.IsLive())
        return;
    const QScopedValueRollback inRecord(m_inRecord, true);
    const ScannerStatus scanner = m_parts->Scanner();
    const bool wasEvaluated = Channel().CurrentAScan().Evaluated;
    if (!m_parts->Data.Take(**record))
        return;
    m_parts->Motor.OnRecord(**record);
    m_stale |= m_parts->Silence.Restart();
    m_stale |= !std::exchange(m_parts->State.HasData, true) || scanner != m_parts->Scanner() ||
               wasEvaluated != Channel().CurrentAScan().Evaluated;
    if (m_nextPicture.isActive())
        return;
    const qint64 interval = m_parts->State.FullScreen ? 66 : 20; // ms between two pictures
    m_nextPicture.start(int(std::max<qint64>(interval - m_lastPicture.elapsed(), 0)));
}

void CPulrecDlg::OnSilence() {
    m_parts->Data.ForgetAScan();
    m_parts->Motor.OnRecord({}); // it reports no motor either
    Refresh();
}

void CPulrecDlg::OnInstrumentAlarm(bool on) {
    m_parts->Alarm.Take(on, {&Channel()}, *this);
    m_parts->Traces.ShowPulserAlarm(m_parts->Alarm.Message());
}

// --- What it shows

void CPulrecDlg::RequestRefresh() {
    m_stale = true;
    if (!m_inRecord)
        m_nextPicture.start(0);
}

void CPulrecDlg::Refresh() {
    if (!m_parts)
        return;
    Parts& parts = *m_parts;
    CPulrec& channel = Channel();
    const FocusGuard focus(*this);
    parts.Popups.Refresh();
    m_stale = false;
    m_nextPicture.stop();

    // Readouts tell the echo as it is; only the second A-scan has the standard level.
    CAScan& scan = channel.CurrentAScan();
    CAScanProcParams params = scan.GetProcParams();
    params.Fixed |= PP_NO_STANDARD_LEVEL;
    scan.SetProcParams(params);
    channel.EvaluateGates(scan);

    parts.State.GpsFix = parts.Gps && parts.Gps->HasFix();
    const QString caption = parts.Gps ? parts.Gps->Caption(Caption()) : Caption();
    if (std::exchange(parts.KnownCaption, caption) != caption)
        setWindowTitle(caption); // the application may have added to it
    const std::pair background(parts.State.SelectedCurve, channel.GetDisplayMode());
    if (std::exchange(parts.Background, background) != background)
        Client()->update();
    parts.Traces.Refresh();
    parts.Pages.Refresh();
    parts.Curves.Refresh();
    parts.Api.Refresh();
    parts.Motor.Refresh();
    parts.Dgs.Refresh();
    const QStringList unmet = UnmetConditionTexts();
    parts.Prompt.OnConditions(unmet);
    parts.Prompt.OnValues();
    parts.Buttons.Refresh(unmet.isEmpty());

    const bool panel = channel.DgsPanelOpen;
    const SideTools tools = SideToolsOf(channel, parts.State);
    const bool twoRows = tools == SideTools::Api || tools == SideTools::Motor;
    QRect measure = PulserLayout::Side;
    if (tools != SideTools::None)
        measure.setBottom((twoRows ? PulserLayout::ApiTools : PulserLayout::OffsetRow).top() - 6);
    PlaceZoomed(parts.Measure, measure);
    parts.Measure.setVisible(!panel);
    parts.Module.setVisible(!panel &&
                            ReferenceViewOf(channel, parts.State) == ReferenceView::Hidden);
    ShowMeasurements();
}

void CPulrecDlg::ShowData() {
    m_parts->Traces.ShowAScan();
    ShowMeasurements();
}

void CPulrecDlg::ShowMeasurements() {
    m_lastPicture.start();
    m_parts->Measure.Show(Channel(), m_parts->Data.TakeAlarms());
    m_parts->Prompt.Refresh();
    m_parts->Tools.UpdateReadouts(Channel());
}

QString CPulrecDlg::Caption() const {
    if (m_parts->State.Source == ChannelSource::File)
        return GetFileNameFromPath(File().Path());
    if (m_parts->State.Motor.Waiting)
        return LangText(Text::WaitingForMotorProgram);
    if (m_parts->State.IsLive() && m_parts->Silence.IsSilent())
        return LangText(Text::PulserReceiver) + QLatin1String(" - ") +
               LangText(Text::NoInstrumentData);
    const CDGSData& dgs = Channel().DgsData();
    if (!Channel().DgsApplied || !dgs.SelectedProbe())
        return LangText(Text::PulserReceiver);
    return QString("%1 (%2: %3, %4 FBH)")
        .arg(LangText(Text::PulserReceiver), LangText(Text::DgsButton), dgs.SelectedProbe()->Name,
             dgs.DiameterTexts().value(dgs.DiameterIndex()));
}

void CPulrecDlg::OnSize(const QSize&) {
    ZoomControls(*Client(), PulserLayout::Window.shrunkBy(FrameMargins()));
    m_parts->Traces.Place();
    if (Channel().DgsPanelOpen)
        m_parts->Dgs.DrawGainButtons();
    Refresh();
}

void CPulrecDlg::OnPaint(QPainter& painter) {
    if (!m_parts)
        return;
    const QRect band(QPoint(PulserLayout::Slots.left(), PulserLayout::Slots.bottom() + 1),
                     PulserLayout::PageMenu.bottomRight());
    if (Channel().GetDisplayMode() != DisplayMode::Spectrum)
        painter.fillRect(ZoomedPlace(*Client(), band), ThemeColor(ThemePanel));
    m_parts->Curves.PaintSliderFrames(painter);
}
