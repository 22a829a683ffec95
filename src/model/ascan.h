#pragma once

#include "signal/processing.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

/// What one gate found in one A-scan. Positions are fractions of the trace, times are
/// microseconds, amplitudes fractions of full screen height; -1 where nothing was found.
struct CAScanGateResult {
    float FlankPos = -1, FlankAmp = 0;
    float FirstPeakPos = -1, FirstPeakAmp = 0;
    float PeakPos = -1, PeakAmp = 0;
    float FlankTime = -1, FirstPeakTime = -1, PeakTime = -1;
    float SelectedPos = -1, SelectedAmp = -1;
    bool Alarm = false;
    bool Active = false;
};

/// One A-scan: the raw samples of one pulse, the display ordinates made from them and what the
/// gates found. Inspections hold hundreds of thousands of them, so it is compact and comes from
/// AScanPool.
class CAScan {
public:
    explicit CAScan(int sampleCount = 0);
    CAScan(const CAScan& other) { CopyFrom(other); }
    CAScan& operator=(const CAScan& other) {
        CopyFrom(other);
        return *this;
    }

    /// Frees the samples and what was made of them; SampleCount and the gate results stay.
    void Reset();
    /// Empties the A-scan and gives it another length.
    void Resize(int sampleCount);
    /// Takes SampleCount samples of each trace; the times are optional, both or none.
    void SetData(std::span<const int16_t> first, std::span<const int16_t> second,
                 std::span<const int32_t> firstTimes = {},
                 std::span<const int32_t> secondTimes = {});
    /// Peak hold: takes the other's samples where they are stronger. False, and nothing changes,
    /// when the two do not match.
    bool MergePeak(const CAScan& other);
    void CopyFrom(const CAScan& other);

    int SampleCount() const { return m_sampleCount; }
    bool HasSamples() const { return m_samples != nullptr; }
    bool HasExtra() const { return m_extra != nullptr; }
    /// Empty when the A-scan has none.
    std::span<const int16_t> GetSamples() const { return Part(m_samples.get(), 0); }
    std::span<const int16_t> GetSamples2() const { return Part(m_samples.get(), 1); }
    std::span<const int32_t> GetExtra() const { return Part(m_extra.get(), 0); }
    std::span<const int32_t> GetExtra2() const { return Part(m_extra.get(), 1); }
    /// The display ordinates: 0..511 is 0..100 % of screen height; in RF the zero line is 512.
    std::span<const float> Display() const { return Part<const float>(m_display.get(), 0); }
    /// The ordinates to write into; allocated by the first call.
    std::span<float> WritableDisplay();

    const CAScanProcParams& GetProcParams() const { return m_procParams; }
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

    /// Only the FFT strips fill it.
    std::vector<int16_t>& Spectrum();
    const std::vector<int16_t>* FindSpectrum() const { return m_spectrum.get(); }

private:
    template <class T>
    std::span<const T> Part(const T* both, int index) const {
        return both ? std::span<const T>(both + size_t(index) * size_t(m_sampleCount),
                                         size_t(m_sampleCount))
                    : std::span<const T>();
    }
    int32_t m_sampleCount = 0;
    std::unique_ptr<int16_t[]> m_samples; ///< both traces, one after the other
    std::unique_ptr<int32_t[]> m_extra;   ///< both time arrays
    std::unique_ptr<float[]> m_display;
    std::unique_ptr<std::vector<int16_t>> m_spectrum;
    CAScanProcParams m_procParams;
};
