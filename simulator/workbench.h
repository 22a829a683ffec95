#pragma once

#include "simulator/area_specimens.h"
#include "simulator/hand.h"
#include "simulator/weld_specimen.h"

/// What lies under the simulated probe. Until somebody chooses a specimen, it is the one that suits
/// the work that the program is preparing.
class Workbench {
public:
    enum class Specimen {
        Plate, ///< whatever its shape: the patch and the wall of the pipe too
        Tiles, ///< the patch over and over, so that any area has something in it
        Weld,
        Floor,
    };
    enum class Work { LineScan, Tofd, ByHand, SwivellingByHand, Motor };

    /// How far from the microphones, or along the motor's Y axis, a specimen's `across` is 0.
    static constexpr double MiddleOfPlate = 200, EdgeOfArea = 10;

    Workbench(const CSpecimen::Shape& plate, uint64_t seed);

    /// Nothing leaves the choice to the work again.
    void Choose(std::optional<Specimen> specimen, double away = MiddleOfPlate);
    /// Where the chosen specimen's origin is; the plate is chosen if none was.
    void Lay(double along, double away);
    void SetPlate(const CSpecimen::Shape& shape);
    void SetWeld(const CWeldSpecimen::Shape& shape);
    const CSpecimen& Plate() const { return m_plate; }
    const CWeldSpecimen& Weld() const { return m_weld; }

    Specimen UnderProbe() const;
    /// The same shot at the same place gives the same noise.
    RawTraces Measure(const ProbePose& probe, const PulseSettings& settings, uint64_t shot) const;
    std::vector<CSpecimen::Echo> Echoes(const ProbePose& probe) const;

    Work Purpose = Work::LineScan;
    bool MicrophonesBehind = false; ///< on the floor; else the beam runs towards them

private:
    /// Calls `use` with the specimen and the probe's place on it.
    template <class Use>
    auto OnSpecimen(const ProbePose& probe, Use use) const;

    uint64_t m_seed;
    CSpecimen m_plate, m_tile;
    CWeldSpecimen m_weld;
    FloorSpecimen m_floor;
    std::optional<Specimen> m_chosen;
    ProbePose m_origin;
};
