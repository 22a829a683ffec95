#pragma once

#include "camera/camera_manager.h"

/// Shows the camera pictures of a file: still frames, or a recording with one frame for each place
/// of the scan. The file's name stands faintly across them.
class StoredCamera : public CCameraManager {
public:
    explicit StoredCamera(QWidget* owner) : CCameraManager(owner) {}

    /// In place of what it had. Still frames are shown at once, unless OnlyOnCommand; a recording
    /// waits for the operator's command. `frameCount`: how many places the recorded scan has.
    void Open(const QString& path, const CameraFrameSet& frames, const CameraImages& recording = {},
              int frameCount = 0);
    bool OnlyOnCommand = false; ///< for a screen of which the window would hide too much
    /// The still frames, shown or not.
    std::vector<QImage> Stills() const { return PicturesOf(m_stills); }
    /// The nearest one that there is. Remembered while the camera is off.
    void ShowRecordedFrame(int frame);

    bool IsAvailable() const override;
    void ToggleCamera() override;
    CameraFrameSet FetchFrames() const override;

private:
    CameraFrameSet CurrentFrames() const;
    std::vector<QImage> PicturesOf(const CameraFrameSet& frames) const;
    void ShowCurrentFrames();

    QString m_title;
    CameraFrameSet m_stills;
    CameraImages m_recording; ///< one file for each camera
    int m_frameCount = 0;
    int m_frame = 0;
};
