#include "model/missing_surface.h"

#include "model/channel/pulrec.h"
#include "signal/crests.h"
#include "signal/gain_table.h"
#include "signal/sample_decoding.h"
#include "signal/trace_scale.h"

#include <algorithm>

std::vector<bool> FindMissingSurfaces(const CPulrec& recorded, size_t count,
                                      const std::function<TraceRecord(size_t)>& trace) {
    std::vector<bool> missing(count);
    // A viewed gate begins somewhere in the test piece.
    if (!recorded.FollowsInterfaceEcho() || recorded.InGateView())
        return missing;
    constexpr float HighestNoise = 3; // percent
    const float threshold = std::abs(recorded.GetParamFloat(Param::IEThreshold));
    CAScanProcParams settings;
    settings.Gain = recorded.GetParamFloat(Param::Gain);
    const double scale = recorded.SampleScale();

    const double duration = std::max(recorded.GetPieceWindow().Duration(), 1e-3);

    size_t traces = 0, withSurface = 0;
    for (size_t i = 0; i < count; ++i) {
        const TraceRecord record = trace(i);
        if (!record.HasSamples())
            continue;
        // It may begin where the surface's echo crosses zero.
        const double beginning = LongestHalfWave * record.SampleCount() / duration;
        float height = 0;
        for (int k = 0; k < std::min(int(beginning) + 1, record.SampleCount()); ++k) {
            // Either trace may show it, whichever the A-scan is made of.
            for (const int16_t word : {record.First[size_t(k)], record.Second[size_t(k)]})
                height = std::max(
                    height, GainTable().ScaleSample(DecodeSample(word, scale), 0, 1, settings) *
                                100 / FullOrdinate);
        }
        ++traces;
        withSurface += height >= threshold;
        missing[i] = height <= HighestNoise;
    }
    // Another instrument may begin its traces elsewhere: no sound part of a scan may vanish.
    if (2 * withSurface <= traces)
        missing.assign(count, false);
    return missing;
}
