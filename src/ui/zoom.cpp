#include "ui/zoom.h"

#include "foundation/round.h"
#include "ui/base_dialog.h"

#include <QVariant>

static constexpr char StretchProperty[] = "stretch";
static constexpr char DesignPlaceProperty[] = "designPlace";
static constexpr char DesignFontProperty[] = "designFont";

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

/// For controls that write with the font that they were given.
static void ZoomFont(QWidget& control) {
    if (!control.property(DesignFontProperty).isValid())
        control.setProperty(DesignFontProperty, control.font());
    auto font = control.property(DesignFontProperty).value<QFont>();
    font.setPixelSize(RoundToInt(QFontInfo(font).pixelSize() * ZoomOf(control)));
    control.setFont(font);
}

static void StretchControls(QWidget& area, const QSizeF& stretch) {
    area.setProperty(StretchProperty, stretch);
    for (QWidget* control : area.findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        if (qobject_cast<QDialog*>(control))
            continue;
        const QVariant place = control->property(DesignPlaceProperty);
        PlaceZoomed(*control, place.isValid() ? place.toRect() : control->geometry());
        if (control->testAttribute(Qt::WA_SetFont))
            ZoomFont(*control);
    }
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
