#include "views/cscan/cscan_records.h"

CScanRecordMap::CScanRecordMap(const CScanGrid& grid, int samples, size_t count)
    : m_grid(grid), m_traces({.SampleCount = samples}, count),
      m_ofCell(grid.HasDepth() ? grid.CellCount() : 0, NoRecord) {
    m_records.reserve(std::max(count, m_ofCell.size())); // no record has to wait until all move
    m_records.resize(count);
}

bool CScanRecordMap::IsCell(const CScanRecord& place) const {
    return !m_ofCell.empty() && m_grid.Contains({place.Row, place.Column});
}

std::optional<size_t> CScanRecordMap::Find(const CScanRecord& place) const {
    if (IsCell(place)) {
        const uint32_t number = m_ofCell[m_grid.IndexOf({place.Row, place.Column})];
        return number == NoRecord ? std::nullopt : std::optional<size_t>(number);
    }
    const auto found = m_others.find(place);
    return found == m_others.end() ? std::nullopt : std::optional<size_t>(found->second);
}

void CScanRecordMap::Index(size_t number) {
    const CScanRecord& place = m_records[number];
    if (IsCell(place)) {
        uint32_t& known = m_ofCell[m_grid.IndexOf({place.Row, place.Column})];
        known = std::min(known, uint32_t(number));
    } else {
        m_others.emplace(place, uint32_t(number));
    }
}

size_t CScanRecordMap::Add(const CScanRecord& place) {
    const size_t number = Count();
    m_traces.Grow(number + 1);
    m_records.push_back(place);
    Index(number);
    return number;
}

void CScanRecordMap::IndexAll() {
    for (size_t number = 0; number < Count(); ++number)
        Index(number);
}
