// What the operator asks of a screen for scans along a line.

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "link/instrument_link.h"
#include "setup/channel_file_kinds.h"
#include "setup/encoders/encoder_names.h"
#include "ui/file_work.h"
#include "ui/product_caption.h"
#include "ui/screen_tools.h"
#include "views/live/live_line_screen.h"

#include <QApplication>

using namespace std::chrono_literals;

void CLiveLineScreen::OnCommand(int id) {
    if (!m_listening || (m_work.IsRunning() && id != IDCANCEL)) // a save reads the scan
        return;
    const bool startsOrStops = id == IdStartStop || id == CmdTrigger;
    if (WasMeantToStop(id) || (startsOrStops && !m_doublePress.hasExpired()))
        return;
    const bool clearsInVain = id == CmdTrigger && IsHolding() && !HearsInstrument();
    if (clearsInVain ||
        (id == IdStartStop && !IsAcquiring() && (IsHolding() || !LacksChosenEncoder())))
        BeforeLoss(this, [this] { OnStartStop(); });
    else if (startsOrStops) // no question with the probe in the hand
        OnStartStop();
    else if (id == IdTimeBased)
        SetTimeBased(Control<QCheckBox>(IdTimeBased).isChecked());
    else if (id == IdGps)
        m_services.ShowGpsData();
    else if ((id == IdBack || id == CmdClose) && !IsAcquiring())
        GoBack();
    else if (id == CmdSave && CanSave())
        OnSaveScan();
    else if (id == CmdOpen && CanOpen())
        OnOpenScan();
    else if (id == IDCANCEL)
        OnCancel();
}

/// Whoever has reached for Stop must neither clear the scan, nor begin another, nor leave.
bool CLiveLineScreen::WasMeantToStop(int id) {
    const bool stops = id == IdStartStop || id == CmdTrigger || id == IDCANCEL;
    if (!stops || IsAcquiring() || !HasUnsavedWork(this))
        return false;
    if (id == CmdTrigger && std::exchange(m_mayThinkItRuns, false)) { // the next one asks nothing
        m_notice.Say(LangText(Text::ScanEndedByItself));
        m_late.BeginToIgnore();
        return true;
    }
    const bool late = (m_acquisition.HasEndedByItself() || id != IDCANCEL) && m_late.Ignores();
    if (late && m_notice.text().isEmpty()) // it may have been meant to start
        m_notice.Say(LangText(Text::ScanEndedByItself));
    return late;
}

void CLiveLineScreen::OnKey(InstrumentKey key) {
    if (GetState() == State::Measuring)
        return;
    if (key == InstrumentKey::F8)
        OnCommand(CmdTrigger);
    else if (key == InstrumentKey::F9 || key == InstrumentKey::F11)
        AfterKey(*this, [this] { OnCommand(CmdOpen); });
    else if (key == InstrumentKey::F12)
        AfterKey(*this, [this] { OnCommand(CmdSave); });
    else if (key == InstrumentKey::Escape)
        OnCommand(IDCANCEL);
    else if (CanSetUp())
        m_selection.OnKey(key);
}

void CLiveLineScreen::OnCancel() {
    if (IsAcquiring())
        Stop();
    else
        GoBack();
}

void CLiveLineScreen::GoBack() {
    BeforeLoss(this, [this] { Leave(StageResult::Back); });
}

// --- The scan

void CLiveLineScreen::OnStartStop() {
    if (IsAcquiring()) {
        Stop();
    } else if (IsHolding()) {
        m_notice.Say({});
        m_services.OnScanCleared();
        m_services.Camera.DiscardRecording();
        ClearScan();
        EnableControls();
    } else {
        Start();
    }
    m_doublePress.setRemainingTime(QApplication::doubleClickInterval());
    FollowState();
}

void CLiveLineScreen::Start() {
    if (!CanSetUp())
        return;
    // The probe is where the next record tells, unless the network holds one up.
    const bool heard = HandleWaitingData(3s) && HearsInstrument();
    if (!heard) {
        m_notice.Say(LangText(Text::NotStartedInSilence));
    } else if (CanStartOrStop() && LacksChosenEncoder()) {
        m_services.ShowStatusMessage(m_kind.StatusCaption, MissingEncoderText(m_encoder.Name()));
    } else if (CanStartOrStop()) {
        m_services.CloseStatusMessage();
        m_notice.Say({});
        m_services.Camera.BeginScan();
        m_acquisition.Start(Now());
    }
}

void CLiveLineScreen::Stop() {
    // The records that wait belong to the scan. While armed, they could begin what is given up.
    const bool heard = GetState() == State::Armed || HandleWaitingData(100ms);
    m_acquisition.Stop();
    FollowState();
    m_mayThinkItRuns = false;
    if (m_acquisition.WentTheWrongWay())
        m_services.ShowStatusMessage(m_kind.StatusCaption, LangText(Text::EncoderRunsTheWrongWay));
    if (!m_acquisition.HasPlaces()) // the scan of before is still there
        m_notice.Say(LangText(Text::StoppedBeforeStart));
    else if (!heard)
        m_notice.Say(LangText(Text::StoppedInSilence));
}

void CLiveLineScreen::StopScan() {
    if (IsAcquiring())
        Stop();
}

QRect CLiveLineScreen::StopPlace() const {
    const QWidget* stop = FindControl(IdStartStop);
    return {stop->mapToGlobal(QPoint()), stop->size()};
}

void CLiveLineScreen::SetTimeBased(bool on) {
    m_parameters.SetTimeBased(on);
    OnParametersChanged();
    m_acquisition.OnModeChosen();
    UpdateTimeModeControls();
    setFocus();
}

void CLiveLineScreen::OnParametersChanged() {
    if (!IsInitialised() || IsAcquiring())
        return;
    m_acquisition.Setup = m_parameters.Setup();
    if (!HasScanData())
        ClearScan();
    m_notice.Say(m_parameters.LimitText());
}

// --- Files

FileDialogOptions CLiveLineScreen::FileOptions() const {
    return {.Folder = UsableFolder(DefaultFolderOf(this)),
            .Kinds = {{MakeProductCaption(LangText(m_kind.FileDescription)), m_kind.Extension}},
            .Title = SelectFileTitle()};
}

QString CLiveLineScreen::SaveQuestion() const {
    return m_saved ? m_saved->SaveQuestion() : LangText(Text::SaveScanQuestion);
}

void CLiveLineScreen::SaveWork(std::function<void()> saved) {
    StopScan();
    OnSaveScan(std::move(saved));
}

void CLiveLineScreen::OnSaveScan(std::function<void()> saved) {
    if (!HasScanData()) {
        ModalMessageBox(this, LangText(Text::NoScanToSave));
        return;
    }
    const CCameraManager::Aside aside(m_services.Camera);
    const LiveCamera::ForFile camera = m_kind.StillPicture || m_services.Camera.HasRecording()
                                           ? m_services.Camera.ConfirmCameraStop()
                                           : LiveCamera::ForFile();
    FileDialogOptions options = FileOptions();
    options.Prefix = m_kind.FilePrefix;
    const std::optional<QString> path = ShowSaveFileDialog(this, options);
    if (!path)
        return;
    SetDefaultFolderOf(this, SplitFilePath(*path).folder);

    const FileJob write = PrepareSaving(*path, camera);
    m_work.Start(
        this, {.File = *path},
        [camera, write](JobContext& job) {
            camera.FinishRecording();
            return write(job);
        },
        [this, path, saved,
         hasCamera = !camera.Recording.Paths.isEmpty()](std::future<ScanSaved>& outcome) {
            const ScanSaved result = Settled(this, outcome.get());
            m_mayThinkItRuns = result.Code != ResultCode::Ok;
            if (!m_mayThinkItRuns)
                m_saved.emplace(*path);
            if (hasCamera && result.IsWhole())
                m_services.Camera.NoteSaved();
            if (m_saved)
                m_notice.Say({});
            TellScanSaved(this, *path, result);
            m_services.Camera.TellRecordingFailure();
            if (saved && result.IsWhole())
                saved();
        });
}

void CLiveLineScreen::OnOpenScan() {
    const CCameraManager::Aside aside(m_services.Camera);
    const std::optional<QString> path = ShowOpenFileDialog(this, FileOptions());
    if (!path || ShowWindowOfFile(*path))
        return;
    if (!HasUnsavedWork(this))
        return LeaveForFile(*path);
    // No scan is given up for a file that can't be opened.
    m_work.Start(this, {.Text = ProgressText(ProgressKind::Loading), .MayCancel = true},
                 PrepareTrial(*path), [this, file = *path](std::future<ResultCode>& outcome) {
                     const ResultCode result = outcome.get();
                     if (IsRead(result))
                         BeforeLoss(this, [this, file] { LeaveForFile(file); });
                     else
                         TellFailure(this, LangText(Text::FileNotOpened), file,
                                     ReasonOf(result, file, FileOptions().Kinds.front()));
                 });
}

void CLiveLineScreen::LeaveForFile(const QString& path) {
    ChooseNextFile(path);
    SetDefaultFolderOf(this, SplitFilePath(path).folder);
    if (m_kind.OpenEndsCalibration)
        InstrumentLink().SendCalibrationKind(CalibrationKind::End);
    Leave(StageResult::Next);
}

void CLiveLineScreen::Leave(int result) {
    LetGo();
    setEnabled(false);
    LeaveScreen(this, result);
}
