#include "model/traces.h"

#include "foundation/file_writer.h"

#include <algorithm>
#include <cmath>

/// Without a branch: noise makes each sample a toss of a coin, and many go at once this way.
template <class T>
static void TakeWhere(std::span<const int32_t> wanted, std::span<const T> from, std::span<T> to) {
    for (size_t i = 0; i < wanted.size(); ++i) {
        const T theirs = from[i], mine = to[i];
        to[i] = wanted[i] ? theirs : mine;
    }
}

void TakeStrongerSamples(const WritableTraces& traces, std::span<float> ordinates,
                         const TraceRecord& other, std::span<const float> otherOrdinates, bool rf) {
    static constexpr float rfZero = 512, rfTolerance = 0.0001f;
    thread_local std::vector<int32_t> stronger;
    stronger.resize(ordinates.size());
    const auto compare = [&](auto isStronger) {
        std::transform(ordinates.begin(), ordinates.end(), otherOrdinates.begin(), stronger.begin(),
                       isStronger);
    };
    if (rf)
        compare([](float mine, float theirs) {
            return std::abs(theirs - rfZero) - std::abs(mine - rfZero) >= rfTolerance;
        });
    else
        compare([](float mine, float theirs) { return theirs > mine; });
    TakeWhere(stronger, otherOrdinates, ordinates);
    TakeWhere(stronger, other.First, traces.First);
    TakeWhere(stronger, other.Second, traces.Second);
    if (traces.HasTimes() && other.HasTimes()) {
        TakeWhere(stronger, other.FirstTimes, traces.FirstTimes);
        TakeWhere(stronger, other.SecondTimes, traces.SecondTimes);
    }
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
