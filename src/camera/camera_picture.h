#pragma once

#include "camera/camera_control.h"

#include <QImage>

/// A YUY2 frame as a picture, with `title` faintly across it. Black for a frame of another size.
QImage CameraPicture(const QByteArray& frame, QSize size = CameraFrameSize,
                     const QString& title = {});
