#pragma once

#include <QByteArray>
#include <QSize>
#include <QStringList>

/// The video devices of this machine that take pictures. Some of these cannot be used: raw sensors
/// of a notebook, say.
QStringList VideoDevices();

/// A connection to one video device that delivers YUY2 frames of one size, whatever the device has.
/// It never waits for one.
class VideoCapture {
public:
    VideoCapture() = default;
    ~VideoCapture();
    VideoCapture(const VideoCapture&) = delete;
    VideoCapture& operator=(const VideoCapture&) = delete;

    /// False when the device is missing, in use, or has no pictures of a known kind.
    bool Open(const QString& device, QSize size);
    /// The newest frame; `frame` stays as it is when none has come. False when the device is gone.
    bool Read(QByteArray& frame);

private:
    int m_file = -1;
    QSize m_size, m_taken; ///< of the frames, and of the device's own
};
