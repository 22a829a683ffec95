#pragma once

/// The bits of a channel mask: what a kind of scan needs of its channel before it can begin.
namespace Needs {
enum : unsigned {
    GateAInRange = 0x1, ///< switched on and inside the displayed range
    FullWave = 0x2,
    NoSpectrum = 0x4,
    NoLogDisplay = 0x8,
    StraightBeam = 0x10,
    GateAWidth = 0x20,
    RFDisplay = 0x40,
    ProbeSignal = 0x80, ///< the microphones hear where the probe is
    GateAInRangeIfOn = 0x100,
    NoAngledStandardLevel = 0x200,
    NoStandardLevel = 0x400,
    Motor = 0x800, ///< the controller and its client
    NoInterfaceGate = 0x1000,
    NoGateView = 0x2000,
    Spectrum = 0x4000,
    SurfaceInAScans = 0x8000, ///< behind water they tell depths only together with its echo
};
} // namespace Needs
