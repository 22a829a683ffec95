#include "foundation/round.h"
#include "views/bscan/bscan_data.h"
#include "views/scan/scan_input.h"

#include <algorithm>

/// Takes over a live channel's settings for good: what changes later is only evaluated.
static void TakeAsRecorded(CPulrec& settings, const CPulrec& channel) {
    settings.CopyFrom(channel);
    settings.ExtraTOFAccuracy = channel.GetTOFAccuracy();
    settings.Recorded = true;
    settings.SetParamValue(Param::Angle, 0); // depths are those of a straight probe
    settings.LeaveFreeze();
    settings.ApplyParamChanges();
}

std::unique_ptr<BScanData> BScanData::FromScanInput(const CScanPPInput& input) {
    if (!IsAllowed({.Imperial = input.Imperial, .Length = input.Length}) || !(input.Spacing > 0))
        return nullptr;
    const BScanScale scale = GetBScanScale(input.Length, input.Imperial);
    auto scan = std::make_unique<BScanData>();
    auto own = std::make_unique<CPulrec>();
    TakeAsRecorded(*own, *input.Channel);
    scan->SetRecordedSettings(std::move(own));
    if (input.BaseSettings)
        TakeAsRecorded(scan->BaseSettings(), *input.BaseSettings);

    scan->Imperial = input.Imperial;
    scan->ScanLength = input.Length;
    scan->Spacing = input.Spacing;
    scan->ScanTime = input.ScanTime;
    scan->StartDelay = input.StartDelay;
    scan->InspectionName = input.InspectionName;
    scan->ScanName.clear();
    scan->Pictures = input.Pictures;
    scan->Scale = scale;
    scan->SetColumnCount(scale.ColumnCount);

    // Each A-scan stands for the way from the one before it.
    const int count = scan->GetAScanCount();
    const auto columnOf = [&](size_t i) {
        return std::clamp(scan->PositionToColumn(float(i) * input.Spacing), 0, count);
    };
    for (size_t i = 1; i < input.AScans.size(); ++i)
        for (int c = columnOf(i - 1); c < columnOf(i); ++c)
            scan->WritableAScan(c).CopyFrom(*input.AScans[i]);
    scan->RebuildSegmentIndex();
    scan->ReevaluateColumns();
    for (CDefectRecord defect : input.Defects) {
        scan->EvaluateDefect(defect);
        scan->Defects.emplace(defect.Id, defect); // under the number that the operator knows
    }
    return scan;
}
