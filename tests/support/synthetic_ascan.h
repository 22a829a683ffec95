#pragma once

#include "model/channel/pulrec.h"
#include "support/packed_samples.h"

#include <cmath>
#include <vector>

/// A pulse of the given height (fraction of screen height) at a place on the display (fraction).
struct SyntheticEcho {
    double Position = 0;
    double Height = 0;
};

/// The trace of echoes that stand at their heights when the channel's gain is `gain` dB.
/// Where echoes overlap, the later one shows.
inline std::vector<int16_t> SyntheticTrace(int samples, const std::vector<SyntheticEcho>& echoes,
                                           double gain) {
    std::vector<int16_t> trace(size_t(samples), 0);
    for (const SyntheticEcho& echo : echoes) {
        const int peak = int(std::lround(echo.Position * (samples - 1)));
        for (int i = std::max(0, peak - 4); i < std::min(samples, peak + 5); ++i) {
            const double height = echo.Height * (1 - std::abs(i - peak) / 5.0);
            trace[size_t(i)] = PackSample(height * 255.5 * std::pow(10, 5.5 - gain / 20),
                                          CurrentInstrument().SampleScale());
        }
    }
    return trace;
}

/// Hands the channel an A-scan as it would come from the instrument.
inline void ShowEchoes(CPulrec& channel, std::initializer_list<SyntheticEcho> echoes, double gain) {
    const std::vector<int16_t> trace = SyntheticTrace(400, echoes, gain);
    channel.SetCurrentAScanFromArrays(trace, trace);
}
