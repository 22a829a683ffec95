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
    // Range and gates are lengths, but stand for times of the recording.
    const double stretch = double(velocity) / settings.GetParamFloat(Param::USVelocity);
    for (const Param length :
         {Param::Range, Param::aStart, Param::aWidth, Param::bStart, Param::bWidth})
        SetBeyondLimits(settings, length, float(settings.GetParamFloat(length) * stretch));
    SetBeyondLimits(settings, Param::USVelocity, velocity);
    if (delay)
        SetBeyondLimits(settings, Param::ProbeDelay, *delay);
    settings.UpdateGates(CPulrec::AllGates);
    settings.RebuildDacTable();
}

} // namespace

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

bool TofdData::KeepsZeroLine(const ProbeSettings& settings) const {
    return BeginsAtZeroLine(BaseSettings()) && settings.ProbeDelay == Geometry().ProbeDelay;
}

TofdGeometry TofdData::GeometryWith(const ProbeSettings& settings) const {
    TofdGeometry probes = Geometry();
    probes.Range *= settings.Velocity / probes.Velocity;
    probes.Velocity = settings.Velocity;
    probes.Separation = settings.Separation;
    probes.ProbeDelay = KeepsZeroLine(settings)
                            ? float(probes.ProbeDelayForLateralWave(m_lateralWave))
                            : settings.ProbeDelay;
    return probes;
}

bool TofdData::SetProbeSettings(const ProbeSettings& settings) {
    const auto delay = KeepsZeroLine(settings) ? std::nullopt : std::optional(settings.ProbeDelay);
    ProbeSeparation = settings.Separation;
    SetProbeOf(BaseSettings(), settings.Velocity, delay);
    Segments().Visit([&](const Segment& segment) {
        if (segment.Settings)
            SetProbeOf(*segment.Settings, settings.Velocity, delay);
    });
    Reevaluate();
    DropWithoutDepth();
    return GetDepthScale().has_value();
}

void TofdData::RestoreRecordedSettings() {
    const TofdGeometry probes = Geometry();
    const bool marked = !BeginsAtZeroLine(BaseSettings());
    LineScanData::RestoreRecordedSettings();
    if (Geometry() != probes)
        SetProbeOf(BaseSettings(), probes.Velocity,
                   marked ? std::optional(probes.ProbeDelay) : std::nullopt);
}

TofdData::ZeroLine TofdData::MarkZeroLine(int sample) {
    const TofdGeometry geometry = Geometry();
    const auto delay = float(geometry.ProbeDelayForLateralWave(sample));
    if (delay < 0)
        return ZeroLine::ImpossibleDelay;
    View.CalibrationPicked = true;
    return SetProbeSettings({geometry.Velocity, delay, ProbeSeparation}) ? ZeroLine::Marked
                                                                         : ZeroLine::NoDepthScale;
}

void TofdData::SwitchAxis(bool linearized) {
    m_linearized = linearized;
    m_saftOn = false;
    DropWithoutDepth();
    View.FirstRow = 0;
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
    m_saftOn = on && m_linearized;
    ComputeSaftImage();
}
