#pragma once

#include <QPainterPath>
#include <QRect>

#include <optional>

class CScanData;

/// The gated part of a shell's wall under a hand-held scanner, as a sector of a ring that is fitted
/// into the section's rectangle. Lengths and depths are millimetres, positions pixels.
class CurvedSection {
public:
    /// Nothing for a flat scan, and for a gate that begins beyond the middle of the pipe.
    static std::optional<CurvedSection> Of(const CScanData& data, const QRect& section);

    QPointF PositionOf(double length, double depth) const;
    /// Both go on beyond the wall.
    double LengthAt(QPointF position) const;
    double DepthAt(QPointF position) const;
    /// How much of each a pixel covers.
    double DepthPerPixel() const { return 1 / m_scale; }
    double LengthPerPixel(double depth) const;

    QLineF LengthCursor(double length) const;
    QPainterPath DepthCursor(double depth) const;
    QPainterPath Outline() const;

private:
    double m_radius = 0;
    double m_depthStart = 0, m_depthEnd = 0;
    double m_length = 0;
    double m_angle = 0; ///< that the length spans; negative when flipped
    double m_scale = 1; ///< pixels for a millimetre
    QPointF m_centre;
};
