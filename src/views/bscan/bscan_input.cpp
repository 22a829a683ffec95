#include "foundation/round.h"
#include "views/bscan/bscan_data.h"
#include "views/scan/scan_input.h"

#include <algorithm>

std::unique_ptr<BScanData> BScanData::FromScanInput(const CScanPPInput& input) {
    if (!IsAllowed(
            {.Imperial = input.Imperial, .Length = input.Length, .ScanTime = input.ScanTime}) ||
        !(input.Spacing > 0))
        return nullptr;
    const BScanScale scale = GetBScanScale(input.Length, input.Imperial);
    auto scan = std::make_unique<BScanData>();
    // Depths are those of a straight probe.
    const auto adapt = [](CPulrec& settings) { settings.SetParamValue(Param::Angle, 0); };
    scan->TakeInput(input, adapt);

    scan->ScanLength = input.Length;
    scan->ScanTime = input.ScanTime;
    scan->StartDelay = input.StartDelay;
    scan->ScanName.clear();
    scan->Scale = scale;
    scan->SetColumnCount(scale.ColumnCount);

    // Each A-scan stands for the way from the one before it.
    const int count = scan->GetAScanCount();
    const auto columnOf = [&](size_t i) {
        return std::clamp(scan->PositionToColumn(float(i) * input.Spacing), 0, count);
    };
    for (size_t i = 1; i < input.AScans.size(); ++i) {
        const TraceRecord& traces = input.AScans[i];
        for (int c = columnOf(i - 1); traces.HasSamples() && c < columnOf(i); ++c) {
            CAScan& column = scan->WritableAScan(c);
            column.Resize(traces.SampleCount());
            column.SetData(traces.First, traces.Second, traces.FirstTimes, traces.SecondTimes);
        }
    }
    scan->TakeSegments(input, input.Start + input.Spacing, adapt);
    scan->RebuildSegmentIndex();
    scan->ReevaluateColumns();
    for (CDefectRecord defect : input.Defects) {
        scan->EvaluateDefect(defect);
        scan->Defects.emplace(defect.Id, defect); // under the number that the operator knows
    }
    return scan;
}
