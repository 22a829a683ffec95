#include "model/traces.h"

#include "foundation/file_writer.h"
#include "signal/avx2.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cmath>

/// Without a branch: noise makes each sample a toss of a coin, and many go at once this way.
template <class T, class IsStronger>
[[gnu::always_inline]] static inline void
TakeWhere(IsStronger isStronger, size_t count, const T* __restrict first,
          const T* __restrict second, T* __restrict myFirst, T* __restrict mySecond) {
    for (size_t i = 0; i < count; ++i) {
        const T mask = T(-int(isStronger(i)));
        myFirst[i] = T((first[i] & mask) | (myFirst[i] & ~mask));
        mySecond[i] = T((second[i] & mask) | (mySecond[i] & ~mask));
    }
}

ALSO_FOR_AVX2 void TakeStrongerSamples(const WritableTraces& traces, std::span<float> ordinates,
                                       const TraceRecord& other,
                                       std::span<const float> otherOrdinates, bool rf) {
    static constexpr float rfTolerance = 0.0001f;
    const size_t count = ordinates.size();
    float* const mine = ordinates.data();
    const float* const theirs = otherOrdinates.data();
    const auto take = [&](auto isStronger) __attribute__((always_inline)) {
        TakeWhere(isStronger, count, other.First.data(), other.Second.data(), traces.First.data(),
                  traces.Second.data());
        if (traces.HasTimes() && other.HasTimes())
            TakeWhere(isStronger, count, other.FirstTimes.data(), other.SecondTimes.data(),
                      traces.FirstTimes.data(), traces.SecondTimes.data());
        for (size_t i = 0; i < count; ++i)
            mine[i] = isStronger(i) ? theirs[i] : mine[i];
    };
    if (rf)
        take([=](size_t i) {
            return std::abs(theirs[i] - SilentOrdinate) - std::abs(mine[i] - SilentOrdinate) >=
                   rfTolerance;
        });
    else
        take([=](size_t i) { return theirs[i] > mine[i]; });
}

void WriteTraces(FileWriter& file, const TraceRecord& traces, int sampleCount, bool withTimes) {
    const auto write = [&]<class T>(std::span<const T> values) {
        const std::vector<T> zeros(values.empty() ? size_t(sampleCount) : 0);
        file.Write(values.empty() ? std::span(zeros) : values);
    };
    write(traces.First);
    write(traces.Second);
    if (withTimes) {
        write(traces.FirstTimes);
        write(traces.SecondTimes);
    }
}

bool ReadTraces(FileReader& file, const WritableTraces& traces) {
    file.Read(traces.First);
    file.Read(traces.Second);
    file.Read(traces.FirstTimes);
    file.Read(traces.SecondTimes);
    const auto isSet = [](int32_t time) { return time != 0; };
    return std::ranges::any_of(traces.FirstTimes, isSet) ||
           std::ranges::any_of(traces.SecondTimes, isSet);
}
