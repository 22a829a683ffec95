#include "views/strips/strip_columns.h"

#include "foundation/file_reader.h"
#include "model/ascan_evaluator.h"
#include "signal/geometry.h"

#include <algorithm>

ColumnRange& ColumnRange::operator|=(ColumnRange other) {
    if (Count() <= 0)
        *this = other;
    else if (other.Count() > 0)
        *this = {std::min(First, other.First), std::max(End, other.End)};
    return *this;
}

StripColumns::StripColumns(bool times, int maximum)
    : m_times(times), m_maximum(std::clamp(maximum, 1, MaxColumns)) {}

ColumnState StripColumns::State(int column) const {
    return column >= 0 && column < Count() ? m_states[size_t(column)] : ColumnState::Empty;
}

TraceRecord StripColumns::Traces(int column) const {
    const bool leftOut = size_t(column) < m_leftOut.size() && m_leftOut[size_t(column)];
    return leftOut ? TraceRecord() : StoredTraces(column);
}

TraceRecord StripColumns::StoredTraces(int column) const {
    return State(column) == ColumnState::Empty ? TraceRecord() : (*m_store)[size_t(column)];
}

void StripColumns::Grow(int count) {
    m_states.resize(size_t(std::max(Count(), std::min(count, m_maximum))), ColumnState::Empty);
}

bool StripColumns::TakeLength(int sampleCount) {
    if (sampleCount <= 0 || sampleCount > AScanLayout::MaxPoints)
        return false;
    std::call_once(m_storeMade, [&] {
        m_store.emplace(TraceStore::Layout{sampleCount, m_times}, size_t(m_maximum));
    });
    return sampleCount == m_store->SampleCount();
}

bool StripColumns::PutAScan(const TraceRecord& traces, int column, ColumnState as) {
    if (column < 0 || !TakeLength(traces.SampleCount()) || !m_store->Set(size_t(column), traces))
        return false;
    Grow(column + 1);
    m_states[size_t(column)] = as;
    return true;
}

bool StripColumns::MergePeak(const CAScanEvaluator& wide, const TraceRecord& traces, int column) {
    return wide.MergePeak(*m_store, size_t(column), traces) != nullptr;
}

void StripColumns::ReadColumn(int column, ColumnState state, int sampleCount, FileReader& file) {
    if (state == ColumnState::Empty || sampleCount == 0)
        return;
    if ((state != ColumnState::GapCopy && state != ColumnState::Recorded) || sampleCount < 0 ||
        sampleCount > AScanLayout::MaxPoints)
        throw FormatSizeManagerException("A column that is no A-scan");
    if (TakeLength(sampleCount)) {
        m_store->Read(size_t(column), file);
    } else {
        CAScan scan;
        scan.Read(file, sampleCount, m_times);
        m_store->Set(size_t(column), scan.Respaced(SampleCount()).Traces());
    }
    m_states[size_t(column)] = state;
}

void StripColumns::EmptyFrom(int column) {
    std::fill(m_states.begin() + std::min(column, Count()), m_states.end(), ColumnState::Empty);
}
