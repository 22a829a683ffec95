#pragma once

#include "views/cscan/volume/volume_camera.h"
#include "views/cscan/volume/volume_faces.h"

class QFontMetrics;

/// Length, width and depth of what the 3D view shows, in millimetres.
QVector3D BoxOf(const VolumeFaces& faces);

struct DimensionLabel {
    QString Text;
    QRectF Place;
};
/// Where length, width and depth begin and end, in this order: each beside its corner of the box,
/// and none over another. Those behind the eye are missing.
std::vector<DimensionLabel> DimensionLabels(const VolumeFaces& faces, bool inches,
                                            const VolumeCamera& camera, const QSize& view,
                                            const QFontMetrics& metrics);
