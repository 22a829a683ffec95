#include "views/cscan/control/cscan_painter.h"

#include "ui/theme.h"
#include "views/cscan/cscan_pictures.h"
#include "views/cscan/cscan_virtual_ascan.h"

#include <cmath>
#include <map>

// --- Pictures

void DrawFramedPicture(QPainter& painter, const QRect& place, const QImage& picture) {
    painter.fillRect(place.adjusted(-1, -1, 1, 1), ThemeColor(ThemeImageFrame));
    painter.drawImage(place, picture);
}

void CScanPainter::DrawPictures() {
    const CScanGeometry& g = m_geometry;
    const QRect inSight(g.Scroll * g.Detail, g.Plan.size() * g.Detail);
    const CScanAxis length = g.InDetail(g.Length);
    DrawFramedPicture(
        m_painter, g.Plan,
        PlanPicture(m_data, length, g.InDetail(g.Width), inSight).mirrored(g.Flipped, false));
    if (g.Curved)
        DrawCurvedSection();
    else if (!g.Section.isEmpty())
        DrawFramedPicture(m_painter, g.Section,
                          SectionPicture(m_data, DepthProfile::Of::Rows, length, inSight.left(),
                                         inSight.width(), g.Depth)
                              .mirrored(g.Flipped, false));
}

void CScanPainter::DrawCurvedSection() {
    const CScanGeometry& g = m_geometry;
    const CurvedSection& curved = *g.Curved;
    std::map<std::pair<int, int>, DepthProfile> profiles;
    const ColorTable colors = SectionColors(m_data);
    QImage image(g.Section.size(), QImage::Format_RGB32);
    image.fill(Qt::white);
    for (int y = 0; y < image.height(); ++y) {
        auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            const QPointF position = g.Section.topLeft() + QPointF(x + 0.5, y + 0.5);
            const double depth = curved.DepthAt(position), below = depth - g.DepthStart;
            if (below < 0 || below > g.Depth.Extent)
                continue;
            const double length = curved.LengthAt(position);
            if (length < 0 || length > g.Length.Extent)
                continue;
            const auto [rows, slices] = g.SectionCellsAt(g.Section.topLeft() + QPoint(x, y));
            const DepthProfile& profile =
                profiles.try_emplace({rows.First, rows.End}, m_data, DepthProfile::Of::Rows, rows)
                    .first->second;
            line[x] = colors[profile.Entry(slices, depth)];
        }
    }
    DrawFramedPicture(m_painter, g.Section, image);
    m_painter.setRenderHint(QPainter::Antialiasing);
    m_painter.strokePath(curved.Outline(), QPen(Qt::black));
    m_painter.setRenderHint(QPainter::Antialiasing, false);
}

// --- Cursors

QPen MeasurePen(int which) {
    return {which == 0 ? Qt::green : Qt::red, 2, Qt::SolidLine, Qt::FlatCap};
}

QPen MeasureEdge() {
    return {Qt::white, 4, Qt::SolidLine, Qt::FlatCap};
}

QPen ProfilePen() {
    return {Qt::black, 1, Qt::DotLine, Qt::FlatCap};
}

std::optional<int> LinePixel(double position, int first, int count) {
    constexpr double Slack = 0.01; // values are floats
    if (count <= 0 || !(position > first - Slack && position < first + count + Slack))
        return {};
    return std::clamp(int(position + Slack), first, first + count - 1);
}

void CScanPainter::DrawLengthLine(double length, bool throughSection) {
    const CScanGeometry& g = m_geometry;
    const auto x = LinePixel(g.XOf(length), g.Plan.left(), g.Plan.width());
    if (!x)
        return;
    m_painter.drawLine(*x, g.Plan.top(), *x, g.Plan.bottom());
    if (throughSection && g.Curved)
        m_painter.drawLine(g.Curved->LengthCursor(length));
    else if (throughSection && !g.Section.isEmpty())
        m_painter.drawLine(*x, g.Section.top(), *x, g.Section.bottom());
}

void CScanPainter::DrawWidthLine(double width) {
    const QRect& plan = m_geometry.Plan;
    if (const auto y = LinePixel(m_geometry.YOf(width), plan.top(), plan.height()))
        m_painter.drawLine(plan.left(), *y, plan.right(), *y);
}

void CScanPainter::DrawDepthLine(double depth) {
    const QRect& section = m_geometry.Section;
    const auto y = LinePixel(m_geometry.SectionYOf(depth), section.top(), section.height());
    if (!y)
        return;
    if (m_geometry.Curved)
        m_painter.strokePath(m_geometry.Curved->DepthCursor(depth), m_painter.pen());
    else
        m_painter.drawLine(section.left(), *y, section.right(), *y);
}

void CScanPainter::DrawCursors() {
    const CScanView& view = m_data.View;
    if (view.Mark) {
        m_painter.setPen(Qt::magenta);
        DrawLengthLine(view.Mark->Length, false);
        DrawWidthLine(view.Mark->Width);
    }
    for (const bool edges : {true, false}) // first, or one would hide a cursor close by
        for (const int which : {0, 1}) {
            m_painter.setPen(edges ? MeasureEdge() : MeasurePen(which));
            if (const auto& cursor = view.Cursor(CScanMeasure::Length, which); cursor.On)
                DrawLengthLine(cursor.Value, true);
            if (const auto& cursor = view.Cursor(CScanMeasure::Width, which); cursor.On)
                DrawWidthLine(cursor.Value);
            if (const auto& cursor = view.Cursor(CScanMeasure::Depth, which); cursor.On)
                DrawDepthLine(cursor.Value);
        }
    if (view.Line.Visible) {
        const CScanPlace start{double(view.Line.Start), m_geometry.Width.Extent};
        m_painter.save();
        m_painter.setClipRect(m_geometry.Plan);
        m_painter.setPen(QPen(Qt::blue, 2));
        m_painter.setRenderHint(QPainter::Antialiasing);
        m_painter.drawLine(m_geometry.PositionOf(start),
                           m_geometry.PositionOf(VirtualLineEnd(m_data, view.Line)));
        m_painter.restore();
    }
    m_painter.setPen(ProfilePen());
    if (view.Section.Mode == CScanSectionState::Kind::Slice) {
        DrawDepthLine(m_data.SliceDepth());
    } else if (view.Section.Mode == CScanSectionState::Kind::Line) {
        DrawLengthLine(view.Section.Length, false);
        DrawWidthLine(view.Section.Width);
    }
}
