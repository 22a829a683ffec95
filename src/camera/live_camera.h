#pragma once

#include "camera/camera_manager.h"

#include <functional>

class CameraRecording;
class CCameraThread;

/// The camera that looks on while the instrument measures. It can record a frame for each place
/// of a scan; switching it off discards that recording. Only one is on at a time. Its failures are
/// told from the event loop, and none of them ends a scan.
class LiveCamera : public CCameraManager {
public:
    explicit LiveCamera(QWidget* owner);
    ~LiveCamera() override;

    bool IsAvailable() const override;
    /// During a scan it neither goes on nor off; its window shrinks and comes back.
    void ToggleCamera() override;
    void CloseCamera() override;
    CameraFrameSet FetchFrames() const override;

    // --- A scan. While the camera is off, these only note that one runs.
    /// The recording of the scan before it is discarded.
    void BeginScan();
    /// The first A-scan has its place.
    void BeginRecording(int placeCount, int place);
    /// Costs next to nothing.
    void SetPlace(int place);
    /// The picture stands still, and the recording waits to be saved.
    void EndScan();
    void DiscardRecording();
    bool HasRecording() const { return m_recording != nullptr; }

    /// What the operator wants of the camera in a file.
    struct ForFile {
        CameraFrameSet Still = {};
        CameraImages Recording = {};
        /// Fills the recording up and closes it, which takes its time: the job that saves does
        /// this first.
        std::function<void()> FinishRecording = [] {};
    };
    /// Asks before a save: about the recording, or else about the picture of now.
    ForFile ConfirmCameraStop();
    /// A file has the recording now.
    void NoteSaved() { m_isSaved = true; }
    /// For the end of a save, since filling up can fail. It waits until that was read, as the
    /// screen may be left then. Nothing is told twice.
    void TellRecordingFailure();

private:
    void SwitchOn();
    void OnCloseRequested() override;
    void OnCameraFailed();
    void OnRecordingFailed();
    /// Why the recording could not be written; empty when all is well, or it was told.
    QString TakeFailure();

    std::unique_ptr<CCameraThread> m_thread;
    std::shared_ptr<CameraRecording> m_recording;
    std::shared_ptr<CameraRecording> m_before; ///< of the last scan, until the next one records
    QByteArray m_frame;
    bool m_scanning = false;
    bool m_failureTold = false; ///< of this recording
    bool m_isSaved = false;     ///< it, too
};
