#pragma once

#include "model/trace_store.h"
#include "views/scan/incoming_ascans.h"

#include <mutex>
#include <optional>
#include <vector>

class CAScanEvaluator;

/// Columns from First up to, not including, End.
struct ColumnRange {
    int First = 0, End = 0;
    int Count() const { return End - First; }
    bool operator==(const ColumnRange&) const = default;
    /// Widens it so that it covers the other one, too.
    ColumnRange& operator|=(ColumnRange other);
};

/// The A-scans of one probe along a scan, a column for each, as raw traces. All have the length of
/// the first one. Several strips may show the same columns.
class StripColumns {
public:
    /// 20 m at 0.5 mm, with both ends.
    static constexpr int MaxColumns = 40'001;

    /// `times`: A-scans keep their exact times. There will be `maximum` columns at most.
    explicit StripColumns(bool times = false, int maximum = MaxColumns);

    int Count() const { return int(m_states.size()); }
    /// 0 before the first A-scan.
    int SampleCount() const { return m_store ? m_store->SampleCount() : 0; }
    /// Empty outside the strip.
    ColumnState State(int column) const;
    TraceRecord Traces(int column) const;
    /// Also of a column that was left out.
    TraceRecord StoredTraces(int column) const;
    /// These columns pass for empty ones; a file keeps them.
    void LeaveOut(std::vector<bool> columns) { m_leftOut = std::move(columns); }

    /// A place of the strip gets this A-scan. False, and nothing changes, for one of another length
    /// and outside the strip.
    bool PutAScan(const TraceRecord& traces, int column, ColumnState as = ColumnState::Recorded);
    void AppendAScan(const TraceRecord& traces) { PutAScan(traces, Count()); }

    /// The column, which has one, gets the peak envelope of both. `wide`: of the channel's
    /// settings. False where nothing changes.
    bool MergePeak(const CAScanEvaluator& wide, const TraceRecord& traces, int column);

    /// Adds empty columns until there are that many.
    void Grow(int count);
    /// Whether A-scans of this length can be kept. The first one decides.
    bool TakeLength(int sampleCount);
    /// For readers, on all cores: the traces of a column that is there, as WriteTraces has them.
    /// One of another length than the others gets theirs. Throws for an impossible one.
    void ReadColumn(int column, ColumnState state, int sampleCount, FileReader& file);
    /// Makes this column and those behind it empty.
    void EmptyFrom(int column);

private:
    bool m_times;
    int m_maximum;
    std::vector<ColumnState> m_states;
    std::vector<bool> m_leftOut;
    std::once_flag m_storeMade;
    std::optional<TraceStore> m_store;
};
