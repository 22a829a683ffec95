#include "views/tofd/screen/picks.h"

#include "ascan/ctl_ascan_z8m1.h"
#include "foundation/round.h"
#include "foundation/text.h"
#include "ui/pictures.h"
#include "views/tofd/screen/items.h"

#include <QPainter>

#include <cmath>

TofdPick::TofdPick(CTOFDPPCtrl& view) : LineScanPick(view), m_ctrl(view), m_scan(*view.Data()) {}

QRect TofdPick::RowsDownTo(int last) const {
    return {QPoint(m_ctrl.FirstColumn(), 0), QSize(m_ctrl.PictureSize().width(), last + 1)};
}

QRect TofdPick::ColumnsBetween(int first, int last) const {
    QRect bounds = LineScanPick::Bounds();
    bounds.setLeft(std::min(first, last));
    bounds.setRight(last);
    return bounds;
}

void TofdPick::Move(QPoint place) {
    m_place = place;
    Follow(place);
    const auto sample = [this](std::optional<int> row) {
        return row ? std::optional(m_scan.RowToSample(*row)) : std::nullopt;
    };
    m_ctrl.ShowAScanOf(m_column, sample(m_row1), sample(m_row2));
    emit m_ctrl.Changed();
}

bool TofdPick::Click() {
    const Taken taken = Take();
    if (taken == Taken::Step) {
        ++m_step;
        const QRect bounds = Bounds();
        Move({std::clamp(m_place.x(), bounds.left(), bounds.right()),
              std::clamp(m_place.y(), bounds.top(), bounds.bottom())});
    }
    return taken == Taken::All;
}

void TofdPick::Finish() {
    m_ctrl.Refresh(); // the operator may be told something over the picture as it is at rest
    Apply();
}

void TofdPick::Cancel() {
    m_ctrl.Refresh();
}

void TofdPick::Draw(QPainter& painter, const LineScanGeometry&) const {
    const TofdSight sight = m_ctrl.Sight();
    painter.save();
    painter.setClipRect(sight.Area, Qt::IntersectClip);
    painter.setPen(TofdMarkColor);
    DrawLines(painter, sight);
    painter.restore();
}

void TofdPick::DrawLines(QPainter& painter, const TofdSight& sight) const {
    DrawColumnLine(painter, sight, m_column);
    const int left = sight.XOf(m_column1.value_or(0));
    const int right = sight.XOf(m_column2.value_or(LastColumn()));
    for (const std::optional<int> row : {m_row1, m_row2})
        if (row)
            painter.drawLine(left, sight.YOf(*row), right, sight.YOf(*row));
    const int top = sight.YOf(m_row2 ? *m_row1 : 0), bottom = sight.YOf(m_row2.value_or(LastRow()));
    for (const std::optional<int> column : {m_column1, m_column2})
        if (column)
            painter.drawLine(sight.XOf(*column), top, sight.XOf(*column), bottom);
}

// --- A height

Text HeightPick::Hint() const {
    constexpr Text Hints[] = {Text::PickHeightPosition, Text::PickFirstDepth,
                              Text::PickSecondDepth};
    return Hints[m_step];
}

ReadoutRows HeightPick::Readouts() const {
    return HeightReadouts(m_scan, m_column, m_row1, m_row2);
}

QRect HeightPick::Bounds() const {
    return m_step == Column ? LineScanPick::Bounds() : RowsDownTo(LastRow());
}

void HeightPick::Follow(QPoint place) {
    if (m_step == Column)
        m_column = place.x();
    else
        (m_step == FirstRow ? m_row1 : m_row2) = place.y();
}

TofdPick::Taken HeightPick::Take() {
    if (m_step != SecondRow)
        return Taken::Step;
    return m_row1 == m_row2 ? Taken::No : Taken::All;
}

void HeightPick::Apply() {
    const auto [top, bottom] = std::minmax(*m_row1, *m_row2);
    m_ctrl.AddMeasurement({m_column, top}, {m_column, bottom});
}

// --- A length on the time axis

double DiffractionRow(const TofdData& scan, int apexRow, int distance) {
    const double aside = distance * scan.ColumnDistance();
    const double seemingDepth = std::hypot(aside, scan.RowToDepth(apexRow).value_or(0));
    return scan.Geometry().SampleOfDepth(seemingDepth) * (scan.ImageRows() - 1) /
           (scan.SampleCount() - 1);
}

ReadoutRows ArcLengthPick::Readouts() const {
    return LengthReadouts(m_scan, m_column1, m_column2);
}

QRect ArcLengthPick::Bounds() const {
    const int lateralWave = m_scan.SampleToRow(m_scan.Geometry().LateralWaveSample().value_or(0));
    return {QPoint(m_step == LeftEnd ? 0 : *m_column1, std::clamp(lateralWave, 0, LastRow())),
            QPoint(LastColumn(), LastRow())};
}

QCursor ArcLengthPick::Pointer() const {
    return PictureCursor(PictureId::HyperbolaCursor);
}

void ArcLengthPick::Follow(QPoint place) {
    m_column = place.x();
    (m_step == LeftEnd ? m_column1 : m_column2) = place.x();
    (m_step == LeftEnd ? m_row1 : m_row2) = place.y();
}

TofdPick::Taken ArcLengthPick::Take() {
    if (m_step == LeftEnd)
        return Taken::Step;
    return m_column1 == m_column2 ? Taken::No : Taken::All;
}

void ArcLengthPick::Apply() {
    m_ctrl.AddMeasurement({*m_column1, *m_row1}, {*m_column2, *m_row2});
}

void ArcLengthPick::DrawLines(QPainter& painter, const TofdSight& sight) const {
    const QPoint first(*m_column1, *m_row1);
    const QPoint apex = m_step == LeftEnd ? first : QPoint(*m_column2, *m_row2);
    painter.drawLine(sight.At(first), sight.At(apex));
    for (const QPoint end : {first, apex})
        DrawLengthTick(painter, sight.At(end));

    const int outwards = m_step == LeftEnd ? -1 : 1;
    QPolygon arc = {sight.At(apex)};
    for (int distance = 1; distance < sight.Seen.width(); ++distance) {
        const double row = DiffractionRow(m_scan, apex.y(), distance);
        arc << QPoint(sight.XOf(apex.x() + outwards * distance),
                      sight.YOf(std::min<double>(row, 2 * LastRow())));
        if (row > sight.Seen.bottom())
            break;
    }
    painter.drawPolyline(arc);
}

// --- A length on the depth axis

Text RowLengthPick::Hint() const {
    constexpr Text Hints[] = {Text::PickDepth, Text::PickFirstPosition, Text::PickSecondPosition};
    return Hints[m_step];
}

ReadoutRows RowLengthPick::Readouts() const {
    return LengthReadouts(m_scan, m_column1, m_column2);
}

QRect RowLengthPick::Bounds() const {
    if (m_step == Row)
        return RowsDownTo(LastRow());
    return ColumnsBetween(m_step == LeftEnd ? 0 : *m_column1, LastColumn());
}

void RowLengthPick::Follow(QPoint place) {
    if (m_step == Row)
        m_row1 = place.y();
    else
        (m_step == LeftEnd ? m_column1 : m_column2) = place.x();
}

TofdPick::Taken RowLengthPick::Take() {
    if (m_step != RightEnd)
        return Taken::Step;
    return m_column1 == m_column2 ? Taken::No : Taken::All;
}

void RowLengthPick::Apply() {
    m_ctrl.AddMeasurement({*m_column1, *m_row1}, {*m_column2, *m_row1});
}

// --- The window around the lateral wave

WindowPick::WindowPick(CTOFDPPCtrl& view, Tool tool)
    : TofdPick(view), m_tool(tool), m_wasStraightened(m_scan.IsStraightened()) {}

void WindowPick::BringBack() {
    if (m_wasStraightened)
        m_ctrl.Change(&TofdData::ResumeStraightening);
}

void WindowPick::Cancel() {
    BringBack();
    TofdPick::Cancel();
}

Text WindowPick::Hint() const {
    constexpr Text Hints[] = {Text::PickReferenceColumn, Text::PickWindowTop,
                              Text::PickWindowBottom, Text::PickWindowLeft, Text::PickWindowRight};
    if (m_step == SecondRow && m_tool == Tool::Straightening)
        return Text::PickStraighteningBottom;
    return Hints[m_step];
}

QRect WindowPick::Bounds() const {
    switch (m_step) {
    case Reference:
        return LineScanPick::Bounds();
    case LeftEnd:
        return ColumnsBetween(0, m_column);
    case RightEnd:
        return ColumnsBetween(m_column + 1, LastColumn());
    default:
        return RowsDownTo(LastRow());
    }
}

void WindowPick::Follow(QPoint place) {
    if (m_step == Reference)
        m_column = place.x();
    else if (m_step <= SecondRow)
        (m_step == FirstRow ? m_row1 : m_row2) = place.y();
    else
        (m_step == LeftEnd ? m_column1 : m_column2) = place.x();
}

TofdPick::Taken WindowPick::Take() {
    const int leastRows = m_tool == Tool::Straightening ? 15 : 1;
    if (m_step == Reference && !m_scan.IsFilled(m_column))
        return Taken::No;
    if (m_step == SecondRow && std::abs(*m_row2 - *m_row1) < leastRows)
        return Taken::No;
    if (const QRect seen = m_ctrl.Sight().Seen; m_step == LeftEnd && m_column > seen.right())
        m_ctrl.ScrollTo(m_column - std::min(200, seen.width() / 2));
    return m_step == RightEnd ? Taken::All : Taken::Step;
}

void WindowPick::Apply() {
    const auto [top, bottom] = std::minmax(*m_row1, *m_row2);
    const TofdWindow window = {.Left = *m_column1,
                               .Right = *m_column2,
                               .FirstSample = m_scan.RowToSample(top),
                               .LastSample = m_scan.RowToSample(bottom),
                               .Reference = m_column};
    bool aligned = false;
    m_ctrl.Change([&](TofdData& scan) {
        aligned = m_tool == Tool::Straightening ? scan.StraightenColumns(window)
                                                : scan.RemoveLateralWave(window);
    });
    if (!aligned)
        BringBack();
    if (!aligned || !m_scan.IsAlignedAlong(window))
        emit m_ctrl.WindowDoubted(aligned ? Text::PartlyAligned : Text::NothingAligned);
}

// --- The zero line

Text ZeroLinePick::Hint() const {
    return m_step == Column ? Text::PickReferenceColumn : Text::PickZeroLine;
}

QRect ZeroLinePick::Bounds() const {
    const int usableRows = RoundToInt(TofdGeometry::UsablePart * m_scan.ImageRows());
    return m_step == Column ? LineScanPick::Bounds() : RowsDownTo(usableRows - 1);
}

void ZeroLinePick::Follow(QPoint place) {
    if (m_step == Column)
        m_column = place.x();
    else
        m_row1 = place.y();
}

void ZeroLinePick::Apply() {
    TofdData::ZeroLine result{};
    m_ctrl.Change(
        [&](TofdData& scan) { result = scan.MarkZeroLine(m_column, scan.RowToSample(*m_row1)); });
    emit m_ctrl.ZeroLineMarked(result);
}
