#pragma once

#include "model/ascan_evaluator.h"
#include "model/echo_curve.h"
#include "model/echo_path.h"
#include "views/cscan/cscan_echoes.h"
#include "views/cscan/cscan_records.h"
#include "views/cscan/cscan_volume.h"

class CScanData;

/// Puts records into a volume, with the settings that a scan had when it was made. Threads may
/// share one.
class CScanEvaluator {
public:
    CScanEvaluator(const CScanData& data, CScanVolume& volume, FloorMapLayers& layers);

    const CAScanEvaluator& AScans() const { return m_ascans; }
    /// False when a floor map stays as it is. `scan`: as AScans() has formed the traces.
    bool Put(const CScanRecord& place, const TraceRecord& traces, const CAScan& scan) const;

private:
    /// An A-scan's ordinates, and one over those of the curve that lies over it.
    struct Beam {
        std::span<const float> Ordinates, PerCurve;
    };
    std::span<const float> PerCurveOf(const CAScan& scan) const;
    void PutEchoes(CScanCell cell, const TraceRecord& traces, const Beam& beam,
                   const EchoPath::Surface& surface) const;
    void PutPeak(CScanCell cell, const TraceRecord& traces, const Beam& beam,
                 const EchoPath::Surface& surface) const;
    /// The nearest one.
    int SampleInPiece(const TraceRecord& traces, const EchoPath::Surface& surface, int sample,
                      EchoPoint point) const;
    double HeightOf(const EchoItem& echo, const Beam& beam) const;

    /// The strongest of the samples of one beam that fall into one cell.
    struct BeamSpot {
        CScanCell Cell;
        float Amplitude = 0, OnCurve = 0;
    };
    bool PutBeam(const CScanRecord& place, const Beam& beam, int peakOffset) const;
    /// Also into the columns between its own and that of the spot before.
    bool PutSpot(const BeamSpot& spot, int columnBefore) const;

    struct Sample {
        int Slice = 0;
        bool InWindow = false;
        double Away = 0; ///< millimetres along the surface from the probe; negative inside it
    };

    CAScanEvaluator m_ascans;
    EchoPath m_path;
    EchoCurve m_curve;
    CScanVolume& m_volume;
    FloorMapLayers& m_layers;
    LevelScale m_scale;
    EchoSearch m_search;
    std::vector<Sample> m_samples;
    std::vector<float> m_perCurve; ///< where no standard level raises the A-scan
    bool m_floorMap, m_attenuation, m_onCurve, m_swivels = false;
};
