#include "ui/zoom_label.h"

#include "foundation/language.h"
#include "ui/fitting_text.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QPainter>

// Its colours are those of the gates on the black screen of an A-scan, in every theme.
static constexpr QColor GateAColor(0, 255, 0);
static constexpr QColor GateBColor(0x80, 0x80, 0xFF);

static constexpr int Frame = 2;
static constexpr int TitleTop = 50;
static constexpr int GatesTop = 98;

CZoomLabel::CZoomLabel(QWidget* parent) : QWidget(parent) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    SetGates({});
}

void CZoomLabel::SetGates(const Gates& gates) {
    m_gates = gates;
    m_readouts = {};
    Grow();
    update();
}

void CZoomLabel::Grow() {
    const int height = !m_gates.A && !m_gates.B ? 100 : m_gates.WithAngle ? 250 : 180;
    setFixedSize(QSize(Width, height) * ZoomOf(*this));
}

void CZoomLabel::SetTitle(const QString& title) {
    m_title = title;
    Redraw();
}

void CZoomLabel::SetReadouts(const std::array<QString, 8>& texts) {
    m_readouts = texts;
    Redraw();
}

QString CZoomLabel::SpokenName() const {
    return LangText(Text::Measure) + u' ' + m_title;
}

/// A line of text, centred from `top` on. Returns where the next one begins.
static int DrawLine(QPainter& painter, double points, const QRect& row, const QString& text) {
    painter.setFont(UiFont(points));
    const int height = painter.fontMetrics().height();
    DrawFittingText(painter, QRect(row.left(), row.top(), row.width(), height), text);
    return row.top() + height;
}

/// A line that ends in the arrow keys that change what it names.
static int DrawKeyLine(QPainter& painter, int top, const QString& text, bool upDown) {
    constexpr int room = 16;
    const QFont font = FittingFont(UiFont(10), {text}, CZoomLabel::Width - 2 * Frame - room);
    const QFontMetrics metrics(font);
    const int textWidth =
        std::min(metrics.horizontalAdvance(text), CZoomLabel::Width - 2 * Frame - room);
    const int left = (CZoomLabel::Width - textWidth - room) / 2;
    const int next = DrawLine(painter, 10, QRect(left, top, textWidth, 0), text);

    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(painter.pen().color());
    painter.setPen(Qt::NoPen);
    painter.translate(left + textWidth + 10, (top + next) / 2.0);
    painter.rotate(upDown ? 0 : 90);
    for (const int side : {-1, 1}) {
        const QPointF arrow[] = {{0, side * 5.5}, {-4, side * 1.5}, {4, side * 1.5}};
        painter.drawPolygon(arrow, 3);
    }
    painter.restore();
    return next;
}

void CZoomLabel::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), GateAColor);
    painter.fillRect(rect().adjusted(Frame, Frame, -Frame, -Frame), Qt::black);
    painter.scale(ZoomOf(*this), ZoomOf(*this));
    painter.setPen(GateAColor);
    const int inside = Width - 2 * Frame;
    int top = DrawKeyLine(painter, Frame, LangText(Text::Gain), true);
    DrawLine(painter, 15, QRect(Frame, top, inside, 0), HeadlineText);
    top = DrawKeyLine(painter, TitleTop, SpokenName(), false);
    DrawLine(painter, 15, QRect(Frame, top, inside, 0), ValueText);

    const bool both = m_gates.A && m_gates.B;
    const int column = both ? inside / 2 : inside;
    if (m_gates.A)
        DrawGate(painter, 0, Frame, column);
    if (m_gates.B)
        DrawGate(painter, 1, both ? Frame + column : Frame, column);
}

void CZoomLabel::DrawGate(QPainter& painter, int gate, int left, int width) const {
    static constexpr const char* names[] = {"V", "s", "t", "a"};
    const int rows = m_gates.WithAngle ? 4 : 2;
    const int rowHeight = m_gates.WithAngle ? 37 : 40;
    painter.setPen(gate == 0 ? GateAColor : GateBColor);
    for (int row = 0; row < rows; ++row) {
        const QString label = QLatin1String(names[row]) + QLatin1String(gate == 0 ? "(A)" : "(B)");
        const int top = GatesTop + row * rowHeight;
        const int next = DrawLine(painter, 10, QRect(left, top, width, 0), label);
        DrawLine(painter, 12, QRect(left + 3, next, width - 6, 0),
                 m_readouts[size_t(4 * gate + row)]);
    }
}
