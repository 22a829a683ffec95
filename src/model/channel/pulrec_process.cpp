#include "foundation/logger.h"
#include "foundation/parallel.h"
#include "foundation/round.h"
#include "model/ascan_evaluator.h"
#include "model/channel/channel_fields.h"
#include "model/channel/pulrec.h"
#include "model/echo_path.h"
#include "signal/gain_table.h"
#include "signal/sample_decoding.h"
#include "signal/trace_scale.h"

#include <algorithm>

// --- Forming

void CPulrec::ProcessAScan(CAScan& scan, const CAScanProcParams& params) const {
    if (!scan.Processed)
        CAScanEvaluator(*this).Process(scan, params);
}

void CPulrec::FillProcessingBlock(const CAScan& scan, CAScanProcParams& params) const {
    CAScanEvaluator(*this).FillProcessingBlock(scan.Traces(), params);
}

void CPulrec::SetRecordedLogic(int16_t logic) {
    if (TraceLogic::IsKnown(logic))
        AScanLogic = RecordedAScanLogic = logic;
}

int16_t CPulrec::LogicOfAScans() const {
    const bool hasOwn = !Recorded && Freeze == FreezeMode::Frozen;
    return hasOwn && TraceLogic::IsKnown(FrozenAScanLogic) ? FrozenAScanLogic : AScanLogic;
}

std::optional<int> CPulrec::HardwareTypeOfAScans() const {
    if (Recorded || Freeze == FreezeMode::Frozen)
        return RecordedHardwareType;
    const int connected = CurrentInstrument().HardwareType;
    return connected ? std::optional(connected) : std::nullopt;
}

double CPulrec::SampleScale() const {
    const std::optional<int> type = HardwareTypeOfAScans();
    return type ? InstrumentInfo::SampleScaleOf(*type) : CurrentInstrument().SampleScale();
}

double CPulrec::ScaleStripSample(const CAScan* scan, int index) const {
    if (!scan || !scan->HasSamples() || index < 0 || index >= scan->SampleCount())
        return -1;
    CAScanProcParams params = scan->GetProcParams();
    if (!scan->Processed) {
        params = {};
        CAScanEvaluator(*this).FillProcessingBlock(scan->Traces(), params);
    }
    params.TcgTable = Curves.TcgTable.data();
    params.TcgOn = params.TcgOn && GetDacMode() == DacMode::Tcg;
    const auto at = size_t(index);
    const int32_t value = DecodeAScanSample(scan->GetSamples()[at], scan->GetSamples2()[at],
                                            params.Logic, SampleScale());
    return GainTable().ScaleSampleTCG(value, index, scan->SampleCount(), params);
}

/// Forms every `stride`-th A-scan from `first` on, and their peak envelope in the target.
static void FormEnvelope(const CAScanEvaluator& evaluator, std::span<CAScan* const> batch,
                         size_t first, size_t stride, const CAScanProcParams& params,
                         CAScan& target) {
    target.CopyFrom(*batch[first]);
    target.SetProcParams(params);
    evaluator.Process(target, params);
    for (size_t i = first + stride; i < batch.size(); i += stride) {
        // Only ordinates that were made alike can be compared. Those of the channel's own settings
        // are; fixed ones may have had other values.
        if (batch[i]->GetProcParams().Fixed || params.Fixed)
            batch[i]->Invalidate();
        evaluator.Process(*batch[i], params);
        // The merged ordinates are right as they are, unless the standard level chose the gains.
        const bool oneGain = target.GetProcParams().Gain == batch[i]->GetProcParams().Gain;
        if (target.MergePeak(*batch[i]) && oneGain)
            target.Processed = true;
        evaluator.Process(target, params);
    }
}

void CPulrec::ProcessAScanBatch(std::span<CAScan* const> batch, CAScan& target) const {
    if (batch.empty())
        return;
    const CAScanEvaluator evaluator(*this);
    const CAScanProcParams params = target.GetProcParams();
    constexpr size_t Tasks = 4;
    constexpr size_t WorthSharing = 64; // fewer are done before a second processor has woken
    if (batch.size() < WorthSharing)
        return FormEnvelope(evaluator, batch, 0, 1, params, target);

    std::array<ObjectPool::Handle, Tasks> parts;
    for (ObjectPool::Handle& part : parts)
        part = AScanPool().Take();
    ParallelFor(Tasks, [&](size_t task) {
        FormEnvelope(evaluator, batch, task, Tasks, params, *parts[task]);
    });
    std::array<CAScan*, Tasks> envelopes;
    std::ranges::transform(parts, envelopes.begin(), &ObjectPool::Handle::get);
    FormEnvelope(evaluator, envelopes, 0, 1, params, target);
}

// --- The interface echo

/// The part of a trace that begins at `start`; silence where the trace ends too early.
static std::vector<int16_t> CutOut(std::span<const int16_t> trace, size_t start, size_t count) {
    const auto rest = trace.subspan(std::min(start, trace.size()));
    std::vector<int16_t> part(count);
    std::ranges::copy(rest.first(std::min(count, rest.size())), part.begin());
    return part;
}

bool CPulrec::SplitIEAScan(CAScan& scan) const {
    if (Recorded || !FollowsInterfaceEcho() || !scan.HasSamples())
        return false;
    const AScanLayout layout = ExpectedAScan();
    if (!layout.Allows(scan.SampleCount()))
        return false;
    // The search for the interface echo comes first, the range after it. What the range and its
    // gates correct must not raise the echo.
    const CAScanProcParams params = scan.GetProcParams();
    CAScanProcParams plain = params;
    plain.Fixed |=
        PP_FIX_DISPLAY | PP_FIX_TCG | PP_FIX_ZONE_A | PP_FIX_ZONE_B | PP_NO_STANDARD_LEVEL;
    plain.TcgOn = plain.ZoneA.On = plain.ZoneB.On = false;
    // The surface may begin with the half wave that a display hides. In RF the threshold has a
    // side, and recorded gate views count from flank to flank, as both are shown.
    const DisplayMode display = GetDisplayMode();
    plain.DisplayMode =
        display == DisplayMode::RF || InGateView() ? display : DisplayMode::FullWave;
    const bool bipolar = !IsRectified(plain.DisplayMode);
    scan.Invalidate();
    ProcessAScan(scan, plain);
    const int percent = GetParamInt(Param::IEThreshold);
    const float threshold = float(bipolar ? RfOrdinateOf(percent) : OrdinateOf(percent));
    const bool downwards = bipolar && threshold <= MiddleOrdinate;
    const float perSample =
        float(layout.Samples) / float(layout.Requested) * 0.0125F; // microseconds
    // A gate view makes this part longer than the gate. What comes there is no surface.
    const int behind = GateView.ShowsGate() ? RoundToInt(GateView.GVIEOffset / perSample) : 0;
    const auto search =
        scan.Display().first(size_t(std::max(layout.Requested - layout.Shown - behind, 0)));
    const auto echo = std::ranges::find_if(
        search, [&](float y) { return downwards ? y < threshold : y > threshold; });
    int start = echo == search.end() ? 0 : int(echo - search.begin());

    float time = float(start) * perSample;
    std::optional<SurfaceEcho> surface;
    if (InGateView()) {
        if (echo != search.end())
            surface = FollowSurface({scan.GetSamples().subspan(size_t(start)),
                                     scan.GetSamples2().subspan(size_t(start))},
                                    double(perSample), SampleScale(), double(GateView.GVIEOffset));
        time += GateView.GVIEOffset;
        start = std::max(RoundToInt(time / perSample), 0);
        if (surface) // the trace begins with a whole sample
            surface->Peak -= float(start) * perSample - time;
    }

    const auto first = CutOut(scan.GetSamples(), size_t(start), size_t(layout.Shown));
    const auto second = CutOut(scan.GetSamples2(), size_t(start), size_t(layout.Shown));
    scan.Resize(layout.Shown);
    scan.SetData(first, second);
    scan.SetProcParams(params);
    scan.IETime = GetParamFloat(Param::IEStart) + time;
    scan.SurfaceMissing = echo == search.end();
    scan.Surface = surface;
    ProcessAScan(scan);
    return true;
}

void CPulrec::SplitIEAScansParallel(std::span<CAScan* const> scans) const {
    ParallelFor(scans.size(), [&](size_t i) { SplitIEAScan(*scans[i]); });
}

// --- The current A-scan

void CPulrec::SetCurrentAScanFromArrays(std::span<const int16_t> first,
                                        std::span<const int16_t> second,
                                        std::span<const int32_t> firstTimes,
                                        std::span<const int32_t> secondTimes) {
    CAScan scan(int(first.size()));
    scan.SetData(first, second, firstTimes, secondTimes);
    SetCurrentAScan(scan);
}

/// Those of the A-scan that the screen shows, also when it is frozen and an alarm is switched off.
static void SendAlarms(const CPulrec& channel) {
    const CAScan& scan = channel.CurrentAScan();
    const auto alarms = [&](int gate, const CAScanGateResult& result) {
        return scan.Evaluated && result.Active && channel.IsGateAlarmActive(gate);
    };
    if (channel.Alerter)
        channel.Alerter->SetState(alarms(0, scan.GateA), alarms(1, scan.GateB));
}

void CPulrec::SetCurrentAScan(CAScan& scan) {
    CAScan& current = *m_currentAScan;
    const bool hadSurface = !current.SurfaceMissing;
    const int samplesBefore = current.SampleCount();
    if (!Recorded)
        RecordedHardwareType = HardwareTypeOfAScans(); // a frozen one keeps that
    SplitIEAScan(scan);
    const bool canMerge = current.HasSamples() && samplesBefore == scan.SampleCount();
    if (Freeze == FreezeMode::PeakHold && canMerge) {
        ProcessAScan(scan);
        ProcessAScan(current);
        current.MergePeak(scan);
    } else {
        current.CopyFrom(scan);
    }
    NoteSurface();
    if (!Recorded && current.SampleCount() != samplesBefore)
        UpdateFftLimits();
    ShowRawTrace();
    EvaluateGates(current);
    UpdateDacRecording();
    if (FollowsInterfaceEcho() && current.IETime >= 0)
        TrackInterfaceEcho(current.SurfaceMissing ? 0 : current.IETime);
    if (FollowsInterfaceEcho() && hadSurface == current.SurfaceMissing)
        UpdateGates(BitGateIE); // which begins elsewhere in the trace
    SendAlarms(*this);
}

/// A trace that begins with the surface tells it, as long as somebody knows that it does. In a gate
/// view of older hardware it doesn't, and the surface is as it was before.
void CPulrec::NoteSurface() {
    CAScan& scan = *m_currentAScan;
    if (!FollowsInterfaceEcho() || !scan.HasSamples() || scan.SurfaceMissing || scan.Surface)
        return;
    const DisplayWindow piece = GetPieceWindow();
    if (piece.Delay != 0) {
        if (!Recorded)
            scan.Surface = LastSurface;
        return;
    }
    const Param gate = GetParamInt(Param::aSwitch) != 0 ? Param::aStart : Param::bStart;
    scan.Surface = FollowSurface(scan.Traces(), piece.Duration() / scan.SampleCount(),
                                 SampleScale(), piece.TimeOfPath(GetParamFloat(gate)));
}

/// For the views that draw the samples themselves while the display shows something else.
void CPulrec::ShowRawTrace() {
    const DisplayMode display = GetDisplayMode();
    const bool spectrum = display == DisplayMode::Spectrum;
    const bool logarithmic = !spectrum && display != DisplayMode::Logarithmic && LogSignalEnabled;
    if (spectrum)
        Spectrum.FFTAPC = m_currentAScan->SampleCount();
    if (TraceImage && (logarithmic || (spectrum && Freeze == FreezeMode::Frozen)))
        TraceImage->DrawTrace(m_currentAScan->GetSamples(), m_currentAScan->GetSamples2(),
                              SampleScale(), GetParamFloat(Param::Gain), GetParamInt(Param::Reject),
                              logarithmic);
}

/// While a DAC curve is recorded, another point can be added whenever gate A shows an echo.
void CPulrec::UpdateDacRecording() {
    if (GetDacMode() != DacMode::Recording || HasDbmm() || DgsPanelOpen)
        return;
    CPulrecParam& points = At(Param::DACPoints);
    const bool hasEcho = m_currentAScan->GateA.Active && GetParamInt(Param::aSwitch) == 1;
    points.SetMax(hasEcho && !Curves.DACLock ? MaxDacPoints : points.GetValue());
}

// --- Parameter changes

void CPulrec::ApplyParamChanges() {
    using enum Param;
    const bool reprocess = IsAnyParamChanged({Display, Gain, Reject, DACMode, AGain, BGain, aStart,
                                              aSwitch, aWidth, bStart, bSwitch, bWidth});
    if (IsAnyParamChanged({USVelocity, Range, TofdMode, IEEnd, IEStart, IEActive}) &&
        ExpectedAScan().Shortened)
        Logger().Warning("IE Gate too long");
    if (reprocess && m_currentAScan->HasSamples()) {
        m_currentAScan->Invalidate();
        EvaluateGates(*m_currentAScan);
        UpdateDacRecording();
    }
    SendAlarms(*this);
    if (m_savedInModes)
        TellWhatModesLeft();
    // A listener may change other parameters. Those behind the present one are told in this
    // round, those before it in the next call.
    for (size_t i = 0; i < m_changed.size(); ++i) {
        if (!m_changed.test(i))
            continue;
        m_changed.reset(i);
        Send(m_ownerWindow, {MessageId::ParamValue, int(i)});
    }
}
