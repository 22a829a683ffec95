#pragma once

#include <QRect>

#include <functional>

class QWidget;

// A screen whose controls are placed for one size can fill a larger window: places stretch with the
// area, and letters and pictures grow as far as they fit both ways.

/// Stretches the controls of an area that was designed for this size to the size that it has now.
/// Where a control lies at the first call is its place in the design.
void ZoomControls(QWidget& area, const QSize& design);
/// Gives a control of such an area another place in the design.
void PlaceZoomed(QWidget& control, const QRect& place);
/// Where a place of the design lies in the area now.
QRect ZoomedPlace(const QWidget& area, const QRect& place);
/// By how much the letters and pictures of this control, or area, have grown; 1 elsewhere.
double ZoomOf(const QWidget& control);
/// The area's controls have their designed size during this work: a file's pictures of them must
/// not depend on the window.
void AsDesigned(QWidget& area, const std::function<void()>& work);
