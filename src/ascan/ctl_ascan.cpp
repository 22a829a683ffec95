#include "ascan/ctl_ascan.h"

#include "foundation/index_scaler.h"
#include "foundation/round.h"
#include "model/channel/param_id.h"
#include "signal/trace_scale.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <ranges>
#include <utility>

CCTL_AScan::CCTL_AScan(QWidget* parent) : CCtlT_Base(parent) {
    setMouseTracking(true);
}

void CCTL_AScan::SetTrace(std::vector<float> trace) {
    Drawing.Trace = std::move(trace);
    Redraw();
}

void CCTL_AScan::SetGrid(int columns, int rows) {
    if (columns == m_columns && rows == m_rows)
        return;
    m_columns = columns;
    m_rows = rows;
    m_grid = {};
    update();
}

void CCTL_AScan::SetPlotHeight(int height) {
    m_plotHeight = height;
    CreateResources();
    update();
}

AScanRows CCTL_AScan::Rows() const {
    const int height = ClientSize().height();
    return {.Bottom = height,
            .Centre = height / 2,
            .Full = 2 * height - 1,
            .Half = std::max(height / 2 - 1.0, 0.0)};
}

// --- The frame and the scale

int CCTL_AScan::ScaleHeight() const {
    if (m_plotHeight > 0 && height() - 2 >= m_plotHeight)
        return height() - 2 - m_plotHeight;
    const int part = RoundToInt(0.05 * height());
    return part < 10 ? 0 : std::min(part, 30);
}

QMargins CCTL_AScan::Border() const {
    return {1, 1, 1, 1 + ScaleHeight()};
}

void CCTL_AScan::DrawBorder(QPainter& painter) {
    const int scale = ScaleHeight();
    painter.setPen(Drawing.Grid);
    painter.drawRect(0, 0, width() - 1, height() - scale - 1);
    if (scale == 0)
        return;

    const int top = height() - scale;
    painter.fillRect(0, top, width(), scale, Drawing.Background);
    const auto drawTicks = [&](double parts, int length) {
        const int left = 1;
        const double step = (width() - 1 - left) / parts;
        for (int i = 1; i < parts; ++i) {
            const int x = left + RoundToInt(i * step);
            painter.drawLine(x, top, x, top + length);
        }
    };
    drawTicks(Columns() * 0.5, scale / 2);
    drawTicks(Columns(), scale / 4);
    drawTicks(Columns() * 5, scale / 6);
}

// --- The grid

static bool IsSmall(QSize size) {
    return size.width() <= 200 || size.height() <= 100;
}

int CCTL_AScan::Columns() const {
    return m_columns > 0 ? m_columns : IsSmall(ClientSize()) ? 5 : 10;
}

int CCTL_AScan::RowsOfGrid() const {
    return m_rows > 0 ? m_rows : IsSmall(ClientSize()) ? 5 : 10;
}

int CCTL_AScan::TickLength() const {
    const QSize size = ClientSize();
    const int fitting =
        std::min(size.width() / (10 * Columns()), size.height() / (5 * RowsOfGrid()));
    return std::clamp(fitting, IsSmall(size) ? 2 : 3, 7);
}

/// Ticks along the edges, and crosses where full lines would meet.
QPixmap CCTL_AScan::MakeGrid() const {
    const auto [width, height] = std::pair(ClientSize().width(), ClientSize().height());
    QPixmap grid(ClientSize() * devicePixelRatioF());
    grid.setDevicePixelRatio(devicePixelRatioF());
    grid.fill(Drawing.Background);
    QPainter painter(&grid);

    const int tick = TickLength(), arm = tick - 2;
    const double columnWidth = double(width) / Columns();
    const double rowHeight = double(height) / RowsOfGrid();
    const auto mark = [&](int x, int y, int w, int h) {
        painter.fillRect(x, y, w, h, Drawing.Grid);
    };
    for (int i = 1; i < Columns(); ++i) {
        const int x = RoundToInt(i * columnWidth);
        mark(x, 0, 1, tick);
        mark(x, height - tick, 1, tick);
        for (int j = 1; j < RowsOfGrid(); ++j) {
            const int y = int(j * rowHeight);
            mark(x - arm, y, 2 * arm + 1, 1);
            mark(x, y - arm, 1, 2 * arm + 1);
        }
    }
    for (int j = 1; j < RowsOfGrid(); ++j) {
        const int y = RoundToInt(j * rowHeight);
        mark(0, y, tick, 1);
        mark(width - tick, y, tick, 1);
    }
    return grid;
}

void CCTL_AScan::DrawGrid(QPainter& painter) {
    const std::pair colors(Drawing.Background, Drawing.Grid);
    if (m_grid.isNull() || m_gridColors != colors ||
        m_grid.devicePixelRatio() != devicePixelRatioF()) {
        m_grid = MakeGrid();
        m_gridColors = colors;
    }
    painter.drawPixmap(0, 0, m_grid);
}

// --- The drawing

void CCTL_AScan::DrawContents(QPainter& painter) {
    if (ClientSize().isEmpty())
        return;
    DrawGrid(painter);
    for (const ASCAN_CURVE& curve : Drawing.Curves | std::views::reverse)
        if (curve.Visible)
            DrawCurve(painter, curve);
    DrawTrace(painter);
    for (const ASCAN_GATE& gate : Drawing.Gates)
        if (gate.Visible)
            DrawGate(painter, gate);
    for (const ASCAN_MARKER& marker : Drawing.Peaks)
        if (marker.Visible)
            DrawMarker(painter, marker);
    const QSize size = ClientSize();
    for (const auto& [id, line] : Drawing.Cursors) {
        if (!line.Visible || !(line.Position >= 0 && line.Position <= 1))
            continue;
        const int x = int(float(size.width() - 1) * line.Position);
        painter.setPen(line.Color);
        painter.drawLine(x, 0, x, size.height());
    }
}

/// Rows far outside look the same, and the painter can count them.
static int Clipped(int row) {
    return std::clamp(row, -10000, 20000);
}

size_t CCTL_AScan::FindPeak(size_t from, size_t to) const {
    const auto begin = Drawing.Trace.begin();
    const auto first = begin + ptrdiff_t(from), last = begin + ptrdiff_t(to);
    const auto peak =
        Drawing.DisplayMode == DisplayMode::RF
            ? std::ranges::max_element(first, last, {},
                                       [](float v) { return std::abs(v - MiddleOrdinate); })
            : std::max_element(first, last);
    return size_t(peak - begin);
}

CIndexScaler::Range CCTL_AScan::SamplesAt(int column) const {
    const CIndexScaler scaler(uint32_t(ClientSize().width()), uint32_t(Drawing.Trace.size()));
    return scaler.MapToSecond(uint32_t(column));
}

void CCTL_AScan::DrawTrace(QPainter& painter) {
    const std::vector<float>& trace = Drawing.Trace;
    if (trace.empty())
        return;
    const int width = ClientSize().width();
    const CIndexScaler scaler(uint32_t(width), uint32_t(trace.size()));
    const AScanRows rows = Rows();
    const auto rowOf = [&](size_t sample) {
        return Clipped(rows.Row(Drawing.DisplayMode, trace[sample]));
    };

    m_points.clear();
    if (trace.size() > size_t(width) && Drawing.DisplayMode != DisplayMode::RF) {
        for (int x = 0; x < width; ++x) {
            const auto [from, to] = scaler.MapToSecond(uint32_t(x));
            m_points.emplace_back(x, rowOf(FindPeak(from, to)));
        }
    } else {
        for (size_t i = 0; i < trace.size(); ++i) {
            const auto [from, to] = scaler.MapToFirst(uint32_t(i));
            m_points.emplace_back((from + to) / 2, rowOf(i));
        }
    }
    DrawLine(painter, Drawing.TraceColor, Drawing.Fill);
}

void CCTL_AScan::DrawCurve(QPainter& painter, const ASCAN_CURVE& curve) {
    const std::vector<float>& values = curve.Points;
    if (values.empty())
        return;
    const auto [width, height] = std::pair(ClientSize().width(), ClientSize().height());
    const auto rowOf = [height](float value) {
        return Clipped(int(std::clamp(float(height) - value * float(height), -1e6F, 1e6F)));
    };

    m_points.clear();
    const size_t intervals = values.size() - 1;
    if (intervals <= size_t(width)) {
        for (size_t i = 0; i <= intervals; ++i)
            m_points.emplace_back(intervals ? RoundToInt(double(i) * width / double(intervals)) : 0,
                                  rowOf(values[i]));
    } else {
        const CIndexScaler scaler{uint32_t(width), uint32_t(intervals)};
        for (int x = 0; x < width; ++x) {
            const auto [from, to] = scaler.MapToSecond(uint32_t(x));
            m_points.emplace_back(
                x, rowOf(*std::max_element(values.begin() + from, values.begin() + to)));
        }
    }
    DrawLine(painter, curve.Color);
}

/// The points of m_points, continued level to both edges.
void CCTL_AScan::DrawLine(QPainter& painter, const QColor& color, const QColor& fill) {
    const auto [width, height] = std::pair(ClientSize().width(), ClientSize().height());
    m_points.prepend({-1, m_points.first().y()});
    m_points.append({width, m_points.last().y()});
    if (fill.isValid()) {
        QPolygon area = m_points;
        area << QPoint(width, height) << QPoint(-1, height);
        painter.setPen(Qt::NoPen);
        painter.setBrush(fill);
        painter.drawPolygon(area);
    }
    painter.setPen(color);
    painter.drawPolyline(m_points);
}

CCTL_AScan::GateLine CCTL_AScan::LineOf(const ASCAN_GATE& gate) const {
    const auto [width, height] = std::pair(ClientSize().width(), ClientSize().height());
    const auto pixel = [](float place) { return Clipped(int(std::clamp(place, -1e6F, 1e6F))); };
    return {.Y = pixel((1 - gate.Level) * float(height)),
            .Start = pixel(float(width) * gate.Start),
            .End = pixel((gate.Start + gate.Width) * float(width))};
}

void CCTL_AScan::DrawGate(QPainter& painter, const ASCAN_GATE& gate) const {
    const auto [y, start, end] = LineOf(gate);
    const int arm = TickLength() - 1;
    const QPoint left[] = {{start - arm, y - arm}, {start, y}, {start - arm, y + arm}};
    const QPoint right[] = {{end + arm, y - arm}, {end, y}, {end + arm, y + arm}};
    painter.setPen(gate.Color);
    painter.drawLine(start, y, end, y);
    painter.drawPolyline(left, 3);
    painter.drawPolyline(right, 3);
}

void CCTL_AScan::DrawMarker(QPainter& painter, const ASCAN_MARKER& marker) const {
    const QSize size = ClientSize();
    constexpr int Largest = 20; // a mark on a large screen needs no more than on a small one
    const double radius = std::min(int(float(size.width()) * marker.Size), Largest) / 2;
    const QPointF centre(marker.X * float(size.width() - 1) + 0.5,
                         marker.Y * float(size.height() - 1) + 0.5);
    const QRectF box(centre - QPointF(radius, radius), centre + QPointF(radius, radius));
    const QPointF top(centre.x(), box.top()), bottom(centre.x(), box.bottom());

    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(marker.Color);
    switch (marker.Shape) {
    case ASCAN_MARKER::Circle:
        painter.drawEllipse(box);
        break;
    case ASCAN_MARKER::Diamond:
        painter.drawPolygon(
            QPolygonF({top, {box.right(), centre.y()}, bottom, {box.left(), centre.y()}}));
        break;
    case ASCAN_MARKER::TriangleUp:
        painter.drawPolygon(QPolygonF({top, box.bottomRight(), box.bottomLeft()}));
        break;
    case ASCAN_MARKER::TriangleDown:
        painter.drawPolygon(QPolygonF({bottom, box.topLeft(), box.topRight()}));
        break;
    case ASCAN_MARKER::Square:
        painter.drawRect(box);
        break;
    }
    painter.restore();
}

// --- The mouse

CCTL_AScan::Hit CCTL_AScan::HitAt(QPoint position) const {
    constexpr int Reach = 5;
    Hit nearest;
    if (!IsDrawingShown())
        return nearest;
    double nearestDistance = INFINITY;
    for (int i = 0; i < AScanDrawing::GateCount; ++i) {
        const ASCAN_GATE& gate = Drawing.Gates[size_t(i)];
        if (!gate.Visible || !gate.Draggable)
            continue;
        const auto [y, start, end] = LineOf(gate);
        const auto isAt = [&](int from, int to) {
            return QRect(from, y - Reach, to - from, 2 * Reach).contains(position);
        };
        const double above = position.y() - y;
        Hit hit{i};
        double distance = std::abs(above);
        if (isAt(start - Reach, start + Reach)) {
            hit.Of = Part::Start;
            distance = std::hypot(position.x() - start, above);
        } else if (isAt(end - Reach, end + Reach)) {
            hit.Of = Part::End;
            distance = std::hypot(position.x() - end, above);
        } else if (!isAt(start + Reach, end - Reach)) {
            continue;
        }
        if (distance < nearestDistance) {
            nearest = hit;
            nearestDistance = distance;
        }
    }
    return nearest;
}

void CCTL_AScan::UpdateHover(QPoint position) {
    m_hovered = GateDrag ? HitAt(position) : Hit();
    if (m_hovered.Gate < 0)
        unsetCursor();
    else
        setCursor(m_hovered.Of == Part::Body ? Qt::SizeAllCursor : Qt::SizeHorCursor);
}

void CCTL_AScan::DragGate(QPoint position) {
    constexpr float Shortest = 0.01F;
    const QPointF moved = FractionsOf(position) - m_heldAt;
    const float right = float(moved.x()), down = float(moved.y());
    ASCAN_GATE& gate = Drawing.Gates[size_t(Drawing.HeldGate)];
    float start = m_beforeDrag.Start, end = start + m_beforeDrag.Width;
    if (m_heldPart == Part::Body)
        gate.Level = m_beforeDrag.Level - down;
    if (m_heldPart != Part::End)
        start += right;
    if (m_heldPart != Part::Start)
        end += right;
    if (EdgesSwap && start > end)
        std::swap(start, end);
    if (EdgesSwap || end - start > Shortest || m_heldPart == Part::Body) {
        gate.Start = start;
        gate.Width = m_heldPart == Part::Body ? m_beforeDrag.Width : end - start;
    }
    Redraw();
}

void CCTL_AScan::CancelDrag() {
    if (Drawing.HeldGate < 0)
        return;
    Drawing.Gates[size_t(Drawing.HeldGate)] = m_beforeDrag;
    Drawing.HeldGate = -1;
    m_leftPress.Forget();
    Redraw();
}

bool CCTL_AScan::Press::IsClick(QPoint released) const {
    constexpr int LongestClick = 300; // ms
    return released == Position && Time.isValid() && Time.elapsed() <= LongestClick;
}

QPoint CCTL_AScan::PlaceOf(const QMouseEvent& event) const {
    const QRect area(QPoint(), ClientSize());
    const QPoint position = ToClient(event.position());
    return {std::clamp(position.x(), 0, std::max(area.right(), 0)),
            std::clamp(position.y(), 0, std::max(area.bottom(), 0))};
}

QPointF CCTL_AScan::FractionsOf(QPoint position) const {
    const QSize size = ClientSize().expandedTo({1, 1});
    return {double(position.x()) / size.width(), double(position.y()) / size.height()};
}

void CCTL_AScan::mousePressEvent(QMouseEvent* event) {
    const QPoint position = PlaceOf(*event);
    // The release of a drag can get lost; the next press then ends it.
    const bool wasDragging = Drawing.HeldGate >= 0;
    CancelDrag();
    if (event->button() == Qt::RightButton) {
        m_rightPress.Begin(position);
        if (wasDragging)
            m_rightPress.Forget();
    } else if (event->button() == Qt::LeftButton) {
        m_leftPress.Begin(position);
        UpdateHover(position);
        if (wasDragging || m_hovered.Gate < 0)
            return;
        Drawing.HeldGate = m_hovered.Gate;
        m_heldPart = m_hovered.Of;
        m_heldAt = FractionsOf(position);
        m_beforeDrag = Drawing.Gates[size_t(m_hovered.Gate)];
    }
}

void CCTL_AScan::mouseMoveEvent(QMouseEvent* event) {
    if (Drawing.HeldGate >= 0)
        DragGate(PlaceOf(*event));
    else
        UpdateHover(ToClient(event->position()));
}

void CCTL_AScan::mouseReleaseEvent(QMouseEvent* event) {
    const QPoint position = PlaceOf(*event);
    if (event->button() == Qt::RightButton) {
        if (m_rightPress.IsClick(position))
            emit RightClicked(position);
    } else if (event->button() == Qt::LeftButton) {
        if (Drawing.HeldGate >= 0) {
            const int gate = std::exchange(Drawing.HeldGate, -1);
            if (position != m_leftPress.Position)
                emit GateMoved(gate);
            UpdateHover(position);
        }
        if (m_leftPress.IsClick(position))
            emit Clicked(position);
    }
}

void CCTL_AScan::mouseDoubleClickEvent(QMouseEvent*) {
    // What its second half does is no click.
    m_leftPress.Forget();
    m_rightPress.Forget();
}
