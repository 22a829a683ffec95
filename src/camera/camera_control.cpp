#include "camera/camera_control.h"

#include "foundation/current.h"
#include "platform/video_capture.h"

namespace {
struct CCameraConnector : IFrameSource {
    bool GrabFrame(QByteArray& frame) override { return Capture.Read(frame); }
    VideoCapture Capture;
};
} // namespace

bool CCameraControl::HasCamera() const {
    return !VideoDevices().isEmpty();
}

std::unique_ptr<IFrameSource> CCameraControl::ConnectCamera() const {
    for (const QString& device : VideoDevices()) {
        auto connector = std::make_unique<CCameraConnector>();
        if (connector->Capture.Open(device, CameraFrameSize))
            return connector;
    }
    return nullptr;
}

const CCameraControl& CameraControl() {
    static const CCameraControl machine;
    const CCameraControl* provided = Provide<CCameraControl>::Current();
    return provided ? *provided : machine;
}
