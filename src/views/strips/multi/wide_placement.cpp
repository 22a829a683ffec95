#include "views/strips/multi/wide_placement.h"

#include "model/ascan_evaluator.h"

ColumnRange CMAInspProcessor::AddAScans(StripColumns& columns, const StripPlacement& scan,
                                        std::span<const PlacedAScan> scans) const {
    const CAScanEvaluator evaluator(m_wideChannel);
    return scan.PutAScans(columns, scans,
                          [&](StripColumns& there, int column, const TraceRecord& next) {
                              return there.MergePeak(evaluator, next, column);
                          });
}
