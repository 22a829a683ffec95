#include "views/strips/multi/wide_placement.h"

#include "foundation/round.h"
#include "model/channel/pulrec.h"

#include <algorithm>

ColumnRange CMAInspProcessor::AddAScans(StripColumns& columns, const StripPlacement& scan,
                                        std::span<const PlacedAScan> scans) {
    m_columnOf.clear();
    for (const PlacedAScan& placed : scans)
        m_columnOf.push_back(
            std::isfinite(placed.Position)
                ? std::clamp(RoundToInt(placed.Position / scan.Step), 0, scan.Columns - 1)
                : -1);

    ColumnRange changed;
    for (size_t first = 0; first < scans.size(); ++first) {
        const int column = m_columnOf[first];
        if (column < 0)
            continue;
        m_bin.clear();
        for (size_t i = first; i < scans.size(); ++i) {
            if (m_columnOf[i] == column) {
                m_bin.push_back(scans[i].Scan);
                m_columnOf[i] = -1;
            }
        }
        const CAScan* peaks = m_bin.front();
        if (m_bin.size() > 1) {
            m_envelope.ClearProcParams();
            m_wideChannel.ProcessAScanBatch(m_bin, m_envelope);
            peaks = &m_envelope;
        }
        changed |= columns.PutAScan(peaks->Traces(), column);
    }
    return changed;
}

ColumnRange CMAInspProcessor::StoreAScan(StripColumns& columns, const StripPlacement& scan,
                                         const PlacedAScan& placed) {
    return columns.PutAScan(placed.Scan->Traces(),
                            std::clamp(scan.ColumnOf(placed.Position), 0, scan.Columns - 1));
}
