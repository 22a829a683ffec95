#include "camera/camera_thread.h"

CCameraThread::CCameraThread(const CCameraControl& control, std::chrono::milliseconds patience)
    : m_control(control), m_patience(patience),
      m_thread([this](std::stop_token stop) { Run(stop); }) {}

void CCameraThread::SetCapturing(bool on) {
    const std::scoped_lock lock(m_lock);
    m_capturing = on;
    m_changed.notify_all();
}

void CCameraThread::SetRecording(std::shared_ptr<CameraRecording> recording) {
    const std::scoped_lock lock(m_lock);
    m_recording.swap(recording);
}

QByteArray CCameraThread::TakeFrame() {
    const std::scoped_lock lock(m_lock);
    return std::exchange(m_frame, {});
}

void CCameraThread::Run(std::stop_token stop) {
    while (true) {
        {
            std::unique_lock lock(m_lock);
            m_changed.wait(lock, stop, [this] { return m_capturing; });
        }
        if (stop.stop_requested())
            return;
        const std::unique_ptr<IFrameSource> source = m_control.ConnectCamera();
        if (source && Capture(*source, stop))
            continue;
        SetCapturing(false);
        emit CameraFailed();
    }
}

/// False when the camera has ended it, or sends nothing any more.
bool CCameraThread::Capture(IFrameSource& source, std::stop_token stop) {
    using Clock = std::chrono::steady_clock;
    for (Clock::time_point heard = Clock::now();;) {
        const Clock::time_point next = Clock::now() + Period;
        QByteArray frame;
        if (!source.GrabFrame(frame))
            return false;
        if (frame.size() == CameraFrameBytes) {
            Deliver(frame);
            heard = Clock::now(); // a slow disk is no silence of the camera
        } else if (Clock::now() - heard > m_patience) {
            return false;
        }
        std::unique_lock lock(m_lock);
        if (m_changed.wait_until(lock, stop, next, [this] { return !m_capturing; }) ||
            stop.stop_requested())
            return true;
    }
}

void CCameraThread::Deliver(const QByteArray& frame) {
    std::unique_lock lock(m_lock);
    const bool announced = !std::exchange(m_frame, frame).isEmpty();
    const std::shared_ptr<CameraRecording> recording = m_recording;
    const int place = m_place;
    lock.unlock();
    if (!announced)
        emit FrameArrived();
    if (!recording || recording->Error() != 0)
        return;
    recording->Add(frame, place);
    if (recording->Error() != 0)
        emit RecordingFailed();
}
