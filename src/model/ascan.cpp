#include "model/ascan.h"

#include "foundation/file_reader.h"
#include "foundation/index_scaler.h"
#include "signal/sample_decoding.h"

#include <algorithm>
#include <cmath>
#include <functional>

void CAScan::Reset() {
    m_arrays.reset();
    m_hasSamples = m_hasExtra = m_hasDisplay = false;
    m_procParams = {};
    IETime = -1;
    SurfaceMissing = false;
    Surface.reset();
    Invalidate();
}

void CAScan::Resize(int sampleCount) {
    Reset();
    m_sampleCount = std::max(sampleCount, 0);
}

void CAScan::Allocate(bool withExtra) {
    const size_t bytesPerSample = withExtra ? 16 : 8;
    // The next A-scan of a live channel fits into the arrays of the one before.
    if (!m_arrays || withExtra != m_hasExtra)
        m_arrays =
            std::make_unique_for_overwrite<std::byte[]>(size_t(m_sampleCount) * bytesPerSample);
    m_hasExtra = withExtra;
}

bool CAScan::Owns(const void* data) const {
    const std::byte* begin = m_arrays.get();
    if (!begin)
        return false;
    const std::byte* end = begin + size_t(m_sampleCount) * (m_hasExtra ? 16 : 8);
    const std::less<const void*> before;
    return !before(data, begin) && before(data, end);
}

void CAScan::SetData(std::span<const int16_t> first, std::span<const int16_t> second,
                     std::span<const int32_t> firstTimes, std::span<const int32_t> secondTimes) {
    const auto count = size_t(m_sampleCount);
    if (count == 0 || first.size() < count || second.size() < count || Owns(first.data()) ||
        Owns(second.data()))
        return;
    const bool withExtra = firstTimes.size() >= count && secondTimes.size() >= count;
    Allocate(withExtra);
    std::copy_n(first.data(), count, Trace(0).data());
    std::copy_n(second.data(), count, Trace(1).data());
    if (withExtra) {
        std::copy_n(firstTimes.data(), count, Array<int32_t>(2).data());
        std::copy_n(secondTimes.data(), count, Array<int32_t>(3).data());
    }
    m_hasSamples = true;
    m_hasDisplay = false;
    m_procParams = {};
    IETime = -1;
    SurfaceMissing = false;
    Surface.reset();
    Invalidate();
}

void CAScan::Read(FileReader& file, int sampleCount, bool withTimes) {
    file.CheckCount(sampleCount, 2 * sizeof(int16_t));
    thread_local std::vector<int16_t> first, second;
    thread_local std::vector<int32_t> firstTimes, secondTimes;
    for (auto* trace : {&first, &second})
        trace->resize(size_t(sampleCount));
    for (auto* times : {&firstTimes, &secondTimes})
        times->resize(withTimes ? size_t(sampleCount) : 0);
    Resize(sampleCount);
    if (ReadTraces(file, {first, second, firstTimes, secondTimes}))
        SetData(first, second, firstTimes, secondTimes);
    else
        SetData(first, second);
}

CAScan CAScan::Respaced(int sampleCount) const {
    const CIndexScaler scaler{uint32_t(m_sampleCount), uint32_t(sampleCount)};
    const auto strength = [](int16_t word) { return std::abs(double(DecodeSample(word, 1))); };
    std::vector<int16_t> traces[2];
    std::vector<int32_t> times[2];
    for (const int i : {0, 1})
        for (int k = 0; k < sampleCount && m_hasSamples; ++k) {
            const auto [from, to] = scaler.MapToFirst(uint32_t(k));
            const auto fallTogether = Samples(i).subspan(from, to - from);
            const auto strongest = std::ranges::max_element(fallTogether, {}, strength);
            traces[i].push_back(*strongest);
            if (m_hasExtra)
                times[i].push_back(Extra(i)[from + size_t(strongest - fallTogether.begin())]);
        }
    CAScan respaced(sampleCount);
    respaced.SetData(traces[0], traces[1], times[0], times[1]);
    return respaced;
}

std::span<float> CAScan::WritableDisplay() {
    if (m_sampleCount == 0)
        return {};
    if (!m_arrays)
        Allocate(false);
    m_hasDisplay = true;
    return Array<float>(0);
}

void CAScan::CopyFrom(const CAScan& other) {
    if (this == &other)
        return;
    if (m_sampleCount != other.m_sampleCount)
        Resize(other.m_sampleCount);
    if (other.m_arrays) {
        Allocate(other.m_hasExtra);
        const size_t bytesPerSample = m_hasExtra ? 16 : 8;
        std::copy_n(other.m_arrays.get(), size_t(m_sampleCount) * bytesPerSample, m_arrays.get());
    } else {
        m_arrays.reset();
    }
    m_hasSamples = other.m_hasSamples;
    m_hasExtra = other.m_hasExtra;
    m_hasDisplay = other.m_hasDisplay;
    m_procParams = other.m_procParams;
    GateA = other.GateA;
    GateB = other.GateB;
    Processed = other.Processed;
    Evaluated = other.Evaluated;
    IETime = other.IETime;
    SurfaceMissing = other.SurfaceMissing;
    Surface = other.Surface;
}

bool CAScan::MergePeak(const CAScan& other) {
    if (this == &other || !m_hasSamples || !other.m_hasSamples ||
        m_sampleCount != other.m_sampleCount || !Processed || !other.Processed ||
        m_procParams.DisplayMode != other.m_procParams.DisplayMode)
        return false;

    WritableTraces traces{Trace(0), Trace(1)};
    if (m_hasExtra) {
        traces.FirstTimes = Array<int32_t>(2);
        traces.SecondTimes = Array<int32_t>(3);
    }
    TakeStrongerSamples(traces, WritableDisplay(), other.Traces(), other.Display(),
                        m_procParams.DisplayMode == DisplayMode::RF);
    Invalidate();
    return true;
}

CAScanProcParams CAScan::GetProcParams() const {
    const StoredProcParams& p = m_procParams;
    CAScanProcParams params;
    params.Fixed = p.Fixed;
    params.Reject = p.Reject;
    params.DisplayMode = p.DisplayMode;
    params.Gain = p.Gain;
    params.TcgOn = p.TcgOn;
    params.ZoneA = {p.ZoneAOn, p.ZoneA.Start, p.ZoneA.End, p.ThresholdA, p.ZoneA.Gain};
    params.ZoneB = {p.ZoneBOn, p.ZoneB.Start, p.ZoneB.End, p.ThresholdB, p.ZoneB.Gain};
    params.Logic = p.Logic;
    return params;
}

void CAScan::StoreProcParams(const CAScanProcParams& params) {
    const CGainZone &a = params.ZoneA, &b = params.ZoneB;
    m_procParams = {.Gain = params.Gain,
                    .ZoneA = {a.Start, a.End, a.Gain},
                    .ZoneB = {b.Start, b.End, b.Gain},
                    .ThresholdA = a.Threshold,
                    .ThresholdB = b.Threshold,
                    .Reject = int16_t(params.Reject),
                    .Logic = params.Logic,
                    .Fixed = uint8_t(params.Fixed),
                    .DisplayMode = params.DisplayMode,
                    .TcgOn = params.TcgOn,
                    .ZoneAOn = a.On,
                    .ZoneBOn = b.On};
}

void CAScan::SetProcParams(const CAScanProcParams& params) {
    StoreProcParams(params);
    Invalidate();
}

void CAScan::ClearProcParams() {
    const bool wasFixed = m_procParams.Fixed != 0;
    m_procParams = {};
    if (wasFixed)
        Invalidate();
}

void CAScan::SetProcessed(const CAScanProcParams& params) {
    StoreProcParams(params);
    Processed = true;
}
