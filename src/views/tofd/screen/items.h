#pragma once

#include "views/tofd/screen/sight.h"
#include "views/tofd/tofd_data.h"

// The measurements of a TOFD scan on its picture.

/// The box of each one's number: at a free corner of one of its ends, else in its middle. Empty
/// for those that are out of sight.
std::vector<QRect> PlaceMeasurementLabels(const TofdData& scan, const TofdSight& sight);

/// All of them with their numbers, or the one with this index.
void DrawMeasurements(QPainter& painter, const TofdData& scan, const TofdSight& sight,
                      std::optional<size_t> only = {});
/// The short upright line at an end of a length.
void DrawLengthTick(QPainter& painter, QPoint point);
