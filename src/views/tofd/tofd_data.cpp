#include "views/tofd/tofd_data.h"

#include "foundation/language.h"
#include "foundation/median.h"
#include "foundation/parallel.h"
#include "foundation/round.h"
#include "model/ascan_evaluator.h"
#include "model/echo_path.h"
#include "model/missing_surface.h"
#include "signal/correlation.h"
#include "signal/gain_table.h"
#include "signal/sample_decoding.h"
#include "views/scan/settings_edit.h"

#include <algorithm>

TofdData::TofdData(const Layout& layout)
    : m_traces({.SampleCount = layout.Samples, .Times = layout.Times}, size_t(layout.Columns)),
      m_gains(size_t(layout.Columns)) {
    m_flipped = layout.Flipped;
}

TofdData::~TofdData() = default;

QString TofdData::GetScanTypeName() const {
    return LangText(ScanTime != 0 ? Text::TofdScanByTime : Text::TofdScanByEncoder);
}

// --- Lines

TraceRecord TofdData::Traces(int column) const {
    return IsValidIndex(column) ? m_traces[size_t(Mirror(column))] : TraceRecord();
}

WritableTraces TofdData::WritableLine(int column) {
    return m_traces.Writable(size_t(Mirror(column)));
}

bool TofdData::IsLeftOut(int column) const {
    return !m_leftOut.empty() && m_leftOut[size_t(Mirror(column))];
}

void TofdData::LeaveOutMissingSurfaces() {
    m_leftOut = FindMissingSurfaces(OwnSettings(), size_t(GetAScanCount()),
                                    [this](size_t line) { return m_traces[line]; });
}

void TofdData::FindLateralWave() {
    if (!OwnSettings().FollowsInterfaceEcho())
        return;
    const EchoPath path(OwnSettings());
    std::vector<double> crests;
    for (int column = 0; column < GetAScanCount(); ++column)
        if (IsFilled(column))
            crests.push_back(path.SurfaceIn(Traces(column)).Crest - ShiftAt(column));
    m_lateralWave = RoundToInt(MedianOf(std::move(crests)));
}

void TofdData::SwitchStraightening(bool on) {
    m_straightened = on;
    FindLateralWave();
}

const CAScan* TofdData::GetAScan(int column) const {
    if (!IsValidIndex(column))
        return nullptr;
    const TraceRecord traces = Traces(column);
    m_shownLine.Resize(SampleCount());
    m_shownLine.SetData(traces.First, traces.Second, traces.FirstTimes, traces.SecondTimes);
    CAScanProcParams params;
    params.Gain = GainAt(column);
    m_shownLine.SetProcParams(params);
    m_shownLine.SurfaceMissing = IsLeftOut(column);
    return &m_shownLine;
}

void TofdData::WriteAmplitudes(int column, std::span<int32_t> amplitudes) const {
    const TraceRecord traces = Traces(column);
    DecodeAScanTrace(traces.First, traces.Second, amplitudes, AScanLogic,
                     OwnSettings().SampleScale());
    ShiftColumn(amplitudes, ShiftAt(column));
    if (!IsLateralWaveRemoved())
        return;
    const TofdWindow& window = *m_window;
    if (column != window.Reference && (column < window.Left || column > window.Right))
        return;
    const auto wave = amplitudes.subspan(size_t(FirstOfWave()), m_removedWave.size());
    std::ranges::transform(wave, m_removedWave, wave.begin(), [](int64_t own, int32_t removed) {
        return int32_t(std::clamp<int64_t>(own - removed, INT32_MIN, INT32_MAX));
    });
}

std::vector<int32_t> TofdData::Amplitudes(int column) const {
    if (!IsFilled(column))
        return {};
    std::vector<int32_t> amplitudes(static_cast<size_t>(SampleCount()));
    WriteAmplitudes(column, amplitudes);
    return amplitudes;
}

CAScanProcParams TofdData::ScalingOf(const CPulrec& settings, float gain) const {
    return {.Reject = settings.GetParamInt(Param::Reject),
            .DisplayMode = settings.GetDisplayMode(),
            .Gain = gain,
            .TcgTable = TcgTable.data(),
            .TcgOn = settings.GetDacMode() == DacMode::Tcg,
            .ZoneA = settings.GetGainZoneA(),
            .ZoneB = settings.GetGainZoneB()};
}

std::vector<int32_t> TofdData::Ordinates(int column) const {
    const std::vector<int32_t> amplitudes = Amplitudes(column);
    if (amplitudes.empty())
        return {};
    const CPulrec& settings = GetSettingsAt(column);
    CAScanProcParams scaling = ScalingOf(settings, GainAt(column));
    scaling.TcgTable = settings.Curves.TcgTable.data();
    std::vector<int32_t> ordinates(amplitudes.size());
    GainTable().ScaleAScan(amplitudes, ordinates, scaling, true);
    return ordinates;
}

void TofdData::ReverseDirection() {
    m_flipped = !m_flipped;
    std::ranges::reverse(m_gains);
    std::ranges::reverse(m_shifts);
    const int last = GetAScanCount() - 1;
    if (m_window) {
        m_window->Left = last - std::exchange(m_window->Right, last - m_window->Left);
        m_window->Reference = last - m_window->Reference;
    }
    for (MeasurementItem& item : Measurements)
        for (int* column : {&item.Column1, &item.Column2})
            *column = last - *column;
    View.ZeroLineColumn = last - View.ZeroLineColumn;
    View.CursorColumn = -1;
    InSight.setX(0);
    View.FollowCursor = false;
    RenderImage();
}

// --- Gains

bool TofdData::CanUseStandardLevel() const {
    return BaseSettings().CanUseStandardLevel() && !Segments().HasUserSegments();
}

float TofdData::GainFor(const CAScanEvaluator& evaluator, const TraceRecord& traces) {
    CAScanProcParams params;
    params.Fixed = traces.HasSamples() ? 0U : PP_NO_STANDARD_LEVEL;
    evaluator.FillProcessingBlock(traces, params);
    return params.Gain;
}

void TofdData::UpdateGains() {
    if (IsStandardLevelOn() && CanUseStandardLevel()) {
        const CAScanEvaluator evaluator(BaseSettings());
        ParallelFor(m_gains.size(),
                    [&](size_t c) { m_gains[c] = GainFor(evaluator, Traces(int(c))); });
        return;
    }
    for (size_t c = 0; c < m_gains.size(); ++c)
        m_gains[c] = GetSettingsAt(int(c)).GetParamFloat(Param::Gain);
}

void TofdData::Reevaluate() {
    if (m_linearized && !GetDepthScale())
        SwitchAxis(false);
    UpdateGains();
    RenderImage();
}

void TofdData::SetStandardLevel(bool on) {
    CPulrec& settings = BaseSettings();
    if (on && IsRecorded() && MapSettingsChanged)
        TakeSeenEchoAsLevel(settings);
    settings.EnableStandardLevel(on);
    Reevaluate();
}

// --- A scan from a file or another view

void TofdData::ApplyViewState(const Processing& processing) {
    FindLateralWave();
    m_display = processing.Display;
    m_zoomLevel = std::clamp(processing.ZoomLevel, 0, MaxZoomLevel());
    AllowDacTcgSwitch();
    MakeBaseSegment();
    UpdateGains();
    if (processing.Straightened && FindShifts(*processing.Straightened) &&
        processing.LateralWaveRemoved)
        TakeRemovedWave();
    m_linearized = processing.Linearized && GetDepthScale();
    if (m_linearized != processing.Linearized)
        Measurements.clear(); // rows of a picture that there is not
    TakeMeasurementsOfFile(processing.ExactEnds);
    InSight.setX(std::clamp(InSight.x(), 0, GetAScanCount() - 1));
    InSight.setY(std::clamp(InSight.y(), 0, ImageRows() - ViewHeight));
    if (!IsValidIndex(View.CursorColumn) || m_linearized)
        View.CursorColumn = -1;
    if (!IsValidIndex(View.ZeroLineColumn))
        View.ZeroLineColumn = -1;
    View.FollowCursor = View.FollowCursor && m_zoomLevel > 0 && View.CursorColumn >= 0;
    RenderImage();
    SetSaft(m_linearized && processing.SaftOn);
}
