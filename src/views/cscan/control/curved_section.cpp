#include "views/cscan/control/curved_section.h"

#include "views/cscan/cscan_data.h"

#include <QtMath>

std::optional<CurvedSection> CurvedSection::Of(const CScanData& data, const QRect& section) {
    constexpr double Margin = 20; // pixels, above and below together
    if (!data.IsCurved())
        return {};
    const auto& setup = std::get<CXYScanSettings>(data.Setup());
    const CScanGrid& grid = data.Grid();
    CurvedSection curved;
    curved.m_radius = setup.CurvatureDiameter * data.UnitFactor() / 2;
    curved.m_depthStart = grid.DepthStart;
    curved.m_depthEnd = std::min<double>(grid.DepthEnd(), curved.m_radius);
    curved.m_length = grid.LengthExtent;
    const double outer = curved.m_radius - curved.m_depthStart;
    const double inner = curved.m_radius - curved.m_depthEnd;
    const double half = curved.m_length / curved.m_radius / 2; // the length lies on the surface
    const double chord = 2 * outer * std::sin(half), height = outer - inner * std::cos(half);
    if (!(outer > inner && chord > 0))
        return {};
    curved.m_angle = data.View.Flipped ? -2 * half : 2 * half;
    curved.m_scale =
        std::min((section.width() - 1) / chord, std::max(section.height() - Margin, 1.0) / height);
    curved.m_centre = QRectF(section).center() + QPointF(0, (outer - height / 2) * curved.m_scale);
    return curved;
}

QPointF CurvedSection::PositionOf(double length, double depth) const {
    const double angle = (length / m_length - 0.5) * m_angle;
    const double radius = (m_radius - std::min(depth, m_depthEnd)) * m_scale;
    return m_centre + radius * QPointF(std::sin(angle), -std::cos(angle));
}

double CurvedSection::LengthAt(QPointF position) const {
    const QPointF way = position - m_centre;
    return (std::atan2(way.x(), -way.y()) / m_angle + 0.5) * m_length;
}

double CurvedSection::DepthAt(QPointF position) const {
    const QPointF way = position - m_centre;
    return m_radius - std::sqrt(QPointF::dotProduct(way, way)) / m_scale;
}

double CurvedSection::LengthPerPixel(double depth) const {
    return m_length / std::max(std::abs(m_angle) * (m_radius - depth) * m_scale, 1.0);
}

QLineF CurvedSection::LengthCursor(double length) const {
    return {PositionOf(length, m_depthStart), PositionOf(length, m_depthEnd)};
}

QPainterPath CurvedSection::DepthCursor(double depth) const {
    constexpr int Pieces = 64;
    QPainterPath arc(PositionOf(0, depth));
    for (int i = 1; i <= Pieces; ++i)
        arc.lineTo(PositionOf(m_length * i / Pieces, depth));
    return arc;
}

QPainterPath CurvedSection::Outline() const {
    QPainterPath outline = DepthCursor(m_depthStart);
    outline.connectPath(DepthCursor(m_depthEnd).toReversed());
    outline.closeSubpath();
    return outline;
}
