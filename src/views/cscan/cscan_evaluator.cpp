#include "views/cscan/cscan_evaluator.h"

#include "foundation/round.h"
#include "signal/trace_scale.h"
#include "views/cscan/cscan_data.h"

#include <QtMath>

/// Of a sample, as the readouts tell it for an angle probe. Another one sees what lies ahead of it.
static double WayAlongSurface(const CScanData& data, int sample) {
    constexpr double FarEdgeIsInside = 1 - 1e-6;
    const double path = data.DepthOfSample(sample) * FarEdgeIsInside;
    const CPulrec& channel = data.Channel();
    if (path < 0 || channel.GetParamInt(Param::Angle) == 0)
        return path;
    return channel.GetSurfaceDistance(float(path / data.UnitFactor())) * data.UnitFactor();
}

CScanEvaluator::CScanEvaluator(const CScanData& data, CScanVolume& volume, FloorMapLayers& layers)
    : m_ascans(data.Channel()), m_path(data.Channel()), m_curve(data.Channel()), m_volume(volume),
      m_layers(layers), m_scale(data.Colors), m_samples(size_t(data.SampleCount())),
      m_perCurve(m_curve.Heights(data.SampleCount())), m_floorMap(data.IsFloorMap()),
      m_attenuation(data.IsAttenuation()), m_onCurve(m_floorMap ? data.HasDac() : data.Normalized) {
    const CPulrec& channel = data.Channel();
    const CScanGrid& grid = volume.Grid();
    const int last = data.SampleCount() - 1;
    if (m_floorMap)
        m_swivels = std::get<CFloorMapSettings>(data.Setup()).ProbeSwiveling;

    // The samples that gate A covers on the screen.
    const double zero = data.DepthOfSample(0), step = data.DepthOfSample(1) - zero;
    const auto sampleAt = [&](double depth) {
        return std::clamp(RoundToInt((depth - zero) / step), -1, last + 1);
    };
    m_search = {.First = std::max(sampleAt(grid.DepthStart), 0),
                .End = std::min(sampleAt(grid.DepthEnd()), last) + 1,
                .Threshold = channel.GetParamInt(Param::aThreshold),
                .RF = channel.GetDisplayMode() == DisplayMode::RF};

    constexpr double Slack = 1e-3;
    const CScanDepthWindow window = data.DepthWindow();
    for (int i = 0; i <= last; ++i) {
        const double depth =
            std::clamp<double>(data.DepthOfSample(i), grid.DepthStart, grid.DepthEnd());
        m_samples[size_t(i)] = {.Slice = grid.SliceAt(depth),
                                .InWindow =
                                    depth > window.Start - Slack && depth < window.End + Slack,
                                .Away = m_floorMap ? WayAlongSurface(data, i) : 0};
    }
    for (float& height : m_perCurve)
        height = 1 / std::max(height * FullOrdinate, 1e-6F);
}

std::span<const float> CScanEvaluator::PerCurveOf(const CAScan& scan) const {
    const float lift = m_onCurve ? m_curve.LiftOf(scan) : 0;
    if (lift == 0)
        return m_perCurve;
    thread_local std::vector<float> perLifted;
    perLifted = m_perCurve;
    m_curve.Lift(perLifted, -lift);
    return perLifted;
}

bool CScanEvaluator::Put(const CScanRecord& place, const TraceRecord& traces,
                         const CAScan& scan) const {
    const Beam beam{scan.Display(), PerCurveOf(scan)};
    const EchoPath::Surface surface = m_path.SurfaceIn(traces);
    if (m_floorMap)
        return PutBeam(place, beam, RoundToInt(surface.Crest));
    // Older files have the far edge in a cell of its own, one past the grid.
    const CScanGrid& grid = m_volume.Grid();
    const CScanCell cell{std::min(place.Row, grid.Rows - 1),
                         std::min(place.Column, grid.Columns - 1)};
    m_attenuation ? PutPeak(cell, traces, beam, surface) : PutEchoes(cell, traces, beam, surface);
    return true;
}

// --- XY scans

double CScanEvaluator::HeightOf(const EchoItem& echo, const Beam& beam) const {
    return m_onCurve ? m_scale.HeightOnCurve(echo.Amplitude * beam.PerCurve[size_t(echo.Peak)])
                     : m_scale.Height(echo.Amplitude);
}

int CScanEvaluator::SampleInPiece(const TraceRecord& traces, const EchoPath::Surface& surface,
                                  int sample, EchoPoint point) const {
    return std::clamp(RoundToInt(m_path.SampleInPiece(traces, surface, sample, point)), 0,
                      int(m_samples.size()) - 1);
}

void CScanEvaluator::PutEchoes(CScanCell cell, const TraceRecord& traces, const Beam& beam,
                               const EchoPath::Surface& surface) const {
    constexpr size_t CacheLine = 64;
    const auto levels = m_volume.Levels(cell); // they are fetched while the echoes are searched for
    for (size_t slice = 0; slice < levels.size(); slice += CacheLine)
        __builtin_prefetch(&levels[slice], 1);
    EchoItem echoes[MostEchoes];
    uint16_t first = CScanVolume::NoEcho;
    for (const EchoItem& echo : std::span(echoes, FindEchoes(beam.Ordinates, m_search, echoes))) {
        const int flank = SampleInPiece(traces, surface, echo.Start, EchoPoint::Flank);
        if (first == CScanVolume::NoEcho && m_samples[size_t(flank)].InWindow)
            first = uint16_t(flank);
        const int lies =
            surface.IsKnown ? SampleInPiece(traces, surface, echo.Peak, EchoPoint::Peak) : flank;
        if (const Sample& peak = m_samples[size_t(lies)]; peak.InWindow)
            m_volume.PutLevel(cell, peak.Slice, m_scale.EchoLevel(HeightOf(echo, beam)));
    }
    m_volume.PutFirstEcho(cell, first);
}

void CScanEvaluator::PutPeak(CScanCell cell, const TraceRecord& traces, const Beam& beam,
                             const EchoPath::Surface& surface) const {
    if (const auto peak = FindPeak(beam.Ordinates, m_search)) {
        const double height =
            HeightOf(*peak, beam); // over the curve, one scale is for both techniques
        const int lies = surface.IsKnown
                             ? SampleInPiece(traces, surface, peak->Peak, EchoPoint::Peak)
                             : peak->Peak;
        m_volume.PutLevel(cell, m_samples[size_t(lies)].Slice,
                          m_onCurve ? std::max<uint8_t>(m_scale.EchoLevel(height), 1)
                                    : m_scale.AttenuationLevel(height));
    }
    m_volume.PutFirstEcho(cell, CScanVolume::NoEcho);
}

// --- Floor maps

bool CScanEvaluator::PutBeam(const CScanRecord& place, const Beam& beam, int peakOffset) const {
    const std::span<const float> ordinates = beam.Ordinates;
    const CScanGrid& grid = m_volume.Grid();
    // Cells measure a millimetre; in inches neither the records' steps nor the map's size fit them.
    const auto bounded = [](double millimetres) { return std::clamp(millimetres, -1e6, 1e6); };
    const double along = bounded((place.Row + 0.5) * grid.RowSize);
    // The beam runs from the bottom of the map upwards.
    const double fromTop = bounded(grid.WidthExtent - place.Column * double(grid.ColumnSize));
    const CScanCell probe{std::min(int(std::floor(along)), grid.Rows - 1),
                          int(std::ceil(fromTop)) - 1};
    const double inItsCell = probe.Column + 1 - fromTop;
    const double angle = m_swivels ? qDegreesToRadians(double(place.Angle)) : 0;
    const double upwards = std::cos(angle), sideways = std::sin(angle);

    bool changes = false;
    std::optional<BeamSpot> spot;
    int columnBefore = 0; // none: the first sample may lie far ahead of the probe
    for (auto i = size_t(peakOffset); i < ordinates.size(); ++i) {
        const double away = m_samples[i - size_t(peakOffset)].Away, up = away * upwards;
        if (away < 0)
            continue;
        const CScanCell cell{probe.Row + RoundToInt(away * sideways),
                             probe.Column - (m_swivels ? RoundToInt(up) : int(inItsCell + up))};
        if (cell.Column >= grid.Columns) {
            columnBefore = grid.Columns;
            continue;
        }
        if (!grid.Contains(cell))
            break;
        if (spot && spot->Cell != cell) {
            changes |= PutSpot(*spot, columnBefore);
            columnBefore = spot->Cell.Column;
            spot.reset();
        }
        if (!spot)
            spot = BeamSpot{cell};
        const float amplitude =
            m_search.RF ? 2 * std::abs(ordinates[i] - SilentOrdinate) : ordinates[i];
        spot->Amplitude = std::max(spot->Amplitude, amplitude);
        spot->OnCurve = std::max(spot->OnCurve, amplitude * beam.PerCurve[i]);
    }
    if (spot)
        changes |= PutSpot(*spot, columnBefore);
    return changes;
}

bool CScanEvaluator::PutSpot(const BeamSpot& spot, int columnBefore) const {
    const uint8_t plain = m_scale.FloorLevel(m_scale.Height(spot.Amplitude));
    const uint8_t level =
        m_onCurve ? m_scale.FloorLevel(m_scale.HeightOnCurve(spot.OnCurve)) : plain;
    const auto highest =
        int16_t(spot.Amplitude < 1 ? 0 : std::min(RoundToInt(spot.Amplitude), INT16_MAX));
    CScanCell cell = spot.Cell;
    bool changes = false;
    do {
        const size_t index = m_volume.Grid().IndexOf(cell);
        changes |= m_volume.PutLevel(cell, 0, level);
        KeepBetter(m_layers.Highest[index], highest, std::greater());
        if (m_onCurve)
            KeepBetter(m_layers.Amplitudes[index], plain);
    } while (++cell.Column < columnBefore);
    return changes;
}
