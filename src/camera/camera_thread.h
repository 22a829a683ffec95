#pragma once

#include "camera/camera_control.h"
#include "camera/camera_recording.h"

#include <QObject>

#include <atomic>
#include <condition_variable>
#include <thread>

/// The worker of the live camera: it connects, grabs ten frames a second and writes them into the
/// recording. No call waits for camera or disk, except that its end waits for the frame in hand.
/// Its signals come from its own thread.
class CCameraThread : public QObject {
    Q_OBJECT
public:
    static constexpr std::chrono::milliseconds Period{100};

    /// A camera that has sent no frame for so long is gone. The first one may take its time.
    explicit CCameraThread(const CCameraControl& control,
                           std::chrono::milliseconds patience = std::chrono::seconds(10));

    /// Connects the camera, or lets go of it.
    void SetCapturing(bool on);
    /// Where frames go from now on; null for nowhere.
    void SetRecording(std::shared_ptr<CameraRecording> recording);
    void SetPlace(int place) { m_place.store(place, std::memory_order_relaxed); }
    /// The newest frame, once. Until it is taken, no other is announced.
    QByteArray TakeFrame();

signals:
    void FrameArrived();
    /// It could not be connected, or is gone; capturing has ended.
    void CameraFailed();
    /// Once for a recording.
    void RecordingFailed();

private:
    void Run(std::stop_token stop);
    bool Capture(IFrameSource& source, std::stop_token stop);
    void Deliver(const QByteArray& frame);

    const CCameraControl& m_control;
    const std::chrono::milliseconds m_patience;
    std::atomic<int> m_place = -1;
    std::mutex m_lock; ///< never held while camera or disk are at work
    std::condition_variable_any m_changed;
    bool m_capturing = false;
    QByteArray m_frame; ///< empty once it was taken
    std::shared_ptr<CameraRecording> m_recording;
    std::jthread m_thread;
};
