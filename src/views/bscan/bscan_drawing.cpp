#include "foundation/language.h"
#include "foundation/round.h"
#include "foundation/value_texts.h"
#include "report/printer.h"
#include "report/white_sheet.h"
#include "ui/theme.h"
#include "ui/zoom.h"
#include "views/bscan/bscan_ctrl.h"
#include "views/scan/line_scan_report.h"

#include <QPainter>

#include <cmath>

// The picture of a B-scan with its axes, on the screen and on paper.

/// What lies around the picture: the depth axis, the scroll buttons, the position axis. It grows
/// with the letters.
static constexpr QMargins Around = {16, 17, 10, 30};

namespace {
struct CursorLine {
    BScanData::Cursor Cursor;
    BScanData::Color Color;
};
constexpr CursorLine ColumnCursors[] = {{BScanData::LengthFirst, BScanData::FirstCursor},
                                        {BScanData::LengthSecond, BScanData::SecondCursor},
                                        {BScanData::SelectedColumn, BScanData::SelectedCursor}};
constexpr CursorLine RowCursors[] = {{BScanData::DepthFirst, BScanData::FirstCursor},
                                     {BScanData::DepthSecond, BScanData::SecondCursor}};

QColor ColorOf(const CursorLine& cursor) {
    static const QImage palette = BScanData::MakePicture(1, 1);
    return QColor(palette.color(cursor.Color));
}

/// A small arrow that points at (x, y).
void DrawArrow(QPainter& painter, int x, int y, QPoint direction, const QColor& color) {
    constexpr int Length = 7;
    const QPoint tip(x, y), back = tip - direction * Length;
    const QPoint side = QPoint(direction.y(), direction.x()) * Length / 2;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(color.darker(150), 1));
    painter.setBrush(color);
    painter.drawPolygon(QPolygon({tip, back + side, back - side}));
    painter.restore();
}
} // namespace

QRect CBScanCtrl::PictureRect() const {
    return ClientRect().marginsRemoved(Around * ZoomOf(*this));
}

void CBScanCtrl::DrawContents(QPainter& painter) {
    painter.fillRect(rect(), ThemeColor(ThemeImageBackground));
    if (!m_data)
        return;
    const LineScanGeometry geometry = Geometry();
    const int height = RoundToInt(geometry.Area.height() * devicePixelRatioF());
    painter.drawImage(geometry.Area,
                      m_data->DrawColumns(FirstColumn(), BScanData::ImageWidth, height));
    if (ShowCursors)
        DrawCursors(painter, geometry);
    DrawOverlay(painter);
    DrawFrame(painter, geometry);
    DrawPositionAxis(painter, geometry);
    if (ShowCursors)
        DrawCursorMarkers(painter, geometry);
    DrawProbe(painter, geometry);
}

/// With the depths of its upper and lower edge.
void CBScanCtrl::DrawFrame(QPainter& painter, const LineScanGeometry& geometry) const {
    const QRect& area = geometry.Area;
    painter.setPen(ThemeColor(ThemeImageFrame));
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(area.adjusted(-1, -1, 0, 0));

    const auto depthText = [this](float depth) {
        return QString::number(depth, 'f', m_data->Imperial ? 3 : 1) + u' ' +
               LengthUnitText(m_data->Imperial);
    };
    const float top = m_data->GateStart(), bottom = top + m_data->GateWidth();
    painter.save();
    const int left = RoundToInt(Around.left() * geometry.Zoom);
    painter.setFont(UiFont(8 * geometry.Zoom, QFont::Normal));
    painter.setPen(ThemeColor(ThemeScale));
    painter.translate(area.left() - left, area.bottom() + 1);
    painter.rotate(-90);
    const QRect strip(0, 0, area.height(), left - 2);
    painter.drawText(strip, Qt::AlignLeft | Qt::AlignVCenter, depthText(bottom));
    painter.drawText(strip, Qt::AlignRight | Qt::AlignVCenter, depthText(top));
    painter.restore();
}

void CBScanCtrl::DrawPositionAxis(QPainter& painter, const LineScanGeometry& geometry) const {
    const QRect& area = geometry.Area;
    const double perUnit = (m_data->GetAScanCount() - 1) / double(m_data->ScanLength);
    painter.setFont(UiFont(8 * geometry.Zoom, QFont::Normal));
    painter.setPen(ThemeColor(ThemeScale));
    const int tick = RoundToInt(3 * geometry.Zoom),
              end = RoundToInt(Around.right() * geometry.Zoom);
    for (int value = 0; value <= m_data->ScanLength; value += std::max(m_data->Scale.TickStep, 1)) {
        double column = value * perUnit;
        if (m_data->IsFlipped())
            column = m_data->GetAScanCount() - 1 - column;
        if (!geometry.Shows(column))
            continue;
        const int x = geometry.MiddleOf(column);
        painter.drawLine(x, area.bottom() + 2, x, area.bottom() + 2 + tick);
        const QString text = QString::number(value);
        const int width = painter.fontMetrics().horizontalAdvance(text);
        const int left = std::min(x - width / 2, area.right() + end - width);
        painter.drawText(
            QRect(left, area.bottom() + 2 + tick, width + 1, painter.fontMetrics().height()),
            Qt::AlignCenter, text);
    }
}

void CBScanCtrl::DrawCursors(QPainter& painter, const LineScanGeometry& geometry) const {
    const QRect& area = geometry.Area;
    for (const CursorLine& cursor : RowCursors) {
        const int row = m_data->Cursors[cursor.Cursor];
        const int y = area.top() + RoundToInt(double(row) * (area.height() - 1) / (RowCount - 1));
        if (row >= 0)
            painter.fillRect(area.left(), y, area.width(), 1, ColorOf(cursor));
    }
    for (const CursorLine& cursor : ColumnCursors) {
        const int column = m_data->Cursors[cursor.Cursor];
        if (column >= 0 && geometry.Shows(column))
            painter.fillRect(geometry.MiddleOf(column), area.top(), 1, area.height(),
                             ColorOf(cursor));
    }
}

/// An arrow below each cursor; at the side of the picture for those that are out of sight.
void CBScanCtrl::DrawCursorMarkers(QPainter& painter, const LineScanGeometry& geometry) const {
    const QRect& area = geometry.Area;
    const int below = area.bottom() + 1;
    int before = area.left(), behind = area.right() + 1;
    for (const CursorLine& cursor : ColumnCursors) {
        const int column = m_data->Cursors[cursor.Cursor];
        if (column < 0)
            continue;
        constexpr int Space = 9;
        const int side = below + RoundToInt((Around.bottom() - 6) * geometry.Zoom);
        if (geometry.Shows(column))
            DrawArrow(painter, geometry.MiddleOf(column), below + RoundToInt(19 * geometry.Zoom),
                      {0, -1}, ColorOf(cursor));
        else if (column < geometry.First)
            DrawArrow(painter, std::exchange(before, before + Space), side, {-1, 0},
                      ColorOf(cursor));
        else
            DrawArrow(painter, std::exchange(behind, behind - Space), side, {1, 0},
                      ColorOf(cursor));
    }
}

void CBScanCtrl::DrawProbe(QPainter& painter, const LineScanGeometry& geometry) const {
    if (!m_probe)
        return;
    const QRect& area = geometry.Area;
    const int y = area.bottom() + 1 + RoundToInt(Around.bottom() * geometry.Zoom / 2);
    const QColor color = ThemeColor(ThemeScale);
    if (*m_probe < 0)
        DrawArrow(painter, area.left() - 8, y, {-1, 0}, color);
    else if (*m_probe > m_data->ScanLength)
        DrawArrow(painter, area.right() + 8, y, {1, 0}, color);
    else
        DrawArrow(painter, geometry.MiddleOf(m_data->PositionToColumn(*m_probe)), area.bottom() + 2,
                  {0, -1}, color);
}

// --- The report

std::vector<QImage> CBScanCtrl::CreateImageBitmaps() const {
    if (!m_data)
        return {};
    QImage scan = m_data->DrawColumns(0, m_data->GetAScanCount(), RowCount);
    scan.setColor(BScanData::Bar, qRgb(0, 128, 128)); // takes less ink
    // In inches there are many columns to a unit, and none of them may get lost.
    const int width =
        std::max({int(std::ceil(m_data->ScanLength)), BScanData::ImageWidth, scan.width()});
    const int stripCount = ReportStripCount(width + Around.left() + Around.right());
    const QRect area(Around.left(), Around.top(), width / stripCount, RowCount);
    std::vector<QImage> strips;
    const double columns = double(scan.width()) / stripCount;
    for (int i = 0; i < stripCount; ++i)
        strips.push_back(DrawForReport(scan, {area, i * columns, columns}));
    return strips;
}

QImage CBScanCtrl::DrawForReport(const QImage& scan, const LineScanGeometry& geometry) const {
    QImage report = WhiteSheet(geometry.Area.marginsAdded(Around).size());
    QPainter painter(&report);
    painter.drawImage(geometry.Area, scan,
                      QRectF(geometry.First, 0, geometry.Count, scan.height()));
    DrawCursors(painter, geometry);
    if (m_data->ShowDefects)
        DrawDefects(painter, *m_data, geometry, ShowDefectLabels);
    if (m_data->ShowSegments)
        DrawSegments(painter, *m_data, geometry);
    DrawFrame(painter, geometry);
    DrawPositionAxis(painter, geometry);
    return report;
}

void CBScanCtrl::AddReportMeasurements(CPrinter& printer) const {
    struct Column {
        CursorPair Pair;
        const char16_t* Labels[3];
        QString (CBScanCtrl::*Format)(double) const;
    };
    static const Column Columns[] = {
        {Length, {u"Lg = ", u"Lr = ", u"W = "}, &CBScanCtrl::FormatPosition},
        {Thickness, {u"Dg = ", u"Dr = ", u"H = "}, &CBScanCtrl::FormatDepth}};

    std::vector<const Column*> set;
    for (const Column& column : Columns)
        if (GetCursorValue(column.Pair, 0))
            set.push_back(&column);
    if (set.empty())
        return;
    printer.NewPage();
    printer.SetAlignment(ReportAlign::Centre);
    printer.SetFontSize(10);
    printer.SetFontStyle(BoldFont | UnderlinedFont);
    printer.AddText(LangText(Text::Measurements));
    printer.NewLine();
    printer.NewLine();
    printer.SetFontStyle(PlainFont);
    printer.SetFontSize(8);
    printer.BeginTable({.ColumnWidths = std::vector<double>(set.size(), 50),
                        .RowHeights = {5, 5, 5},
                        .Position = ReportAlign::Centre});
    for (size_t c = 0; c < set.size(); ++c) {
        const Column& column = *set[c];
        const double first = *GetCursorValue(column.Pair, 0);
        const double second = GetCursorValue(column.Pair, 1).value_or(float(first));
        const double values[] = {first, second, second - first};
        for (size_t row = 0; row < 3; ++row) {
            printer.SelectCell(int(row), int(c));
            printer.AddText(QString::fromUtf16(column.Labels[row]) +
                            (this->*column.Format)(values[row]));
        }
    }
    printer.EndTable();
}
