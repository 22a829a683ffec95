#include "views/cscan/volume/volume_camera.h"

#include <QtMath>

#include <algorithm>

VolumeCamera VolumeCamera::Zoomed(float step) const {
    VolumeCamera camera = *this;
    camera.Zoom = std::clamp(Zoom + step, 0.0F, 1.0F);
    return camera;
}

VolumeCamera VolumeCamera::Panned(float right, float up) const {
    VolumeCamera camera = *this;
    camera.PanX = std::clamp(PanX + right, -1.0F, 1.0F);
    camera.PanY = std::clamp(PanY + up, -1.0F, 1.0F);
    return camera;
}

VolumeCamera VolumeCamera::Turned(int azimuth, int polar) const {
    const auto wrapped = [](int degrees) { return (degrees % 360 + 360) % 360; };
    VolumeCamera camera = *this;
    camera.Azimuth = wrapped(Azimuth + azimuth);
    camera.Polar = wrapped(Polar + polar);
    return camera;
}

static float EyeDistance(const QVector3D& box, float zoom) {
    const float farthest = 3 * box.length();
    return std::lerp(farthest / 20, farthest, zoom);
}

/// In degrees: 45, unless the first view would then lack a corner of the box, or its label.
static float FieldOfView(const QVector3D& box, float aspect) {
    constexpr float RoomForLabels = 1.2F;
    const VolumeCamera first;
    const float polar = qDegreesToRadians(float(first.Polar));
    const float sine = std::sin(polar), cosine = std::cos(polar);
    const QVector3D half = box / 2;
    const float eye = EyeDistance(box, first.Zoom);
    const float upright = (half.y() * cosine + half.z() * sine) /
                          (eye - std::abs(half.y() * sine - half.z() * cosine));
    const float sideways = half.x() / (eye - half.y() * sine - half.z() * cosine) / aspect;
    const float slope = RoomForLabels * std::max(upright, sideways);
    return std::max(2 * qRadiansToDegrees(std::atan(slope)), 45.0F);
}

QMatrix4x4 VolumeCamera::Matrix(const QVector3D& box, const QSize& view) const {
    const float diagonal = box.length(), distance = EyeDistance(box, Zoom);
    const float azimuth = qDegreesToRadians(float(Azimuth)),
                polar = qDegreesToRadians(float(Polar));
    const QVector3D around(std::cos(azimuth), std::sin(azimuth), 0), vertical(0, 0, 1);
    const QVector3D eye = distance * (std::sin(polar) * around + std::cos(polar) * vertical);
    const QVector3D up = std::sin(polar) * vertical - std::cos(polar) * around;

    QMatrix4x4 matrix;
    const float reach = 0.51F * diagonal;
    const float aspect = float(std::max(view.width(), 1)) / float(std::max(view.height(), 1));
    matrix.perspective(FieldOfView(box, aspect), aspect, std::max(distance - reach, diagonal / 500),
                       distance + reach);
    matrix.translate(std::max({box.x(), box.y(), box.z()}) * QVector3D(PanX, PanY, 0));
    matrix.lookAt(eye, {}, up);
    // Depths go down; with them the length is turned, or the picture would mirror the plan view.
    matrix.scale(Flipped ? 1 : -1, 1, -1);
    matrix.translate(-box / 2);
    return matrix;
}

std::optional<QPointF> VolumeCamera::PixelOf(const QVector3D& place, const QVector3D& box,
                                             const QSize& view) const {
    const QVector4D clip = Matrix(box, view) * QVector4D(place, 1);
    if (clip.w() <= 0)
        return std::nullopt;
    return QPointF((1 + double(clip.x() / clip.w())) * view.width() / 2,
                   (1 - double(clip.y() / clip.w())) * view.height() / 2);
}
