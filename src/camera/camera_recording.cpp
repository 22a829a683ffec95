#include "camera/camera_recording.h"

#include "camera/camera_control.h"
#include "foundation/round.h"
#include "model/picture_folder.h"

#include <cerrno>

int CameraFrameOf(float position, float scanLength, int frameCount) {
    const double part = scanLength > 0 ? double(position) / scanLength : 0;
    return RoundToInt(frameCount * std::clamp(part, -1.0, 2.0));
}

QString CameraRecordingName(int camera) {
    return QStringLiteral("Camera%1TempImageData.data").arg(camera);
}

CameraRecording::CameraRecording(int placeCount, int mostFrames)
    : m_placeCount(placeCount), m_mostFrames(mostFrames) {}

void CameraRecording::WriteFrame(int place, const QByteArray& frame) {
    if (place < 0 || place >= m_placeCount || m_error != 0)
        return;
    if (place >= m_mostFrames) {
        m_error = EFBIG;
        return;
    }
    errno = 0;
    if (!m_folder) {
        m_folder = PictureFolder::Make();
        if (m_folder) {
            m_file.setFileName(m_folder->FilePath(CameraRecordingName(1)));
            m_file.open(QIODevice::WriteOnly | QIODevice::Unbuffered);
        }
    }
    if (m_file.isOpen() && m_file.seek(place * CameraFrameBytes) &&
        m_file.write(frame) == CameraFrameBytes) {
        m_written = std::max(m_written, place + 1);
        return;
    }
    m_error = errno != 0 ? errno : EIO;
    if (m_file.isOpen())
        m_file.resize(m_written * CameraFrameBytes);
}

void CameraRecording::Add(const QByteArray& frame, int place) {
    const std::scoped_lock lock(m_lock);
    if (m_finished)
        return;
    m_lastFrame = frame;
    place = std::clamp(place, -1, m_placeCount);
    const int last = std::exchange(m_lastPlace, place);
    if (place == last) {
        if (place >= 0 && place < m_placeCount)
            m_pending.push_back(frame);
        if (m_pending.size() > MostPending)
            m_pending.pop_front();
        return;
    }
    const int gap = place - last - 1;
    for (int k = 0; k < gap; ++k)
        WriteFrame(last + 1 + k, m_pending.empty()
                                     ? frame
                                     : m_pending[size_t(k) * m_pending.size() / size_t(gap)]);
    if (place > last || !m_pending.empty())
        WriteFrame(place, frame);
    m_pending.clear();
}

void CameraRecording::Finish() {
    const std::scoped_lock lock(m_lock);
    if (std::exchange(m_finished, true) || m_lastFrame.isEmpty())
        return;
    for (int place = m_written; place < std::min(m_placeCount, m_mostFrames); ++place)
        WriteFrame(place, m_lastFrame);
    m_pending.clear();
    m_file.close();
}

bool CameraRecording::Abandon() {
    const std::scoped_lock lock(m_lock);
    m_finished = true;
    m_file.close();
    return m_written > 0;
}

int CameraRecording::Error() const {
    const std::scoped_lock lock(m_lock);
    return m_error;
}

CameraImages CameraRecording::Images() const {
    const std::scoped_lock lock(m_lock);
    if (m_written == 0)
        return {};
    return {.Paths = {m_file.fileName()}, .Folder = m_folder};
}
