#include "camera/stored_camera.h"

#include "camera/camera_picture.h"
#include "camera/camera_recording.h"
#include "camera/camera_window.h"
#include "foundation/path_functions.h"

/// Those that bear a camera's name; in a file that has none of them, the first.
static QStringList RecordingsToShow(const QStringList& paths) {
    QStringList shown;
    for (int camera = 1; camera <= int(CDLG_Camera::MostPictures); ++camera)
        shown += paths.filter(u'/' + CameraRecordingName(camera)).mid(0, 1);
    return shown.isEmpty() ? paths.mid(0, 1) : shown;
}

void StoredCamera::Open(const QString& path, const CameraFrameSet& frames,
                        const CameraImages& recording, int frameCount) {
    CloseCamera();
    m_title = GetFileNameFromPath(path);
    m_stills = frames;
    m_recording = recording;
    m_recording.Paths = RecordingsToShow(recording.Paths);
    m_frameCount = frameCount;
    m_frame = 0;
    if (!m_stills.Frames.empty() && !OnlyOnCommand)
        ToggleCamera();
}

bool StoredCamera::IsAvailable() const {
    return !m_stills.Frames.empty() || !m_recording.Paths.isEmpty();
}

void StoredCamera::ToggleCamera() {
    if (!IsAvailable())
        return;
    if (!IsOn())
        ShowCurrentFrames();
    SetOn(!IsOn());
}

void StoredCamera::ShowRecordedFrame(int frame) {
    frame = std::clamp(frame, 0, std::max(m_frameCount - 1, 0));
    if (std::exchange(m_frame, frame) != frame && IsOn() && !m_recording.Paths.isEmpty())
        ShowCurrentFrames();
}

/// Where a recording has ended early there is no picture, rather than that of another place.
CameraFrameSet StoredCamera::CurrentFrames() const {
    if (m_recording.Paths.isEmpty())
        return m_stills;
    CameraFrameSet frames;
    const int frame = m_frame - m_recording.Before;
    for (const QString& path : m_recording.Paths) {
        QFile file(path);
        const bool found =
            frame >= 0 && file.open(QIODevice::ReadOnly) && file.seek(frame * CameraFrameBytes);
        frames.Frames.push_back(found ? file.read(CameraFrameBytes) : QByteArray());
    }
    return frames;
}

std::vector<QImage> StoredCamera::PicturesOf(const CameraFrameSet& frames) const {
    std::vector<QImage> pictures;
    for (size_t i = 0; i < std::min(frames.Frames.size(), CDLG_Camera::MostPictures); ++i)
        pictures.push_back(CameraPicture(frames.Frames[i], {frames.Width, frames.Height}, m_title));
    return pictures;
}

void StoredCamera::ShowCurrentFrames() {
    ShowPictures(PicturesOf(CurrentFrames()));
}

CameraFrameSet StoredCamera::FetchFrames() const {
    return m_stills; // also while nobody looks at them
}
