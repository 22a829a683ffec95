#pragma once

#include <algorithm>
#include <vector>

/// The value in the middle, of an even number the higher one there; 0 for none.
template <class T>
T MedianOf(std::vector<T> values) {
    if (values.empty())
        return 0;
    const auto middle = values.begin() + std::ssize(values) / 2;
    std::ranges::nth_element(values, middle);
    return *middle;
}
