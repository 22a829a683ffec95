#pragma once

#include "simulator/habits.h"

#include <cstdint>
#include <gtest/gtest.h>

/// On which hardware and in which unit something is recorded.
struct LiveCase {
    int16_t Generation = 2;
    bool Imperial = false;
    Habits With = {}; ///< of the instrument
};
inline void PrintTo(const LiveCase& live, std::ostream* out) {
    *out << "generation " << live.Generation << (live.Imperial ? ", inches" : "");
}

/// A test at a desk: the instrument, a live screen and what its operator does.
template <class Desk>
class DeskTest : public testing::TestWithParam<LiveCase>, public Desk {
protected:
    DeskTest() : Desk(GetParam()) {}
};
