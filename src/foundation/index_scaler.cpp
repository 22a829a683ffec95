#include "foundation/index_scaler.h"

#include "foundation/round.h"

#include <algorithm>

void CIndexScaler::Init(uint32_t firstCount, uint32_t secondCount) {
    m_firstIsSmaller = firstCount < secondCount;
    m_larger = std::max(firstCount, secondCount);
    m_smaller = std::min(firstCount, secondCount);
    m_ratio = m_smaller > 0 ? double(m_larger) / m_smaller : 1;
}

CIndexScaler::Range CIndexScaler::MapToFirst(uint32_t secondIndex) const {
    return m_firstIsSmaller ? ToSmaller(secondIndex) : ToLarger(secondIndex);
}

CIndexScaler::Range CIndexScaler::MapToSecond(uint32_t firstIndex) const {
    return m_firstIsSmaller ? ToLarger(firstIndex) : ToSmaller(firstIndex);
}

CIndexScaler::Range CIndexScaler::ToLarger(uint32_t index) const {
    if (index >= m_smaller)
        return {};
    const auto from = uint32_t(RoundToInt(index * m_ratio));
    const bool isLast = index + 1 == m_smaller;
    return {from, isLast ? m_larger : uint32_t(RoundToInt((index + 1) * m_ratio))};
}

CIndexScaler::Range CIndexScaler::ToSmaller(uint32_t index) const {
    if (index >= m_larger || m_smaller == 0)
        return {};
    // The index belongs to where its upper edge lies, unless it reaches in by half or less.
    const double edge = double(index) + 1;
    auto covering = uint32_t(edge / m_ratio);
    if (edge - covering * m_ratio <= 0.5)
        --covering;
    return {covering, covering + 1};
}
