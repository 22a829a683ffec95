#include "model/ascan_evaluator.h"

#include "foundation/parallel.h"
#include "foundation/round.h"
#include "model/channel/pulrec.h"
#include "model/instrument.h"
#include "model/trace_store.h"
#include "signal/gain_table.h"
#include "signal/sample_decoding.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cmath>
#include <functional>

CAScanEvaluator::CAScanEvaluator(const CPulrec& channel)
    : CAScanEvaluator(channel, channel.SampleScale()) {}

CAScanEvaluator::CAScanEvaluator(const CPulrec& channel, double sampleScale)
    : m_sampleScale(sampleScale) {
    m_params.Reject = channel.GetParamInt(Param::Reject);
    m_params.DisplayMode = channel.GetDisplayMode();
    m_params.Gain = channel.GetParamFloat(Param::Gain);
    m_params.TcgTable = channel.Curves.TcgTable.data();
    m_params.TcgOn = channel.GetDacMode() == DacMode::Tcg;
    m_params.ZoneA = channel.GetGainZoneA();
    m_params.ZoneB = channel.GetGainZoneB();
    m_params.Logic = channel.LogicOfAScans();
    if (channel.HasStandardLevel())
        m_standardLevel = channel.StandardLevel;
    m_standardDownwards = channel.IsGateABelowZeroLine();
    m_preciseTimes = channel.GetTOFAccuracy() != 0;
    m_followsEcho = channel.FollowsInterfaceEcho();
    m_probeDelay = channel.GetParamFloat(Param::ProbeDelay);
    m_startInPiece = channel.GetPieceWindow().Delay;
    CollectGates(channel);
    const bool hasCurve = channel.GetParamInt(Param::DACPoints) > 1;
    if (const float threshold = channel.Curves.DacThreshold; threshold != -1 && hasCurve) {
        m_curve.emplace(channel);
        m_overCurve = std::pow(10.0, threshold / 20.0);
        m_thresholds.resize(size_t(std::max(channel.ShownSamples(), 1)));
        DrawThresholds(0, m_thresholds);
        m_gateA.Settings.Curve = m_thresholds;
    }
}

void CAScanEvaluator::CollectGates(const CPulrec& channel) {
    const bool bipolar =
        m_params.DisplayMode == DisplayMode::RF || m_params.DisplayMode == DisplayMode::Spectrum;
    const ReadoutKind readout = channel.GetReadoutKind();
    const auto collect = [&](const GateRecord& record, bool lengthReadout, bool amplitudeReadout) {
        Gate gate;
        gate.Settings.On = record.On;
        gate.Settings.Start = record.Start;
        gate.Settings.Width = record.Width;
        gate.Settings.Threshold = record.Threshold;
        gate.Settings.Bipolar = bipolar;
        if (lengthReadout || amplitudeReadout)
            gate.Selected = MeasuringPoint(channel.GetMeasMode(), amplitudeReadout);
        return gate;
    };
    using enum ReadoutKind;
    const auto isOneOf = [readout](ReadoutKind first, ReadoutKind last) {
        return readout >= first && readout <= last;
    };
    const bool between = isOneOf(TimeBetween, SurfaceDistanceBetween);
    m_gateA = collect(channel.GateA(), isOneOf(TimeA, SurfaceDistanceA) || between,
                      isOneOf(LevelA, HeightA) || isOneOf(LevelBetween, CurveLevelA));
    m_gateB =
        collect(channel.GateB(), isOneOf(TimeB, SurfaceDistanceB) || between,
                isOneOf(LevelB, HeightB) || readout == LevelBetween || readout == CurveLevelB);
    m_gateA.Settings.PeakZero = SilentOrdinate;
}

void CAScanEvaluator::FillProcessingBlock(const TraceRecord& traces,
                                          CAScanProcParams& params) const {
    const auto fill = [&](ProcFix bit, auto member) {
        if (!(params.Fixed & bit))
            params.*member = m_params.*member;
    };
    fill(PP_FIX_ZONE_A, &CAScanProcParams::ZoneA);
    fill(PP_FIX_ZONE_B, &CAScanProcParams::ZoneB);
    fill(PP_FIX_LOGIC, &CAScanProcParams::Logic);
    fill(PP_FIX_REJECT, &CAScanProcParams::Reject);
    fill(PP_FIX_DISPLAY, &CAScanProcParams::DisplayMode);
    fill(PP_FIX_GAIN, &CAScanProcParams::Gain);
    if (m_standardLevel > 0 && !(params.Fixed & (PP_FIX_GAIN | PP_NO_STANDARD_LEVEL)))
        params.Gain = GainForStandardLevel(traces);
    fill(PP_FIX_TCG, &CAScanProcParams::TcgOn);
    // Stored settings have no table. Only the channel's own one is used, while it is in force.
    if (params.Fixed & PP_FIX_TCG)
        params.TcgOn = params.TcgOn && !params.TcgTable && m_params.TcgOn;
    params.TcgTable = m_params.TcgTable;
}

void CAScanEvaluator::FormOrdinates(const TraceRecord& traces, const CAScanProcParams& params,
                                    std::span<float> ordinates) const {
    thread_local std::vector<int32_t> decoded;
    decoded.resize(ordinates.size());
    DecodeAScanTrace(traces.First, traces.Second, decoded, params.Logic, m_sampleScale);
    if (params.DisplayMode != DisplayMode::Logarithmic)
        return GainTable().ScaleAScanF(decoded, ordinates, params);
    constexpr float Stretch = 2.555F;
    ApplyLogScaleF(decoded, ordinates, params);
    for (float& ordinate : ordinates)
        ordinate *= Stretch;
}

float CAScanEvaluator::GainForStandardLevel(const TraceRecord& traces) const {
    thread_local std::vector<float> ordinates;
    ordinates.resize(traces.First.size());
    FormOrdinates(traces, m_params, ordinates);
    GateSettings gate = m_gateA.Settings;
    gate.Curve = {};
    const CAScanGateResult echo = EvaluateGate(ordinates, gate);
    if (!HasFlank(echo)) // what a lifted probe leaves is noise, and stays as low as it is
        return m_params.Gain;
    const int samples = int(ordinates.size());
    if (m_params.ZoneB.In(samples).Has(SampleAtPlace(echo.PeakPos, samples)))
        return m_params.Gain; // the gate's own decides how high this echo is
    return CGainTable::GainForLevel(m_params.Gain, echo.PeakAmp, m_standardLevel,
                                    m_standardDownwards);
}

void CAScanEvaluator::Form(const TraceRecord& traces, const CAScanProcParams& params,
                           CAScan& scan) const {
    CAScanProcParams filled = params;
    FillProcessingBlock(traces, filled);
    FormOrdinates(traces, filled, scan.WritableDisplay());
    scan.SetProcessed(filled);
}

void CAScanEvaluator::Process(CAScan& scan, const CAScanProcParams& params) const {
    if (!scan.Processed && scan.HasSamples())
        Form(scan.Traces(), params, scan);
}

/// When the sound enters the test piece. Behind water the trace itself tells it: it begins a known
/// time after its own surface, and the channel knows only the latest one.
float CAScanEvaluator::SurfaceTime(const TraceRecord& traces) const {
    if (!m_followsEcho || !traces.HasTimes())
        return m_probeDelay;
    // One of the two is that of the first of the pulse's samples that became this one.
    const int32_t start = std::min(traces.FirstTimes.front(), traces.SecondTimes.front());
    return SampleTimes::Microseconds(start) - m_startInPiece;
}

/// Gate A's threshold relative to the curve, as an ordinate for each sample.
void CAScanEvaluator::DrawThresholds(float lift, std::span<int32_t> thresholds) const {
    const std::vector<float> heights = m_curve->Heights(int(thresholds.size()), lift);
    std::ranges::transform(heights, thresholds.begin(), [this](float height) {
        const double percent = m_overCurve * height * 100;
        if (m_params.DisplayMode != DisplayMode::RF)
            return std::max(OrdinateOf(percent), 1); // else silence would reach it
        const int ordinate = RfOrdinateOf(percent);
        return ordinate >= MiddleOrdinate ? ordinate : -ordinate;
    });
}

CAScanGateResult CAScanEvaluator::Measure(const TraceRecord& traces, const CAScan& formed,
                                          const Gate& gate) const {
    SampleTimes times;
    if (m_preciseTimes)
        times = {traces.FirstTimes, traces.SecondTimes, formed.GetProcParams().Logic,
                 SurfaceTime(traces)};
    GateSettings settings = gate.Settings;
    if (const float lift = settings.Curve.empty() ? 0 : m_curve->LiftOf(formed); lift != 0) {
        thread_local std::vector<int32_t> raised;
        raised.resize(m_thresholds.size());
        DrawThresholds(lift, raised);
        settings.Curve = raised;
    }
    CAScanGateResult result = EvaluateGate(formed.Display(), settings, times);
    if (m_followsEcho && formed.SurfaceMissing) // the gate lies nowhere
        result = {.Active = result.Active};
    const EchoPointValues selected = At(result, gate.Selected);
    result.SelectedPos = selected.Pos;
    result.SelectedAmp = selected.Amp;
    return result;
}

void CAScanEvaluator::MeasureGates(const TraceRecord& traces, CAScan& scan) const {
    scan.GateA = Measure(traces, scan, m_gateA);
    scan.GateB = Measure(traces, scan, m_gateB);
    scan.Evaluated = true;
}

bool CAScanEvaluator::Evaluate(CAScan& scan) const {
    if (scan.Evaluated)
        return true;
    if (!scan.Processed)
        Process(scan, scan.GetProcParams());
    if (!scan.Processed || scan.Display().empty())
        return false;
    MeasureGates(scan.Traces(), scan);
    return true;
}

/// Has memory fetched that is needed soon. Always inlined: the compiler takes a function that does
/// nothing else for one without effect, and leaves its calls out.
template <class T>
[[gnu::always_inline]] static inline void Prefetch(std::span<const T> samples) {
    constexpr size_t CacheLine = 64;
    const auto* bytes = reinterpret_cast<const std::byte*>(samples.data());
    for (size_t i = 0; i < samples.size_bytes(); i += CacheLine)
        __builtin_prefetch(bytes + i);
}

std::span<const int16_t> CAScanEvaluator::ShownTrace(const TraceRecord& traces) const {
    return m_params.Logic == TraceLogic::Minimum ? traces.Second : traces.First;
}

void CAScanEvaluator::EvaluateAll(std::span<CAScan* const> scans) const {
    constexpr size_t Chunk = 64;
    constexpr size_t Ahead = 2; // time enough for the memory, and not more than the cache holds
    ParallelFor((scans.size() + Chunk - 1) / Chunk, [&](size_t chunk) {
        const auto rest = scans.subspan(chunk * Chunk);
        const auto mine = rest.first(std::min(Chunk, rest.size()));
        for (size_t i = 0; i < mine.size(); ++i) {
            const CAScan* later = i + Ahead < mine.size() ? mine[i + Ahead] : nullptr;
            if (later && !later->Evaluated) {
                if (!later->Processed)
                    Prefetch(ShownTrace(later->Traces()));
                Prefetch(later->Display());
            }
            if (mine[i])
                Evaluate(*mine[i]);
        }
    });
}

// --- Records of a store

void CAScanEvaluator::FormIn(CAScan& scratch, const TraceRecord& traces,
                             const CAScanProcParams& params) const {
    if (scratch.SampleCount() != traces.SampleCount())
        scratch.Resize(traces.SampleCount());
    Form(traces, params, scratch);
}

const CAScan* CAScanEvaluator::Evaluate(const TraceRecord& traces,
                                        const CAScanProcParams& params) const {
    if (!traces.HasSamples())
        return nullptr;
    thread_local CAScan scratch;
    FormIn(scratch, traces, params);
    MeasureGates(traces, scratch);
    return &scratch;
}

void CAScanEvaluator::EvaluateAll(
    const TraceStore& store, const std::function<void(size_t number, const CAScan& scan)>& take,
    const CAScanProcParams& params) const {
    constexpr size_t Chunk = 512, Ahead = 2;
    ParallelFor((store.Count() + Chunk - 1) / Chunk, [&](size_t chunk) {
        const size_t end = std::min((chunk + 1) * Chunk, store.Count());
        for (size_t number = chunk * Chunk; number < end; ++number) {
            Prefetch(ShownTrace(store[number + Ahead]));
            if (const CAScan* scan = Evaluate(store[number], params))
                take(number, *scan);
        }
    });
}

/// Half waves that aren't shown count half as much: so an echo stays whole, and keeps the height
/// that is shown of it.
void CAScanEvaluator::FormToCompare(CAScan& scratch, const TraceRecord& traces) const {
    FormIn(scratch, traces);
    if (!ShowsOneSide(m_params.DisplayMode))
        return;
    CAScanProcParams bothSides;
    bothSides.Fixed = PP_FIX_DISPLAY;
    bothSides.DisplayMode = DisplayMode::FullWave;
    thread_local CAScan whole;
    FormIn(whole, traces, bothSides);
    const std::span<float> ordinates = scratch.WritableDisplay();
    std::ranges::transform(ordinates, whole.Display(), ordinates.begin(), std::plus());
}

const CAScan* CAScanEvaluator::MergePeak(TraceStore& store, size_t number,
                                         const TraceRecord& traces) const {
    if (!traces.HasSamples() || traces.SampleCount() != store.SampleCount())
        return nullptr;
    thread_local CAScan mine, theirs;
    const TraceRecord stored = store[number];
    if (!stored.HasSamples()) {
        FormIn(mine, traces);
        return store.Set(number, traces) ? &mine : nullptr;
    }
    FormToCompare(theirs, traces);
    FormToCompare(mine, stored);
    TakeStrongerSamples(store.Writable(number), mine.WritableDisplay(), traces, theirs.Display(),
                        m_params.DisplayMode == DisplayMode::RF);
    // What was compared isn't the record's own then, or has another gain.
    if (m_standardLevel > 0 || ShowsOneSide(m_params.DisplayMode))
        FormIn(mine, stored);
    return &mine;
}
