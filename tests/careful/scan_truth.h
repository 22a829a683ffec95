#pragma once

#include "careful/truth.h"
#include "careful/walk.h"

#include <optional>
#include <vector>

/// Where only one half wave is measured, it may be half as high as the other.
inline constexpr double OneHalfWave = 0.5;

/// With what a scan measures; millimetres, microseconds, percent, dB.
struct ScanSettings {
    View Shown = {};
    bool FollowsSurface = false; ///< by the interface gate
    Gate Search = {};            ///< in which it is looked for
    double ProbeDelay = 0;
    double Angle = 0; ///< of the beam; degrees
    double GateStart = 0, GateWidth = 0, Threshold = 20;
    std::optional<double> GateGain = {}; ///< of its own; dB
    bool AtFlank = false;                ///< of the echo, else at its peak
    bool OnlyGate = false;               ///< it fills the display
    double Kept = 1;                     ///< of an echo's height, at worst

    /// What gate A finds behind so much water.
    Finding Measure(const CSpecimen& plate, double along, double across, double& surface) const;
    /// How high the highest echo of the gate is, in percent of the screen or of KnownCurveAt.
    /// Nothing where that isn't plain.
    std::optional<double> HighestIn(const CSpecimen& plate, double along, double across,
                                    bool overCurve) const;

private:
    /// What is shown of the echoes and searched; moved behind their surface.
    Finding FindSurface(const std::vector<CSpecimen::Echo>& echoes, View& view, Gate& gate) const;
};

/// Where the probe went, and behind how much water. It may stand.
struct Leg {
    double From = 0, To = 0, Water = 0, Across = 0;
    bool Stands = false; ///< where it had been before
};

/// A place of a scan, whose A-scans lie up to `Reach` beside its middle.
struct Cell {
    double Along = 0, Across = 0, Reach = 0;
    /// The probe was put there; else it passed by, and nobody knows just where A-scans were taken.
    bool WasPut = false;
};

/// What a cell may show.
struct CellTruth {
    bool IsCertain = false;
    std::optional<double> Least = {}, Most = {}; ///< depths; none where no echo may be
    double Height = 0;                           ///< of the echo that has the least; percent
    const Leg* Taken = nullptr;                  ///< the last one that was put there
};
/// In each cell the smallest depth wins.
CellTruth TruthOf(const Cell& cell, const std::vector<Leg>& way, const ScanSettings& settings,
                  const CSpecimen::Shape& plate);

/// A DAC curve that he has recorded: its height after so many millimetres, in percent at 30 dB.
constexpr double KnownCurveAt(double path) {
    return 80 - 3 * path;
}

/// What was recorded, as he knows it.
struct Recording {
    QString Kind;                            ///< for what he says of it
    CSpecimen::Shape Plate;                  ///< without its water
    std::vector<ScanSettings> Settings = {}; ///< of each channel
    std::vector<double> ProbeOffsets = {};   ///< of each channel, in millimetres
    std::vector<Leg> Way = {};
    bool HasCurve = false;      ///< KnownCurveAt
    double WayFactor = 1;       ///< between places on the specimen and those of the scan
    double Sample = 0;          ///< millimetres
    bool AlwaysAtFlank = false; ///< whatever point of an echo the channel measures
    /// Where RF is measured, either half wave may be taken; millimetres between them.
    double HalfWave = 0;
};

/// What the program says of a place; millimetres.
struct SeenPlace {
    Cell Where = {};
    std::optional<double> Depth = {};
    size_t Channel = 0;
    std::optional<double> Height = {}; ///< of its highest echo: percent of the screen or the curve
    bool IsOverCurve = false;
    std::optional<double> FirstHeight = {}; ///< of the first one that reaches the threshold
};
/// Whether it is so. `settings`: with which the channel is evaluated.
struct Verdict {
    bool IsCertain = false;
    std::optional<Fault> Wrong = {};
};
Verdict Judge(const SeenPlace& place, const Recording& recording, const ScanSettings& settings);
