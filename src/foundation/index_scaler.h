#pragma once

#include <cstdint>

/// Maps indexes between two counts of different size, such as samples and screen columns: an
/// index of one count covers a range of the other.
class CIndexScaler {
public:
    /// [from, to)
    struct Range {
        uint32_t from = 0;
        uint32_t to = 0;
        bool operator==(const Range&) const = default;
    };

    CIndexScaler() = default;
    CIndexScaler(uint32_t firstCount, uint32_t secondCount) { Init(firstCount, secondCount); }
    void Init(uint32_t firstCount, uint32_t secondCount);

    /// The indexes of the first count that an index of the second covers; an empty range for an
    /// index that the second count doesn't have.
    Range MapToFirst(uint32_t secondIndex) const;
    Range MapToSecond(uint32_t firstIndex) const;

private:
    Range ToLarger(uint32_t index) const;
    Range ToSmaller(uint32_t index) const;

    double m_ratio = 1; ///< larger / smaller count
    uint32_t m_larger = 0;
    uint32_t m_smaller = 0;
    bool m_firstIsSmaller = false;
};
