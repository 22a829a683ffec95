#pragma once

#include <QByteArray>
#include <QSize>

#include <memory>

/// What a camera delivers and a recording holds: YUY2, rows from the top.
inline constexpr QSize CameraFrameSize = {320, 240};
inline constexpr qint64 CameraFrameBytes = 320 * 240 * 2;

/// A connected camera. It is made, asked and destroyed on the camera's thread.
class IFrameSource {
public:
    virtual ~IFrameSource() = default;
    /// The newest frame; `frame` stays as it is when no new one has come. False when the camera is
    /// gone.
    virtual bool GrabFrame(QByteArray& frame) = 0;
};

/// The way to this machine's camera. Tests and the gallery provide another one.
class CCameraControl {
public:
    virtual ~CCameraControl() = default;
    virtual bool HasCamera() const;
    /// Null when it cannot be connected. May take its time.
    virtual std::unique_ptr<IFrameSource> ConnectCamera() const;
};

/// The one that was provided, or else the machine's.
const CCameraControl& CameraControl();
