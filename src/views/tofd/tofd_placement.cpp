#include "foundation/date_text.h"
#include "foundation/inch.h"
#include "foundation/round.h"
#include "model/ascan_evaluator.h"
#include "views/tofd/tofd_data.h"

#include <QDate>

#include <algorithm>
#include <map>

// How the A-scans of a running scan find their columns.

int TofdData::ColumnsOfMap(int length, bool imperial) {
    if (!imperial) {
        const double perMillimetre = length <= 5000 ? 1 : length <= 10000 ? 0.5 : 0.25;
        return std::max(RoundToInt(length * perMillimetre), MapWidth);
    }
    const int millimetres = length <= 200 ? 1 : length <= MapWidth ? 2 : 4; // of a column
    const int inchesInSight = RoundToInt(millimetres * MapWidth / MillimetresPerInch);
    return std::max(RoundToInt(double(length) / inchesInSight * MapWidth), MapWidth);
}

std::unique_ptr<TofdData> TofdData::CreateMap(const TofdMapSetup& setup, CPulrec& liveChannel,
                                              const TofdDisplay& display) {
    const auto value = [&](Param param) { return liveChannel.GetParamFloat(param); };
    const bool allowed = setup.Separation > 0 && setup.SampleCount > 0 &&
                         setup.SampleCount <= MaxSamples && setup.Length > 0 &&
                         setup.Length <= (setup.Imperial ? 800 : 20000) &&
                         TraceLogic::IsKnown(setup.AScanLogic) && value(Param::Range) > 0 &&
                         value(Param::ProbeDelay) >= 0 && value(Param::USVelocity) > 0;
    if (!allowed)
        return nullptr;
    auto scan = std::make_unique<TofdData>(
        Layout{ColumnsOfMap(setup.Length, setup.Imperial), setup.SampleCount, true});
    scan->SetLiveSettings(liveChannel);
    scan->ScanName = DateText(QDate::currentDate());
    scan->Imperial = setup.Imperial;
    scan->ScanLength = float(setup.Length);
    scan->ProbeSeparation = setup.Separation;
    scan->Averaging = int16_t(liveChannel.GetParamInt(Param::Averaging));
    scan->AScanLogic = setup.AScanLogic;
    scan->TcgTable = liveChannel.Curves.TcgTable;
    scan->m_states.assign(size_t(scan->GetAScanCount()), ColumnState::Empty);
    scan->m_display = display;
    scan->m_display.Rectified = false;
    scan->MakeBaseSegment();
    scan->Reevaluate();
    return scan;
}

bool TofdData::HasScanData() const {
    return std::ranges::any_of(m_states, [](ColumnState s) { return s != ColumnState::Empty; });
}

void TofdData::TakeLines(std::span<const Stretch> stretches) {
    const bool begins = !HasScanData();
    std::map<int, const CAScan*> chosen;
    for (const Stretch& stretch : stretches) {
        for (int column = stretch.First; column <= stretch.Last; ++column) {
            const auto as = column == stretch.Own ? ColumnState::Recorded : ColumnState::GapCopy;
            if (!MayBecome(m_states[size_t(column)], as))
                continue;
            m_states[size_t(column)] = as;
            chosen[column] = stretch.Scan;
        }
    }
    const CAScanEvaluator evaluator(BaseSettings());
    std::vector<int> columns;
    const CAScan* before = nullptr;
    float gain = 0;
    for (const auto& [column, scan] : chosen) {
        const TraceRecord traces = scan->Traces();
        if (std::exchange(before, scan) != scan)
            gain = GainFor(evaluator, traces);
        m_traces.Set(size_t(Mirror(column)), traces);
        m_gains[size_t(column)] = gain;
        columns.push_back(column);
    }
    if (begins) {
        TcgTable = OwnSettings().Curves.TcgTable; // the interface echo may have come since
        FindLateralWave();
    }
    RenderColumns(columns);
}

bool TofdData::Fits(const CAScan& scan) const {
    return scan.HasSamples() && !scan.SurfaceMissing && scan.SampleCount() == SampleCount();
}

void TofdData::AddAScans(std::span<const PlacedAScan> scans) {
    std::vector<Stretch> stretches;
    for (const PlacedAScan& placed : scans) {
        const int column = PositionToColumn(placed.Position);
        m_head = {std::clamp(column, 0, GetAScanCount() - 1), IsValidIndex(column)};
        int from = PositionToColumn(placed.From), to = column;
        if (Fits(*placed.Scan) && ClampIndexRange(from, to))
            stretches.push_back({placed.Scan, std::min(from, to), std::max(from, to), column});
    }
    TakeLines(stretches);
}

int TofdData::FollowHead(int firstColumn, int viewWidth) const {
    constexpr int Margin = 20, Jump = 200;
    if (!m_head)
        return firstColumn;
    const int lastFirst = std::max(GetAScanCount() - viewWidth, 0);
    const int column = m_head->Column;
    int first = std::clamp(firstColumn, 0, lastFirst);
    while (column - first > viewWidth - Margin && first < lastFirst)
        first = std::min(first + Jump, lastFirst);
    while (column - first < Margin && first > 0)
        first = std::max(first - Jump, 0);
    return first;
}
