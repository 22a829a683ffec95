#include "ui/zoom.h"

#include "foundation/round.h"
#include "ui/base_dialog.h"

#include <QApplication>
#include <QLabel>
#include <QRadioButton>
#include <QVariant>

static constexpr char StretchProperty[] = "stretch";
static constexpr char DesignPlaceProperty[] = "designPlace";
static constexpr char DesignFontProperty[] = "designFont";
static constexpr char DesignIconProperty[] = "designIcon";

/// A dialog grows with its own client area, not with the one that it lies on.
static QSizeF StretchOf(const QWidget& control) {
    for (const QWidget* area = &control; area; area = area->parentWidget()) {
        const auto* dialog = qobject_cast<const CBaseDialog*>(area);
        const QVariant stretch = (dialog ? dialog->Client() : area)->property(StretchProperty);
        if (stretch.isValid())
            return stretch.toSizeF();
        if (dialog)
            break;
    }
    return {1, 1};
}

double ZoomOf(const QWidget& control) {
    const QSizeF stretch = StretchOf(control);
    return std::min(stretch.width(), stretch.height());
}

QRect ZoomedPlace(const QWidget& area, const QRect& place) {
    const QSizeF stretch = StretchOf(area);
    const auto corner = [&](int x, int y) {
        return QPoint(RoundToInt(x * stretch.width()), RoundToInt(y * stretch.height()));
    };
    // By their edges, so that neighbours go on touching.
    return {corner(place.left(), place.top()),
            corner(place.right() + 1, place.bottom() + 1) - QPoint(1, 1)};
}

void PlaceZoomed(QWidget& control, const QRect& place) {
    control.setProperty(DesignPlaceProperty, place);
    // By the area that it lies on: it may be an area itself.
    const QWidget* area = control.parentWidget();
    control.setGeometry(ZoomedPlace(area ? *area : control, place));
}

void SetZoomedFont(QWidget& control, const QFont& font) {
    control.setProperty(DesignFontProperty, font);
    QFont grown = font;
    grown.setPixelSize(RoundToInt(QFontInfo(font).pixelSize() * ZoomOf(control)));
    control.setFont(grown);
}

/// What the control had in the design; at first it is what it has.
template <class T>
static T DesignOf(QWidget& control, const char* property, const T& now) {
    if (!control.property(property).isValid())
        control.setProperty(property, QVariant::fromValue(now));
    return control.property(property).value<T>();
}

static QList<QWidget*> ControlsOf(const QWidget& area) {
    QList<QWidget*> controls = area.findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
    controls.removeIf(
        [](QWidget* control) { return control->isWindow() || qobject_cast<QDialog*>(control); });
    return controls;
}

/// For controls that do not draw themselves, with the font that they or their parts were given.
static void ZoomStandardControls(const QWidget& area) {
    for (QWidget* control : ControlsOf(area)) {
        if (control->testAttribute(Qt::WA_SetFont))
            SetZoomedFont(*control, DesignOf(*control, DesignFontProperty, control->font()));
        if (auto* label = qobject_cast<QLabel*>(control))
            label->setScaledContents(true); // its picture
        if (auto* button = qobject_cast<QRadioButton*>(control))
            button->setIconSize(DesignOf(*button, DesignIconProperty, button->iconSize()) *
                                ZoomOf(*button));
        ZoomStandardControls(*control);
    }
}

static void SetStretch(QWidget& area, const QSizeF& stretch) {
    area.setProperty(StretchProperty, stretch);
    SetZoomedFont(area, QApplication::font()); // for controls that have none of their own
    ZoomStandardControls(area);
}

static void StretchControls(QWidget& area, const QSizeF& stretch) {
    SetStretch(area, stretch);
    for (QWidget* control : ControlsOf(area))
        PlaceZoomed(*control, DesignOf(*control, DesignPlaceProperty, control->geometry()));
}

double ZoomFor(const QSize& display) {
    constexpr QSizeF Design(800, 600);
    return std::min(display.width() / Design.width(), display.height() / Design.height());
}

void ZoomControls(QWidget& area, double zoom) {
    StretchControls(area, {zoom, zoom});
}

void ZoomLetters(QWidget& area, double zoom) {
    SetStretch(area, {zoom, zoom});
}

QSize DesignSize(const QWidget& control) {
    return (QSizeF(control.size()) / ZoomOf(control)).toSize();
}

QSizeF UnroundedSize(const QWidget& control) {
    const QVariant place = control.property(DesignPlaceProperty);
    if (!place.isValid() || !control.parentWidget())
        return control.size();
    const QSizeF stretch = StretchOf(*control.parentWidget());
    const QSizeF design = place.toRect().size(),
                 size = {design.width() * stretch.width(), design.height() * stretch.height()};
    const QSizeF error = size - control.size();
    const bool placedSo = std::abs(error.width()) <= 1 && std::abs(error.height()) <= 1;
    return placedSo ? size : control.size(); // some areas place their controls themselves
}

ZoomedPainter::ZoomedPainter(QWidget& control) : QPainter(&control), Size(DesignSize(control)) {
    scale(ZoomOf(control), ZoomOf(control));
}

void ZoomControls(QWidget& area, const QSize& design) {
    StretchControls(
        area, {double(area.width()) / design.width(), double(area.height()) / design.height()});
}

void AsDesigned(QWidget& area, const std::function<void()>& work) {
    const QSizeF stretch = StretchOf(area);
    if (stretch == QSizeF(1, 1))
        return work();
    StretchControls(area, {1, 1});
    work();
    StretchControls(area, stretch);
}
