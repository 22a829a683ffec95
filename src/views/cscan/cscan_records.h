#pragma once

#include "model/trace_store.h"
#include "views/cscan/cscan_grid.h"

#include <map>
#include <vector>

/// Where an A-scan was taken, in the grid's steps. That is a cell, except on a floor map: there
/// the column may be negative, and each angle of the beam has a record of its own.
struct CScanRecord {
    int32_t Column = 0, Row = 0;
    int32_t Angle = 0; ///< degrees
    auto operator<=>(const CScanRecord&) const = default;
};

/// The A-scans of a C-scan, numbered as they came, and found by their place. None is ever removed.
class CScanRecordMap {
public:
    /// With room for `count` records, which a reader fills.
    CScanRecordMap(const CScanGrid& grid, int samples, size_t count = 0);

    size_t Count() const { return m_records.size(); }
    const CScanRecord& operator[](size_t number) const { return m_records[number]; }
    const TraceStore& Traces() const { return m_traces; }
    TraceStore& Traces() { return m_traces; }

    std::optional<size_t> Find(const CScanRecord& place) const;
    /// A record without traces, for a place that has none yet. Gives its number.
    size_t Add(const CScanRecord& place);

    /// For a reader, on any thread. Find knows the places after IndexAll.
    void SetPlace(size_t number, const CScanRecord& place) { m_records[number] = place; }
    void IndexAll();

private:
    bool IsCell(const CScanRecord& place) const;
    void Index(size_t number);

    static constexpr uint32_t NoRecord = UINT32_MAX;
    CScanGrid m_grid;
    TraceStore m_traces;
    std::vector<CScanRecord> m_records;
    std::vector<uint32_t> m_ofCell; ///< empty for a floor map
    std::map<CScanRecord, uint32_t> m_others;
};
