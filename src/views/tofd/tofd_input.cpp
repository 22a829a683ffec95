#include "foundation/parallel.h"
#include "views/scan/scan_input.h"
#include "views/tofd/tofd_data.h"

#include <algorithm>
#include <cmath>

std::unique_ptr<TofdData> TofdData::FromScanInput(const CScanPPInput& input) {
    const auto& scans = input.AScans;
    const auto first = std::ranges::find_if(scans, &TraceRecord::HasSamples);
    if (!(input.Length > 0) || !(input.Spacing > 0) || !input.Channel || first == scans.end() ||
        first->SampleCount() > MaxSamples)
        return nullptr;
    const float length = input.Lead() + input.Length;
    const double positions = double(scans.size()) + double(input.Lead()) / double(input.Spacing);
    const int columns = int(std::clamp<double>(std::round(positions), MapWidth, MaxColumns));
    auto scan =
        std::make_unique<TofdData>(Layout{columns, first->SampleCount(), first->HasTimes()});
    const auto adapt = [](CPulrec& settings) {
        settings.SetChoice(DisplayMode::RF);
        settings.Settle();
    };
    scan->TakeInput(input, adapt);

    const CPulrec& settings = scan->OwnSettings();
    scan->ScanLength = length;
    scan->ProbeSeparation = input.Separation;
    scan->ScanTime = input.ScanTime;
    scan->StartDelay = input.StartDelay;
    scan->Averaging = int16_t(settings.GetParamInt(Param::Averaging));
    scan->AScanLogic = ToTraceLogic(settings.AScanLogic);
    scan->TcgTable = settings.Curves.TcgTable;

    // Each A-scan stands for the way to the next one; the last one for its own column.
    const auto columnOf = [&](size_t i) {
        return std::min(scan->PositionToColumn(input.Lead() + float(i) * input.Spacing), columns);
    };
    ParallelFor(scans.size(), [&](size_t i) {
        if (scans[i].SampleCount() != scan->SampleCount())
            return;
        const int end = i + 1 < scans.size() ? columnOf(i + 1) : std::min(columnOf(i) + 1, columns);
        for (int column = columnOf(i); column < end; ++column)
            scan->m_traces.Set(size_t(column), scans[i]);
    });
    scan->TakeSegments(input, adapt);
    scan->View.CursorColumn = std::min(columnOf(0), columns - 1);
    scan->ApplyViewState(
        {.Display = {ToTofdPalette(input.TofdPalette), ToTofdLogic(input.TofdLogic),
                     ToTofdContrast(input.TofdContrast)}});
    return scan;
}
