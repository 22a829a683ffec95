#pragma once

#include <QMatrix4x4>
#include <QSize>

#include <optional>

/// From where the operator looks at a box. Places in the box are millimetres along the length,
/// along the width and into the depth; at first it lies as the plan view shows it, tilted towards
/// him.
struct VolumeCamera {
    float Zoom = 0.25F;       ///< 0 is nearest, 1 farthest
    int Azimuth = 90;         ///< degrees
    int Polar = 45;           ///< degrees from the vertical
    float PanX = 0, PanY = 0; ///< -1 to 1: how far the box lies to the right, and upwards
    bool Flipped = false;     ///< as the plan view is: the length runs from the right

    // These give another camera, which keeps the limits.
    VolumeCamera Zoomed(float step) const;
    VolumeCamera Panned(float right, float up) const;
    VolumeCamera Turned(int azimuth, int polar) const;

    /// From places in a box of this size to OpenGL's. Neither plane ever cuts the box.
    QMatrix4x4 Matrix(const QVector3D& box, const QSize& view) const;
    /// Nothing for what lies behind the eye.
    std::optional<QPointF> PixelOf(const QVector3D& place, const QVector3D& box,
                                   const QSize& view) const;

    bool operator==(const VolumeCamera&) const = default;
};
