#pragma once

#include <QPainter>
#include <QRect>

#include <functional>

class QWidget;

// Dialogs and screens are designed for a display of 800 x 600 and grow on larger ones: places
// stretch with the area, and letters and pictures grow as far as they fit both ways. On a display
// that is smaller all shrinks in the same way. CBaseDialog sees to that. Controls that paint
// themselves ask for ZoomOf, or paint with a ZoomedPainter.

/// How much larger than the design's display this one is.
double ZoomFor(const QSize& display);

/// Stretches the controls of an area that was designed for this size to the size that it has now.
/// Where a control lies at the first call is its place in the design.
void ZoomControls(QWidget& area, const QSize& design);
/// Stretches them as much both ways.
void ZoomControls(QWidget& area, double zoom);
/// Without moving them: the area then places every control anew.
void ZoomLetters(QWidget& area, double zoom);
/// Gives a control of such an area another place in the design.
void PlaceZoomed(QWidget& control, const QRect& place);
/// Gives a control of such an area another font in the design.
void SetZoomedFont(QWidget& control, const QFont& font);
/// Where a place of the design lies in the area now.
QRect ZoomedPlace(const QWidget& area, const QRect& place);
/// The size of a control in the pixels of its design.
QSize DesignSize(const QWidget& control);
/// Its size before it was rounded to whole pixels: alike for controls that are alike in the design.
QSizeF UnroundedSize(const QWidget& control);
/// By how much the letters and pictures of this control, or area, have grown; 1 elsewhere.
double ZoomOf(const QWidget& control);
/// Paints a control in the pixels of its design.
class ZoomedPainter : public QPainter {
public:
    explicit ZoomedPainter(QWidget& control);
    QSize Size; ///< of the control
};
/// The area's controls have their designed size during this work: a file's pictures of them must
/// not depend on the window.
void AsDesigned(QWidget& area, const std::function<void()>& work);
