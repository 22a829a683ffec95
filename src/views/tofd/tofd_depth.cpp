#include "views/tofd/tofd_data.h"

// Times, depths, and the settings of the probes from which they follow.

namespace {

/// What follows from the recording may lie beyond what an operator can set.
void SetBeyondLimits(CPulrec& settings, Param param, float value) {
    CPulrecParam& own = settings.At(param);
    own.SetMax(std::max(own.Max(), value));
    own.SetMin(std::min(own.Min(), value));
    settings.SetParamValue(param, value);
}

/// What runs along the surface comes first, and the interface gate begins each line with it: there
/// is the zero line, whatever the probes are, until somebody marks another one or types a delay.
bool BeginsAtZeroLine(const CPulrec& settings) {
    return settings.FollowsInterfaceEcho() &&
           settings.GetParamFloat(Param::ProbeDelay) == settings.GetParamFloat(Param::DisplayDelay);
}

/// Without a delay it stays where it is.
void SetProbeOf(CPulrec& settings, float velocity, std::optional<float> delay) {
    // Range and gates are lengths, but stand for times of the recording. Gates count from where the
    // sound enters the test piece.
    const double start = settings.GetPieceWindow().Delay;
    const double stretch = double(velocity) / settings.GetParamFloat(Param::USVelocity);
    for (const Param length :
         {Param::Range, Param::aStart, Param::aWidth, Param::bStart, Param::bWidth})
        SetBeyondLimits(settings, length, float(settings.GetParamFloat(length) * stretch));
    SetBeyondLimits(settings, Param::USVelocity, velocity);
    if (delay)
        SetBeyondLimits(settings, Param::ProbeDelay, *delay);
    const DisplayWindow piece = settings.GetPieceWindow();
    for (const Param gate : {Param::aStart, Param::bStart})
        SetBeyondLimits(
            settings, gate,
            float(settings.GetParamFloat(gate) + piece.PathOfTime(piece.Delay - start)));
    settings.UpdateGates(CPulrec::AllGates);
    settings.RebuildDacTable();
}

} // namespace

double TofdData::ShiftOfZeroLine() const {
    if (!View.CalibrationPicked || !IsValidIndex(View.ZeroLineColumn))
        return 0;
    const double duration = BaseSettings().GetDisplayWindow().Duration();
    return ShiftAt(View.ZeroLineColumn) * duration / std::max(SampleCount() - 1, 1);
}

TofdGeometry TofdData::Geometry() const {
    const CPulrec& settings = BaseSettings();
    TofdGeometry probes{.Velocity = settings.GetParamFloat(Param::USVelocity),
                        .Range = settings.GetParamFloat(Param::Range),
                        .DisplayDelay = settings.GetParamFloat(Param::DisplayDelay),
                        .ProbeDelay = settings.GetParamFloat(Param::ProbeDelay),
                        .Separation = ProbeSeparation,
                        .SampleCount = SampleCount()};
    if (BeginsAtZeroLine(settings))
        probes.ProbeDelay = float(probes.ProbeDelayForLateralWave(m_lateralWave));
    probes.ProbeDelay = float(probes.ProbeDelay - ShiftOfZeroLine());
    return probes;
}

int TofdData::RowToSample(int row) const {
    return Respace(row, RowsAtZoom(m_zoomLevel), SampleCount());
}

int TofdData::SampleToRow(int sample) const {
    return Respace(sample, SampleCount(), RowsAtZoom(m_zoomLevel));
}

double TofdData::RowToTime(int row) const {
    const TofdGeometry geometry = Geometry();
    return geometry.StartTime() + row * geometry.TimeRange() / (RowsAtZoom(m_zoomLevel) - 1);
}

std::optional<double> TofdData::RowToDepth(int row) const {
    if (!m_linearized)
        return Geometry().DepthAtTime(RowToTime(row));
    const DepthScale scale = GetDepthScale().value_or(DepthScale());
    return scale.TopDepth + row * (double(scale.BottomDepth) - scale.TopDepth) / (ViewHeight - 1);
}

/// A zero line that was found in the scan stays there, until somebody types another delay: the
/// present one was reckoned from the probes as they were set then.
std::optional<float> TofdData::DelayAtZeroLine(const ProbeSettings& settings) const {
    const TofdGeometry probes = Geometry();
    const bool byGate = BeginsAtZeroLine(BaseSettings());
    if (!(byGate || View.CalibrationPicked) || settings.ProbeDelay != probes.ProbeDelay)
        return {};
    const double found = 1000.0 * probes.Separation / probes.Velocity + probes.ProbeDelay;
    const auto delay = float(found - 1000.0 * settings.Separation / settings.Velocity);
    return byGate || delay >= 0 ? std::optional(delay) : std::nullopt;
}

TofdGeometry TofdData::GeometryWith(const ProbeSettings& settings) const {
    TofdGeometry probes = Geometry();
    probes.Range *= settings.Velocity / probes.Velocity;
    probes.Velocity = settings.Velocity;
    probes.ProbeDelay = DelayAtZeroLine(settings).value_or(settings.ProbeDelay);
    probes.Separation = settings.Separation;
    return probes;
}

bool TofdData::SetProbes(float velocity, std::optional<float> delay) {
    if (delay)
        delay = float(*delay + ShiftOfZeroLine());
    SetProbeOf(BaseSettings(), velocity, delay);
    Segments().Visit([&](const Segment& segment) {
        if (segment.Settings)
            SetProbeOf(*segment.Settings, velocity, delay);
    });
    Reevaluate();
    DropWithoutDepth();
    return GetDepthScale().has_value();
}

bool TofdData::SetProbeSettings(const ProbeSettings& settings) {
    const std::optional<float> found = DelayAtZeroLine(settings);
    std::optional<float> delay = found.value_or(settings.ProbeDelay);
    if (found && BeginsAtZeroLine(BaseSettings()))
        delay.reset();
    View.CalibrationPicked &= found.has_value();
    ProbeSeparation = settings.Separation;
    return SetProbes(settings.Velocity, delay);
}

void TofdData::RestoreRecordedSettings() {
    const TofdGeometry probes = Geometry();
    const bool marked = !BeginsAtZeroLine(BaseSettings());
    LineScanData::RestoreRecordedSettings();
    if (Geometry() != probes)
        SetProbeOf(BaseSettings(), probes.Velocity,
                   marked ? std::optional(float(probes.ProbeDelay + ShiftOfZeroLine()))
                          : std::nullopt);
}

TofdData::ZeroLine TofdData::MarkZeroLine(int column, int sample) {
    const TofdGeometry geometry = Geometry();
    const auto delay = float(geometry.ProbeDelayForLateralWave(sample));
    if (delay < 0)
        return ZeroLine::ImpossibleDelay;
    View.CalibrationPicked = true;
    View.ZeroLineColumn = column;
    return SetProbes(geometry.Velocity, delay) ? ZeroLine::Marked : ZeroLine::NoDepthScale;
}

void TofdData::SwitchAxis(bool linearized) {
    m_linearized = linearized;
    m_saftPicture = {};
    DropWithoutDepth();
    InSight.setY(0);
    View.CursorColumn = -1;
    View.FollowCursor = false;
}

void TofdData::SetLinearized(bool on) {
    if (on == m_linearized || (on && !GetDepthScale()))
        return;
    SwitchAxis(on);
    RenderImage();
}

void TofdData::SetSaft(bool on) {
    if (on)
        SetLinearized(true);
    if (on && m_linearized)
        ComputeSaftImage();
    else
        m_saftPicture = {};
}
