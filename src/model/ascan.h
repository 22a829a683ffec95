#pragma once

#include "model/traces.h"
#include "signal/gate_evaluation.h"
#include "signal/processing.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

/// The echo of the surface beside the place from which an A-scan counts: newer hardware takes its
/// flank for that, older hardware its peak, or where the receiver begins to cut it off.
struct SurfaceEcho {
    float Peak = 0; ///< microseconds behind that place
};

/// One A-scan: the raw samples of one pulse, the display ordinates made from them and what the
/// gates found. A B-scan holds thousands of them, which come from AScanPool; larger recordings
/// keep only the samples, in a TraceStore.
class CAScan {
public:
    explicit CAScan(int sampleCount = 0) { Resize(sampleCount); }
    CAScan(const CAScan& other) { CopyFrom(other); }
    CAScan& operator=(const CAScan& other) {
        CopyFrom(other);
        return *this;
    }

    /// Frees the samples and what was made of them; SampleCount and the gate results stay.
    void Reset();
    /// Empties the A-scan and gives it another length.
    void Resize(int sampleCount);
    /// Takes SampleCount samples of each trace; the times are optional, both or none. Traces that
    /// are shorter, or the A-scan's own, change nothing.
    void SetData(std::span<const int16_t> first, std::span<const int16_t> second,
                 std::span<const int32_t> firstTimes = {},
                 std::span<const int32_t> secondTimes = {});
    /// Takes another length, and the traces that follow in the file.
    void Read(FileReader& file, int sampleCount, bool withTimes);
    /// The same pulse in another number of samples. Of those that fall together the strongest
    /// stays.
    CAScan Respaced(int sampleCount) const;
    /// Peak hold: takes the other's samples where they are stronger. False, and nothing changes,
    /// when the two do not match.
    bool MergePeak(const CAScan& other);
    void CopyFrom(const CAScan& other);

    int SampleCount() const { return m_sampleCount; }
    bool HasSamples() const { return m_hasSamples; }
    bool HasExtra() const { return m_hasExtra; }
    /// Empty when the A-scan has none.
    std::span<const int16_t> GetSamples() const { return Samples(0); }
    std::span<const int16_t> GetSamples2() const { return Samples(1); }
    std::span<const int32_t> GetExtra() const { return Extra(0); }
    std::span<const int32_t> GetExtra2() const { return Extra(1); }
    TraceRecord Traces() const { return {Samples(0), Samples(1), Extra(0), Extra(1)}; }
    /// The display ordinates, as signal/trace_scale.h explains them. Empty until they were written.
    std::span<const float> Display() const {
        return m_hasDisplay ? Array<const float>(0) : std::span<const float>();
    }
    /// The ordinates to write into. All of them: they begin as chance left them.
    std::span<float> WritableDisplay();

    /// Without the channel's TCG table.
    CAScanProcParams GetProcParams() const;
    /// Also marks the A-scan as not yet processed.
    void SetProcParams(const CAScanProcParams& params);
    void ClearProcParams();
    /// Notes what the ordinates were made with, and that they are current.
    void SetProcessed(const CAScanProcParams& params);
    void Invalidate() { Processed = Evaluated = false; }

    CAScanGateResult GateA;
    CAScanGateResult GateB;
    bool Processed = false; ///< Display is current
    bool Evaluated = false; ///< the gate results are current
    float IETime = -1;      ///< microseconds of the interface echo, -1 for none
    /// The interface gate looked for the surface in vain. Then nothing in here has a depth, no
    /// gate measures it, and no scan places it.
    bool SurfaceMissing = false;
    /// For an A-scan that begins behind the surface, from whoever took it. Others hold the echo
    /// itself, in their samples.
    std::optional<SurfaceEcho> Surface;

private:
    /// CAScanProcParams in half the space.
    struct StoredProcParams {
        struct Zone {
            float Start, End, Gain;
        };
        float Gain;
        Zone ZoneA, ZoneB;
        int16_t ThresholdA, ThresholdB;
        int16_t Reject, Logic;
        uint8_t Fixed;
        ::DisplayMode DisplayMode;
        bool TcgOn, ZoneAOn, ZoneBOn;
    };

    /// All arrays lie in one block: the ordinates, both traces, then both time arrays if there
    /// are any. `offset` counts samples of 4 bytes.
    template <class T>
    std::span<T> Array(int offset) const {
        return {reinterpret_cast<T*>(m_arrays.get() + size_t(offset) * 4 * size_t(m_sampleCount)),
                size_t(m_sampleCount)};
    }
    std::span<int16_t> Trace(int index) const {
        const auto first = Array<int16_t>(1);
        return {first.data() + index * m_sampleCount, first.size()};
    }
    std::span<const int16_t> Samples(int index) const {
        return m_hasSamples ? Trace(index) : std::span<const int16_t>();
    }
    std::span<const int32_t> Extra(int index) const {
        return m_hasExtra ? Array<const int32_t>(2 + index) : std::span<const int32_t>();
    }
    void Allocate(bool withExtra);
    bool Owns(const void* data) const;
    void StoreProcParams(const CAScanProcParams& params);

    int32_t m_sampleCount = 0;
    std::unique_ptr<std::byte[]> m_arrays;
    StoredProcParams m_procParams{};
    bool m_hasSamples = false, m_hasExtra = false, m_hasDisplay = false;
};
