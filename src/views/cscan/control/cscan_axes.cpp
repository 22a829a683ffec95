#include "foundation/inch.h"
#include "foundation/language.h"
#include "foundation/number_text.h"
#include "ui/theme.h"
#include "views/cscan/control/cscan_painter.h"
#include "views/cscan/cscan_pictures.h"

#include <cmath>
#include <numeric>

namespace {

constexpr int LabelHeight = 13; ///< before it grows
constexpr int BesideScale = 14; ///< to the middle of a unit

/// Where a label lies whose middle should be at x, and which has to stay between two edges.
QRect LabelBox(const QPainter& painter, const QString& text, int x, int top, int left, int right) {
    const QFontMetrics metrics = painter.fontMetrics();
    const int width = metrics.horizontalAdvance(text);
    return {std::max(std::min(x - width / 2, right - width), left), top, width,
            std::max(metrics.height(), LabelHeight)};
}

void DrawLabel(QPainter& painter, const QRect& box, const QString& text) {
    painter.drawText(box, Qt::AlignCenter | Qt::TextDontClip, text);
}

bool Collide(const QRect& first, const QRect& second) {
    return first.adjusted(-3, 0, 3, 0).intersects(second);
}

/// Where the marks of an axis go.
struct AxisPlaces {
    std::function<std::optional<int>(double millimetres)> PixelOf;
    std::function<QRect(int pixel, const QString& text)> BoxAt;
    std::function<void(int pixel, int size)> DrawTick;
};

/// The ticks of an axis of which `shown` pixels are in sight.
struct AxisTicks {
    AxisTicks(const CScanData& data, const CScanAxis& axis, int shown, double leastMillimetres,
              int perLabel)
        : PerLabel(perLabel), m_data(data), m_axis(axis), m_shown(shown) {
        const int parts = std::max(5, int(std::ceil(axis.Extent / axis.CellSize / shown)));
        const double least = data.InInches() ? 2 * MillimetresPerInch : leastMillimetres;
        Step = std::min(std::max(axis.Extent / parts, least), axis.Extent) / perLabel;
        // Of a picture that scrolls two numbers are in sight, also where the title hides one.
        const double widest = axis.Pixels > shown ? shown / 3.0 : shown;
        while (axis.ToPixels(Step * perLabel) > widest + 0.5)
            Step /= 2;
        while (axis.ToPixels(Step) < 5)
            Step *= 2;
    }
    QString Label(int tick) const {
        const double value = tick * Step / m_data.UnitFactor();
        const bool whole = !m_data.InInches() && Step * PerLabel >= 20;
        return TrimmedNumber(value, whole ? 0 : 2);
    }
    /// The end of the axis, and the ticks from pixel `scroll` on. No number goes over the title.
    void Draw(QPainter& painter, int scroll, const AxisPlaces& places,
              const QRect& title = {}) const {
        constexpr int Major = 4, Minor = 2;
        QRect end;
        if (const auto x = places.PixelOf(m_axis.Extent)) {
            const QString text = TrimmedNumber(m_axis.Extent / m_data.UnitFactor(), 2);
            DrawLabel(painter, end = places.BoxAt(*x, text), text);
            places.DrawTick(*x, Major);
        }
        const double last = m_axis.ToMillimetres(scroll + m_shown);
        for (int i = int(m_axis.ToMillimetres(scroll) / Step); i * Step <= last; ++i) {
            const auto x = places.PixelOf(i * Step);
            if (!x)
                continue;
            const bool major = i % PerLabel == 0;
            places.DrawTick(*x, major ? Major : Minor);
            const QString text = Label(i);
            if (const QRect box = places.BoxAt(*x, text);
                major && !Collide(box, title) && !Collide(box, end))
                DrawLabel(painter, box, text);
        }
    }

    double Step; ///< millimetres from tick to tick
    int PerLabel;

private:
    const CScanData& m_data;
    const CScanAxis& m_axis;
    int m_shown;
};

} // namespace

QString ExtentText(const CScanData& data, double millimetres) {
    return TrimmedNumber(millimetres / data.UnitFactor(), data.InInches() ? 3 : 1) + u' ' +
           data.UnitText();
}

void DrawUpwards(QPainter& painter, int right, const QRect& beside, const QString& atBottom,
                 const QString& atTop, double zoom) {
    const int height = RoundToInt(LabelHeight * zoom);
    painter.save();
    painter.setFont(UiFont(7 * zoom, QFont::Normal));
    painter.translate(right, beside.bottom() + 1);
    painter.rotate(-90);
    const QRect strip(0, -height, beside.height(), height);
    painter.drawText(strip, Qt::AlignLeft | Qt::AlignBottom, atBottom);
    painter.drawText(strip, Qt::AlignRight | Qt::AlignBottom, atTop);
    painter.restore();
}

// --- Axes

void CScanPainter::DrawAxes(Text hint) {
    const CScanGeometry& g = m_geometry;
    m_painter.setFont(UiFont(8 * g.Zoom));
    const auto drawTitle = [&](Text name, int top) {
        const QString text = LangText(name);
        const QRect box = LabelBox(m_painter, text, g.Plan.center().x(), top, 0, g.Plan.right());
        DrawLabel(m_painter, box, text);
        return box;
    };
    m_painter.setPen(hint == Text::NoText ? m_ink : Qt::red);
    const QRect title = drawTitle(hint == Text::NoText ? Text::TopView : hint,
                                  g.Plan.top() - g.Grown(5 + LabelHeight));
    m_painter.setPen(m_ink);
    if (!g.Section.isEmpty())
        drawTitle(Text::SideView, g.Section.bottom() + g.Grown(4));
    DrawLengthAxis(title);

    const int gutter = g.Plan.left() - 1;
    const QString zero = ExtentText(m_data, 0), width = ExtentText(m_data, g.Width.Extent);
    if (m_data.Kind() == CScanKind::MotorXY)
        DrawWidthAxis();
    else if (m_data.IsFloorMap())
        DrawUpwards(m_painter, gutter, g.Plan, zero, width, g.Zoom);
    else
        DrawUpwards(m_painter, gutter, g.Plan, width, zero, g.Zoom);
    if (!g.Section.isEmpty() && !g.Curved)
        DrawUpwards(m_painter, gutter, g.Section, ExtentText(m_data, m_data.Grid().DepthEnd()),
                    ExtentText(m_data, g.DepthStart), g.Zoom);
}

void CScanPainter::DrawLengthAxis(const QRect& title) {
    const CScanGeometry& g = m_geometry;
    m_painter.setFont(UiFont(8 * g.Zoom, QFont::Normal));
    const auto boxAt = [&](int x, const QString& text) {
        return LabelBox(m_painter, text, x, title.top(), g.Plan.left() - 4,
                        g.Plan.right() + g.Grown(20));
    };
    const auto pixelOf = [&](double length) {
        return LinePixel(g.XOf(length), g.Plan.left(), g.Plan.width());
    };
    const auto drawTick = [&](int x, int designed) {
        const int size = g.Grown(designed);
        m_painter.drawLine(x, g.Plan.top() - 1 - size, x, g.Plan.top() - 1);
        if (!g.Section.isEmpty() && !g.Curved)
            m_painter.drawLine(x, g.Section.top() - 1 - size, x, g.Section.top() - 1);
    };

    AxisTicks(m_data, g.Length, g.Plan.width(), 50, 5)
        .Draw(m_painter, g.Scroll.x(), {pixelOf, boxAt, drawTick}, title);
}

void CScanPainter::DrawWidthAxis() {
    const CScanGeometry& g = m_geometry;
    // Turned, so that x runs upwards from the plan's bottom and y = 0 is its left edge.
    m_painter.save();
    m_painter.setFont(UiFont(7 * g.Zoom, QFont::Normal));
    m_painter.translate(g.Plan.left(), g.Plan.bottom() + 1);
    m_painter.rotate(-90);
    const int height = g.Plan.height();
    const auto pixelOf = [&](double width) {
        return LinePixel(g.Plan.bottom() + 1 - g.YOf(width), 0, height);
    };
    const auto boxAt = [&](int x, const QString& text) {
        return LabelBox(m_painter, text, x, -g.Grown(4 + LabelHeight), 0, height);
    };
    const auto drawTick = [&](int x, int designed) {
        const int size = g.Grown(designed);
        m_painter.fillRect(x, -1 - size, 1, size, m_ink);
    };

    AxisTicks(m_data, g.Width, height, 20, 2)
        .Draw(m_painter, g.Scroll.y(), {pixelOf, boxAt, drawTick});
    m_painter.restore();
}

// --- Colour scale

void CScanPainter::DrawColourScale() {
    constexpr int Parts = 12;
    const CScanGeometry& g = m_geometry;
    const QRect& scale = g.Scale;
    QImage levels(LevelWeakest + 1, 1, QImage::Format_Indexed8);
    levels.setColorTable(AmplitudeColors(m_data, false));
    std::iota(levels.bits(), levels.bits() + levels.width(), 0);
    m_painter.fillRect(scale, QColor(125, 125, 125));
    m_painter.drawImage(scale.adjusted(1, 1, -1, -1), levels);

    m_painter.setPen(m_ink);
    m_painter.setFont(UiFont(8 * g.Zoom, QFont::Normal));
    const auto drawLabel = [&](int x, int top, const QString& text) {
        DrawLabel(m_painter, LabelBox(m_painter, text, x, top, 0, scale.right() + g.Grown(26)),
                  text);
    };
    for (int i = 0; i <= Parts; ++i) {
        const int x = scale.left() + i * (scale.width() - 1) / Parts;
        const double decibels = DecibelsOnScale(m_data.Colors, m_data.ShownColorMode(),
                                                double(i) / Parts, m_data.IsAttenuation());
        m_painter.drawLine(x, scale.bottom(), x, scale.bottom() + g.Grown(3));
        drawLabel(x, scale.bottom() + g.Grown(4), TrimmedNumber(decibels, 1));
    }
    drawLabel(scale.right() + g.Grown(BesideScale), scale.bottom() + 2 - g.Grown(LabelHeight),
              LangText(Text::Decibel));
    if (m_data.HasSections() && m_data.View.DistanceMap)
        DrawDepthTicks();
}

void CScanPainter::DrawDepthTicks() {
    constexpr int Parts = 13;
    const CScanGeometry& g = m_geometry;
    const QRect& scale = g.Scale;
    const auto drawLabel = [&](int x, int top, const QString& text) {
        DrawLabel(m_painter, LabelBox(m_painter, text, x, top, 0, scale.right() + g.Grown(26)),
                  text);
    };
    for (int i = 0; i <= Parts; ++i) {
        const int x = scale.left() + i * (scale.width() - 1) / Parts;
        const double depth = m_geometry.DepthStart + m_geometry.Depth.Extent * i / Parts;
        m_painter.drawLine(x, scale.top() - g.Grown(3), x, scale.top());
        drawLabel(x, scale.top() - g.Grown(3 + LabelHeight),
                  QString::number(depth / m_data.UnitFactor(), 'f', m_data.InInches() ? 3 : 1));
    }
    drawLabel(scale.right() + g.Grown(BesideScale), scale.top() - g.Grown(3), m_data.UnitText());
}
