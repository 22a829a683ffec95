#include "foundation/parallel.h"
#include "foundation/round.h"
#include "model/ascan_evaluator.h"
#include "model/echo_path.h"
#include "views/bscan/bscan_data.h"
#include "views/scan/scan_input.h"

#include <algorithm>
#include <cmath>

namespace {

/// Columns whose middle lies in a stretch of the scan; where there is none, the nearest one.
struct ColumnsOfStretch {
    double Width; ///< of a column
    int Count;

    std::pair<int, int> operator()(double from, double to, bool withEnd) const {
        constexpr double Grain = 1e-4; // of a column
        const int first = int(std::ceil(from / Width - Grain));
        const int end = int(std::ceil(to / Width + (withEnd ? Grain : -Grain)));
        const int nearest = RoundToInt((from + to) / 2 / Width);
        const auto [begin, behind] =
            first < end ? std::pair(first, end) : std::pair(nearest, nearest + 1);
        return {std::min(begin, Count), std::min(behind, Count)};
    }
};

void CopyTraces(const TraceRecord& traces, CAScan& scan) {
    scan.Resize(traces.SampleCount());
    scan.SetData(traces.First, traces.Second, traces.FirstTimes, traces.SecondTimes);
}

} // namespace

/// Each A-scan stands for the way to the next one. Of several in a column the one with the smallest
/// depth stays, as in a scan that is being recorded.
void BScanData::TakeAScans(std::span<const TraceRecord> scans, double lead, double spacing) {
    const ColumnsOfStretch stretch{double(ScanLength) / (GetAScanCount() - 1), GetAScanCount()};
    const auto columnsOf = [&](size_t i) {
        return stretch(lead + double(i) * spacing, lead + double(i + 1) * spacing,
                       i + 1 == scans.size());
    };
    std::vector<float> depths(scans.size(), NeverFilled);
    for (size_t first = 0, end = 0; first < scans.size(); first = end) {
        const CPulrec& settings = GetSettingsAt(columnsOf(first).first);
        while (end < scans.size() && &GetSettingsAt(columnsOf(end).first) == &settings)
            ++end;
        const CAScanEvaluator evaluator(settings);
        const EchoPath path(settings);
        ParallelFor(end - first, [&](size_t i) {
            CAScan scan;
            CopyTraces(scans[first + i], scan);
            if (evaluator.Evaluate(scan))
                depths[first + i] = path(scan);
        });
    }

    std::vector<TraceRecord> chosen(m_columns.size());
    std::ranges::fill(m_depths, NeverFilled);
    for (size_t i = 0; i < scans.size(); ++i)
        for (auto [column, end] = columnsOf(i); column < end; ++column)
            if (scans[i].HasSamples() && IsBetter(depths[i], m_depths[size_t(column)])) {
                m_depths[size_t(column)] = depths[i];
                chosen[size_t(column)] = scans[i];
            }
    for (size_t column = 0; column < chosen.size(); ++column)
        if (chosen[column].HasSamples())
            CopyTraces(chosen[column], *m_columns[column]);
}

std::unique_ptr<BScanData> BScanData::FromScanInput(const CScanPPInput& input) {
    const float length = input.Lead() + input.Length;
    if (!IsAllowed({.Imperial = input.Imperial, .Length = length}) || !(input.Spacing > 0))
        return nullptr;
    const BScanScale scale = GetBScanScale(length, input.Imperial);
    auto scan = std::make_unique<BScanData>();
    // Depths are those of a straight probe, and of the first echo: as in every B-scan, the highest
    // one must not hide a flaw before it.
    const auto adapt = [](CPulrec& settings) {
        settings.SetParamValue(Param::Angle, 0);
        settings.SetParamValue(Param::MeasMode, ValueOf(MeasuringMode::Flank));
    };
    scan->TakeInput(input, adapt);

    scan->ScanLength = length;
    scan->ScanTime = input.ScanTime;
    scan->StartDelay = input.StartDelay;
    scan->Scale = scale;
    scan->SetColumnCount(scale.ColumnCount);

    scan->TakeSegments(input, adapt);
    scan->TakeAScans(input.AScans, double(input.Lead()), double(input.Spacing));
    scan->ReevaluateColumns();
    for (CDefectRecord defect : input.Defects) {
        scan->EvaluateDefect(defect);
        scan->Defects.emplace(defect.Id, defect); // under the number that the operator knows
    }
    return scan;
}
