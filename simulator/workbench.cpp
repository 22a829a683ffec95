#include "simulator/workbench.h"

#include <cmath>

Workbench::Workbench(const CSpecimen::Shape& plate, uint64_t seed) : m_seed(seed), m_weld(seed) {
    SetPlate(plate);
}

void Workbench::Choose(std::optional<Specimen> specimen, double away) {
    m_chosen = specimen;
    m_origin = {0, away};
}

void Workbench::Lay(double along, double away) {
    m_chosen = m_chosen.value_or(Specimen::Plate);
    m_origin = {along, away};
}

void Workbench::SetPlate(const CSpecimen::Shape& shape) {
    m_plate = CSpecimen(shape, m_seed);
    CSpecimen::Shape tile = PlatePatch();
    tile.Thickness = shape.Thickness;
    tile.WaterPath = shape.WaterPath;
    tile.Noise = shape.Noise;
    m_tile = CSpecimen(tile, m_seed);
    m_weld.PutWater(shape.WaterPath);
    m_floor.WaterPath = shape.WaterPath;
}

void Workbench::SetWeld(const CWeldSpecimen::Shape& shape) {
    m_weld = CWeldSpecimen(shape, m_seed);
}

Workbench::Specimen Workbench::UnderProbe() const {
    if (m_chosen)
        return *m_chosen;
    switch (Purpose) {
    case Work::LineScan:
        return Specimen::Plate;
    case Work::Tofd:
        return Specimen::Weld;
    case Work::SwivellingByHand:
        return Specimen::Floor;
    default:
        return Specimen::Tiles;
    }
}

template <class Use>
auto Workbench::OnSpecimen(const ProbePose& probe, Use use) const {
    const ProbePose origin = m_chosen                    ? m_origin
                             : Purpose == Work::LineScan ? ProbePose{0, MiddleOfPlate}
                                                         : ProbePose{0, EdgeOfArea};
    const double along = probe.Along - origin.Along, across = probe.Away - origin.Away;
    const auto inTile = [](double way, double size) { return way - size * std::floor(way / size); };
    switch (UnderProbe()) {
    case Specimen::Tiles:
        return use(m_tile, inTile(along, PatchLength), inTile(across, PatchWidth));
    case Specimen::Weld:
        return use(m_weld, along);
    case Specimen::Floor:
        return use(m_floor,
                   FloorSpecimen::Probe{along, MicrophonesBehind ? across : -across, probe.Angle});
    default:
        return use(m_plate, along, across);
    }
}

RawTraces Workbench::Measure(const ProbePose& probe, const PulseSettings& settings,
                             uint64_t shot) const {
    return OnSpecimen(probe, [&](const auto& specimen, auto place, auto... across) {
        return specimen.Measure(place, settings, shot, across...);
    });
}

std::vector<CSpecimen::Echo> Workbench::Echoes(const ProbePose& probe) const {
    return OnSpecimen(
        probe, [](const auto& specimen, auto... place) { return specimen.Echoes(place...); });
}
