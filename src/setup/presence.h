#pragma once

#include <utility>

/// Whether the probe's signal, or the motor, is there.
struct Presence {
    bool Present = true;
    bool WasSeen = false;

    /// True for a change that is news to the operator: not before it was there once.
    bool Take(bool present) {
        const bool news = std::exchange(Present, present) != present && WasSeen;
        WasSeen |= present;
        return news;
    }
};
