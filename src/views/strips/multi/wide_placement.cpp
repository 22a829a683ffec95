#include "views/strips/multi/wide_placement.h"

#include "foundation/round.h"
#include "model/channel/pulrec.h"

#include <algorithm>

ColumnRange CMAInspProcessor::AddAScans(StripColumns& columns, const StripPlacement& scan,
                                        std::span<const PlacedAScan> scans) {
    const auto isBehind = [&](const PlacedAScan& placed) {
        return scan.ColumnOf(placed.Position) == scan.Columns;
    };
    m_columnOf.clear();
    for (const PlacedAScan& placed : scans) {
        const float column = placed.Position / scan.Step;
        const bool inside = column > -0.5F && !isBehind(placed);
        m_columnOf.push_back(inside ? std::min(RoundToInt(column), scan.Columns - 1) : -1);
    }

    ColumnRange changed;
    for (size_t first = 0; first < scans.size(); ++first) {
        const int column = m_columnOf[first];
        if (column < 0)
            continue;
        m_bin.clear();
        float left = 0;
        for (size_t i = first; i < scans.size(); ++i) {
            if (m_columnOf[i] == column) {
                m_bin.push_back(scans[i].Scan);
                m_columnOf[i] = -1;
                left = scans[i].Position;
            }
        }
        const CAScan* peaks = m_bin.front();
        if (m_bin.size() > 1) {
            m_envelope.ClearProcParams();
            m_wideChannel.ProcessAScanBatch(m_bin, m_envelope);
            peaks = &m_envelope;
        }
        changed |= scan.PutAScan(columns, peaks->Traces(), column, scans[first].Position, left);
    }
    if (const auto behind = std::ranges::find_if(scans, isBehind); behind != scans.end())
        changed |= scan.PutAScans(columns, {behind, 1});
    return changed;
}
