#include "views/strips/screen/strip_ctrl.h"

#include "ascan/ascan_colors.h"
#include "views/strips/strip_kinds.h"

#include <QPainter>

#include <cstring>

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

void CCTL_AScanStrip::RedrawColumns(ColumnRange columns) {
    if (columns.Count() <= 0)
        return;
    const int joined = Shown().Type() == StripType::Pe; // its dot with that of the next column
    const ColumnRange stale = {Shown().Lead() + columns.First,
                               Shown().Lead() + columns.End + joined};
    m_stale |= stale;
    const auto edge = [this](int slot) {
        return m_geometry.LineAt(m_geometry.ContentToView(m_geometry.ContentOf(slot)),
                                 GetStripThickness());
    };
    update((edge(stale.First) | edge(stale.End)).translated(ClientRect().topLeft()));
}

QPoint CCTL_AScanStrip::PlaceOf(const StripGeometry& piece) const {
    return m_geometry.LineAt(m_geometry.ContentToView(piece.ViewToContent(0)), 1).topLeft();
}

void CCTL_AScanStrip::DrawPiece(int from, int to) {
    if (from >= to)
        return;
    const StripGeometry piece = m_geometry.Piece(from, to);
    QPainter(&m_picture)
        .drawImage(PlaceOf(piece),
                   DrawStripColumns(Shown(), m_inspection.Coloring, piece, GetStripThickness()));
}

/// In place, along one of its sides. What comes in at an edge has to be drawn anew.
static void ShiftPicture(QImage& picture, QPoint by) {
    const ptrdiff_t shift = by.y() * picture.bytesPerLine() + by.x() * ptrdiff_t(sizeof(QRgb));
    uchar* const bits = picture.bits();
    std::memmove(bits + std::max<ptrdiff_t>(shift, 0), bits + std::max<ptrdiff_t>(-shift, 0),
                 size_t(picture.sizeInBytes() - std::abs(shift)));
}

/// Only the columns that have changed or come into sight are drawn.
const QImage& CCTL_AScanStrip::Picture() {
    const int thickness = GetStripThickness(), length = m_geometry.ViewLength;
    const int from = m_geometry.Scroll, moved = from - m_drawn.Scroll;
    const bool inPart = m_picture.size() == m_geometry.ViewSize(thickness) &&
                        m_drawn.Piece(from, from + m_drawn.ViewLength) == m_geometry &&
                        std::abs(moved) < length;
    if (!inPart) {
        m_picture = DrawStripColumns(Shown(), m_inspection.Coloring, m_geometry, thickness);
    } else {
        if (moved != 0)
            ShiftPicture(m_picture, PlaceOf(m_drawn));
        const int keptFrom = from + std::max(-moved, 0),
                  keptTo = from + length - std::max(moved, 0);
        DrawPiece(from, keptFrom);
        DrawPiece(std::max(m_geometry.ContentOf(m_stale.First), keptFrom),
                  std::min(m_geometry.ContentOf(m_stale.End), keptTo));
        DrawPiece(keptTo, from + length);
    }
    m_stale = {};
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
