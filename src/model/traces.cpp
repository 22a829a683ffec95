#include "model/traces.h"

#include "foundation/file_writer.h"

#include <algorithm>
#include <cmath>

void TakeStrongerSamples(const WritableTraces& traces, std::span<const float> ordinates,
                         const TraceRecord& other, std::span<const float> otherOrdinates, bool rf) {
    constexpr float rfZero = 512, rfTolerance = 0.0001f;
    const bool withTimes = traces.HasTimes() && other.HasTimes();
    for (size_t i = 0; i < ordinates.size(); ++i) {
        const float mine = ordinates[i], theirs = otherOrdinates[i];
        const bool stronger =
            rf ? std::abs(theirs - rfZero) - std::abs(mine - rfZero) >= rfTolerance : theirs > mine;
        if (!stronger)
            continue;
        traces.First[i] = other.First[i];
        traces.Second[i] = other.Second[i];
        if (withTimes) {
            traces.FirstTimes[i] = other.FirstTimes[i];
            traces.SecondTimes[i] = other.SecondTimes[i];
        }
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
