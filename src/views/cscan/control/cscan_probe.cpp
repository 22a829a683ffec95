// Where the probe of a running scan is.

#include "foundation/round.h"
#include "ui/pictures.h"
#include "views/cscan/control/cscan_ctrl.h"
#include "views/cscan/control/cscan_painter.h"

#include <QtMath>

/// When the probe nears an end of what is in sight, most of the picture lies ahead of it again.
static int ScrollFollowing(double probe, int scroll, int shown) {
    const double part = (probe - scroll) / shown;
    return part >= 0.8   ? RoundToInt(probe - 0.25 * shown)
           : part <= 0.2 ? RoundToInt(probe - 0.75 * shown)
                         : scroll;
}

void CCTLT_CScan::TrackProbePosition(const std::optional<CScanProbe>& probe) {
    m_probe = probe;
    if (!Data() || !probe || probe->Outside)
        return Refresh();
    const CScanGeometry g = Geometry();
    ScrollTo({ScrollFollowing(g.Length.ToPixels(probe->Position.Y), g.Scroll.x(), g.Plan.width()),
              ScrollFollowing(g.Width.ToPixels(probe->Position.X), g.Scroll.y(), g.Plan.height())});
}

void CScanPainter::DrawProbe(const CScanProbe& probe) {
    if (probe.Outside)
        return DrawOutOfArea();
    if (m_data.IsFloorMap())
        return DrawProbeMarker(probe.Position);
    m_painter.setPen(Qt::magenta);
    DrawLengthLine(probe.Position.Y, false);
    DrawWidthLine(probe.Position.X + m_data.Grid().WidthOffset);
    if (m_geometry.Curved) {
        m_painter.setPen(MeasurePen(1));
        m_painter.drawLine(m_geometry.Curved->LengthCursor(probe.Position.Y));
    }
}

/// Above the screen's notice, which says what that means.
void CScanPainter::DrawOutOfArea() {
    const QRect& plan = m_geometry.Plan;
    const int size = std::max(48, plan.height() / 8);
    QRect icon(0, 0, size, size);
    icon.moveCenter(plan.center());
    const int notice = m_painter.window().center().y() - RoundToInt(30 * m_geometry.Zoom);
    icon.moveBottom(std::min(icon.bottom(), notice));
    PictureIcon(PictureId::ProbeOutside).paint(&m_painter, icon);
}

/// Below the map, nearer to it as the probe comes forward, and turned as its beam is.
void CScanPainter::DrawProbeMarker(const ProbePosition& position) {
    constexpr double Lane = 100, Play = 11; // millimetres, and the pixels for them
    const double forward = BeyondZeroLine(std::get<CFloorMapSettings>(m_data.Setup()), position);
    const double angle = qDegreesToRadians(m_geometry.Flipped ? -position.Angle : position.Angle);
    const QPointF base(m_geometry.XOf(position.Y),
                       m_geometry.Scale.top() - 1 - (forward / Lane + 0.5) * Play);
    const QPointF side(std::cos(angle), std::sin(angle)), ahead(side.y(), -side.x());
    m_painter.save();
    m_painter.setRenderHint(QPainter::Antialiasing);
    m_painter.setPen(QPen(Qt::white, 0.75));
    m_painter.setBrush(Qt::red);
    m_painter.drawPolygon(QPolygonF{base - 5 * side, base + 5 * side, base + 12 * ahead});
    m_painter.restore();
}
