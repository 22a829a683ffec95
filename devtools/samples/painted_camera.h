#pragma once

#include "camera/camera_control.h"
#include "foundation/current.h"
#include "model/camera_frames.h"

#include <QImage>

#include <atomic>
#include <functional>

/// A camera frame of a probe on a plate with a rule, `position` millimetres from its edge.
QByteArray PaintedFrame(double position);
/// What such a frame says, from its picture.
double PositionInPicture(const QImage& picture);
/// What such a camera records of a scan in millimetres.
CameraImages PaintedRecording(float length, int columns);

/// Stands in for the machine's camera while it lives, and paints where the probe is.
class PaintedCamera : public CCameraControl {
public:
    /// `position` is asked on the camera's thread.
    explicit PaintedCamera(std::function<double()> position) : m_position(std::move(position)) {}

    bool HasCamera() const override { return true; }
    std::unique_ptr<IFrameSource> ConnectCamera() const override;

    std::atomic<bool> Plugged = true;

private:
    struct Source;
    std::function<double()> m_position;
    Provide<CCameraControl> m_provided{*this};
};
