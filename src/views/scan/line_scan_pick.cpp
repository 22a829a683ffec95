#include "views/scan/line_scan_pick.h"

#include "foundation/language.h"
#include "ui/display_services.h"
#include "views/scan/line_scan_view.h"

#include <algorithm>
#include <cmath>

static bool HasAScan(const LineScanData& data, int column) {
    const CAScan* scan = data.GetAScan(column);
    return scan && scan->HasSamples();
}

QRect LineScanPick::Bounds() const {
    return {0, m_view.FirstRow(), m_view.Data()->GetAScanCount(), m_view.PictureSize().height()};
}

// --- A column

Text AScanRecoveryPick::Hint() const {
    return Text::PickAScan;
}

void AScanRecoveryPick::Move(QPoint place) {
    m_view.SelectColumn(place.x());
}

void AScanRecoveryPick::Cancel() {
    m_view.SelectColumn(-1);
}

/// Whoever edits the settings sees this A-scan.
static void TakeAScanForSettings(CCTLT_BaseScan& view) {
    LineScanData& data = *view.Data();
    CAScan scan(*data.GetAScan(view.SelectedColumn()));
    data.CurrentSettings().SetCurrentAScan(scan);
}

Text MapSettingsPick::Hint() const {
    return Text::PickStripAScan;
}

bool MapSettingsPick::Click() {
    return HasAScan(*m_view.Data(), m_view.SelectedColumn());
}

void MapSettingsPick::Finish() {
    TakeAScanForSettings(m_view);
    emit m_view.SettingsPicked();
}

// --- A segment

void SegmentPick::Begin() {
    m_bounds = LineScanPick::Bounds();
    m_view.Data()->PendingSegment = LineScanData::NewSegment();
}

Text SegmentPick::Hint() const {
    constexpr Text Hints[] = {Text::PickSegmentStart, Text::PickSegmentEnd,
                              Text::PickAScanInSegment};
    return Hints[m_step];
}

void SegmentPick::Confine(float from, float to) {
    const LineScanData& data = *m_view.Data();
    const auto [left, right] = std::minmax({data.PositionToIndex(from), data.PositionToIndex(to)});
    m_bounds.setLeft(std::max(left, 0));
    m_bounds.setRight(std::min(right, data.GetAScanCount() - 1));
}

void SegmentPick::Move(QPoint place) {
    m_place = place.x();
    LineScanData& data = *m_view.Data();
    const float position =
        std::clamp(std::abs(data.IndexToPosition(float(m_place))), 0.0F, data.ScanLength);
    if (m_step == Start)
        data.PendingSegment->Start = position;
    else if (m_step == End)
        data.PendingSegment->End = position;
    m_view.SelectColumn(m_place);
}

bool SegmentPick::TakeStart() {
    const CSegmentTree& segments = m_view.Data()->Segments();
    const float start = m_view.Data()->PendingSegment->Start;
    if (!segments.MayNestAt(start)) {
        m_view.ShowNotice(LangText(Text::SegmentNestingLimit));
        return false;
    }
    Confine(segments.GetLowerBound(start), segments.GetUpperBound(start));
    return true;
}

bool SegmentPick::TakeEnd() {
    LineScanData& data = *m_view.Data();
    const LineScanData::NewSegment& segment = *data.PendingSegment;
    if (data.PositionToIndex(segment.Start) == data.PositionToIndex(segment.End))
        return false;
    data.OrderPendingSegment();
    Confine(segment.Start, segment.End);
    return true;
}

bool SegmentPick::Click() {
    if (!HasAScan(*m_view.Data(), m_place))
        return false;
    if (m_step == Column)
        return true;
    if (!(m_step == Start ? TakeStart() : TakeEnd()))
        return false;
    m_step = Step(m_step + 1);
    Move({m_place, 0});
    return false;
}

void SegmentPick::Finish() {
    TakeAScanForSettings(m_view);
    emit m_view.SettingsPicked();
}

void SegmentPick::Cancel() {
    m_view.Data()->CancelPendingSegment();
    m_view.SelectColumn(-1);
}

void SegmentPick::Draw(QPainter& painter, const LineScanGeometry& geometry) const {
    const LineScanData& data = *m_view.Data();
    const LineScanData::NewSegment& segment = *data.PendingSegment;
    DrawScanBand(painter, data, geometry,
                 {.Start = segment.Start,
                  .End = segment.End,
                  .Color = SegmentColor(data.Segments().GetDepthAt(segment.Start)),
                  .StartOnly = m_step == Start,
                  .StartLabel = FormatLengthWithUnit(segment.Start, data.Imperial),
                  .EndLabel = FormatLengthWithUnit(segment.End, data.Imperial),
                  .LabelRow = 1});
}

// --- A defect

Text DefectPick::Hint() const {
    return m_startTaken ? Text::PickDefectEnd : Text::PickDefectStart;
}

void DefectPick::Begin() {
    m_view.Data()->CreatePendingDefect();
}

void DefectPick::Move(QPoint place) {
    LineScanData& data = *m_view.Data();
    const float position = data.IndexToPosition(float(place.x()));
    if (!m_startTaken) {
        m_start = place.x();
        data.PendingDefect->Start = data.PendingDefect->End = position;
    } else if (place.x() > m_start + 1) {
        m_end = place.x();
        data.PendingDefect->End = position;
    }
    m_view.SelectColumn(place.x());
}

bool DefectPick::Click() {
    return std::exchange(m_startTaken, true) && m_end > m_start;
}

void DefectPick::Finish() {
    const int32_t id = m_view.Data()->CommitPendingDefect();
    m_view.SelectColumn(-1);
    emit m_view.DefectAdded(id);
}

void DefectPick::Cancel() {
    m_view.Data()->PendingDefect.reset();
    m_view.SelectColumn(-1);
    emit m_view.DefectCancelled();
}

void DefectPick::Draw(QPainter& painter, const LineScanGeometry& geometry) const {
    const CDefectRecord& defect = *m_view.Data()->PendingDefect;
    DrawScanBand(painter, *m_view.Data(), geometry,
                 {.Start = defect.Start,
                  .End = defect.End,
                  .Color = DefectColor,
                  .StartOnly = m_end < 0,
                  .StartLabel = FormatLengthWithUnit(defect.Start, m_view.Data()->Imperial),
                  .EndLabel = FormatLengthWithUnit(defect.End, m_view.Data()->Imperial),
                  .LabelRow = 1});
}
