#pragma once

#include <cstdint>
#include <span>

class FileReader;
class FileWriter;

/// What the instrument recorded of one pulse, where it lies: two traces of the same length, and
/// for both or for none the exact time of each sample. Empty when nothing was recorded.
template <class Sample, class Time>
struct TraceSpans {
    std::span<Sample> First = {}, Second = {};
    std::span<Time> FirstTimes = {}, SecondTimes = {};

    int SampleCount() const { return int(First.size()); }
    bool HasSamples() const { return !First.empty(); }
    bool HasTimes() const { return !FirstTimes.empty(); }
};
using TraceRecord = TraceSpans<const int16_t, const int32_t>;
using WritableTraces = TraceSpans<int16_t, int32_t>;

/// Peak hold: takes the other's samples wherever its ordinate is the stronger one; `rf`: the one
/// further from the zero line. The ordinates go along, and times where both have them.
void TakeStrongerSamples(const WritableTraces& traces, std::span<float> ordinates,
                         const TraceRecord& other, std::span<const float> otherOrdinates, bool rf);

/// Traces as files have them: both, then the times of both if the file has any. What the record
/// lacks is written as zeros.
void WriteTraces(FileWriter& file, const TraceRecord& traces, int sampleCount, bool withTimes);
/// Fills all the spans. Says whether there were times: those that are all zero are none.
bool ReadTraces(FileReader& file, const WritableTraces& traces);
