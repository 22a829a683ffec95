// What the operator asks of a screen for scans along a line.

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "link/devices/gps_receiver.h"
#include "link/instrument_link.h"
#include "platform/paths.h"
#include "setup/channel_file_kinds.h"
#include "setup/instrument_dialog.h"
#include "ui/modal.h"
#include "ui/product_caption.h"
#include "views/live/base_scan.h"
#include "views/scan/scan_data.h"

#include <QDir>

void CDLGT_BaseScan::OnCommand(int id) {
    if (!m_listening)
        return;
    if (id == IdStartStop)
        OnStartStop();
    else if (id == IdTimeBased)
        OnTimeBasedClicked();
    else if (id == IdGps)
        m_services.ShowGpsData();
    else if ((id == IdBack || id == CmdClose) && !IsAcquiring())
        Leave(ScanResult::Back);
    else if (id == CmdSave && CanUseFiles())
        OnSaveScan();
    else if (id == CmdOpen && CanUseFiles())
        OnOpenScan();
    else if (id == CmdInstrument && CanUseFiles())
        CInstrumentDlg(this, m_channel).DoModal();
    else if (id == IDCANCEL)
        OnCancel();
}

void CDLGT_BaseScan::OnKey(InstrumentKey key) {
    // These open dialogs, which must not run inside the key's own handling.
    const auto later = [this](int command) {
        QTimer::singleShot(0, this, [this, command] {
            if (!HasModalDialog(this))
                OnCommand(command);
        });
    };
    if (GetState() == State::Measuring)
        return;
    if (key == InstrumentKey::F8)
        OnCommand(IdStartStop);
    else if (key == InstrumentKey::F9 || key == InstrumentKey::F11)
        later(CmdOpen);
    else if (key == InstrumentKey::F12)
        later(CmdSave);
    else if (key == InstrumentKey::Escape)
        OnCommand(IDCANCEL);
    else if (GetState() == State::Idle)
        m_selection.OnKey(key);
}

void CDLGT_BaseScan::OnCancel() {
    if (IsAcquiring())
        OnStartStop();
    else
        Leave(ScanResult::Back);
}

// --- The scan

void CDLGT_BaseScan::OnStartStop() {
    if (IsAcquiring()) {
        m_acquisition.Stop();
    } else if (CanStartOrStop()) {
        m_services.CloseStatusMessage();
        SendStartRecord();
        m_services.Camera.BeginScan();
        m_acquisition.Start(Now());
    }
    FollowState();
}

void CDLGT_BaseScan::OnTimeBasedClicked() {
    m_parameters.SetTimeBased(Control<QCheckBox>(IdTimeBased).isChecked());
    OnParametersChanged();
    ShowScanMode();
    setFocus();
}

void CDLGT_BaseScan::OnParametersChanged() {
    if (!IsInitialised() || IsAcquiring())
        return;
    m_acquisition.Setup = m_parameters.Setup();
    if (!HasScanData())
        SendStartRecord();
}

// --- Files

FileDialogOptions CDLGT_BaseScan::FileOptions() const {
    const QString folder = DefaultFolderOf(this);
    return {.Folder = !folder.isEmpty() && QDir().mkpath(folder) ? folder : Paths::ResultsRoot(),
            .Kinds = {{MakeProductCaption(LangText(m_kind.FileDescription)), m_kind.Extension}},
            .Title = SelectFileTitle()};
}

void CDLGT_BaseScan::OnSaveScan() {
    if (!HasScanData()) {
        ModalMessageBox(this, LangText(Text::NoScanToSave));
        return;
    }
    const CCameraManager::Aside aside(m_services.Camera);
    const LiveCamera::ForFile camera = m_services.Camera.ConfirmCameraStop();
    FileDialogOptions options = FileOptions();
    options.Prefix = m_kind.FilePrefix;
    const std::optional<QString> path = ShowSaveFileDialog(this, options);
    if (!path)
        return;
    SetDefaultFolderOf(this, SplitFilePath(*path).folder);

    TakeGpsPosition(m_channel);
    Scan().Frames = camera.Still;
    Scan().Pictures = camera.Recording;
    const auto write = PrepareFile(*path);
    Scan().Pictures = {}; // the recording stays the camera's
    m_work.Start(
        this, {},
        [camera, write](JobContext& job) {
            camera.FinishRecording();
            return write(job);
        },
        [this, path](std::future<ScanSaved>& outcome) {
            TellScanSaved(this, *path, outcome.get());
            m_services.Camera.TellRecordingFailure();
        });
}

void CDLGT_BaseScan::OnOpenScan() {
    const std::optional<QString> path = ShowOpenFileDialog(this, FileOptions());
    if (!path)
        return;
    m_chosenFile = *path;
    SetDefaultFolderOf(this, SplitFilePath(*path).folder);
    InstrumentLink().SendCalibrationKind(CalibrationKind::End);
    Leave(ScanResult::Next);
}

void CDLGT_BaseScan::Leave(int result) {
    LetGo();
    setEnabled(false);
    LeaveScreen(this, result);
}
