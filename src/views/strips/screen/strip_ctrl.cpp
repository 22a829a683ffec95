#include "views/strips/screen/strip_ctrl.h"

#include "ascan/ascan_colors.h"
#include "views/strips/strip_kinds.h"

#include <QPainter>

CCTL_AScanStrip::CCTL_AScanStrip(const StripInspection& inspection, int strip, QWidget* parent)
    : CCtlT_Base(parent), m_inspection(inspection), m_strip(strip) {
    setMouseTracking(true);
    RegisterColorSchemeWindow(this); // for the colours of the segments
}

int CCTL_AScanStrip::GetStripThickness() const {
    return std::max(m_geometry.Vertical ? ClientSize().width() : ClientSize().height(), 1);
}

void CCTL_AScanStrip::SetGeometry(const StripGeometry& geometry) {
    if (std::exchange(m_geometry, geometry) != geometry)
        update();
}

void CCTL_AScanStrip::RedrawStrip() {
    m_picture = {};
    update();
}

/// After a scroll only the columns that have come into sight are drawn.
const QImage& CCTL_AScanStrip::Picture() {
    const int thickness = GetStripThickness(), length = m_geometry.ViewLength;
    const int from = m_geometry.Scroll, moved = from - m_drawn.Scroll;
    const bool inPart = m_picture.size() == m_geometry.ViewSize(thickness) &&
                        m_drawn.Piece(from, from + m_drawn.ViewLength) == m_geometry &&
                        std::abs(moved) < length;
    if (!inPart) {
        m_picture = DrawStripColumns(Shown(), m_inspection.Coloring, m_geometry, thickness);
    } else if (moved != 0) {
        const StripGeometry fresh = moved > 0
                                        ? m_geometry.Piece(from + length - moved, from + length)
                                        : m_geometry.Piece(from, from - moved);
        const auto placeOf = [&](const StripGeometry& piece) {
            return m_geometry.LineAt(m_geometry.ContentToView(piece.ViewToContent(0)), 1).topLeft();
        };
        QImage scrolled(m_picture.size(), m_picture.format());
        QPainter painter(&scrolled);
        painter.drawImage(placeOf(m_drawn), m_picture);
        painter.drawImage(placeOf(fresh),
                          DrawStripColumns(Shown(), m_inspection.Coloring, fresh, thickness));
        painter.end();
        m_picture = std::move(scrolled);
    }
    m_drawn = m_geometry;
    return m_picture;
}

intptr_t CCTL_AScanStrip::OnMessage(const Message& message) {
    if (message.id == MessageId::ColorSchemeChanged)
        update();
    return CCtlT_Base::OnMessage(message);
}

void CCTL_AScanStrip::DrawContents(QPainter& painter) {
    painter.drawImage(0, 0, Picture());
    DrawStripMarks(painter, m_inspection, Shown(), m_geometry, GetStripThickness(), Passing);
    if (DrawExtra)
        DrawExtra(painter);
}

void CCTL_AScanStrip::DrawBorder(QPainter& painter) {
    if (Active)
        painter.fillRect(rect(), Qt::red); // the contents cover all but the frame
    else
        CCtlT_Base::DrawBorder(painter);
}
