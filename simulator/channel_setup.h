#pragma once

#include "simulator/specimen.h"

#include <array>
#include <optional>

/// What the program told the simulated instrument about one channel, and what follows from it.
struct ChannelSetup {
    /// Numbers of the parameters that make a difference here.
    enum Param {
        PulseWidth = 2,
        PRF = 3,
        Gain = 4,
        USVelocity = 10,
        Range = 11,
        DisplayDelay = 12,
        Display = 14,
        Averaging = 50,
        TofdMode = 51,
        IEStart = 56,
        IEEnd = 57,
        IEActive = 58,
        IEThreshold = 59,
    };

    ChannelSetup();
    float At(Param param) const { return Params[param]; }
    /// Whether the number of samples can depend on this parameter.
    static bool ShapesTrace(uint32_t param) {
        return param == USVelocity || param == Range || param == Display || param == TofdMode ||
               (param >= IEStart && param <= IEActive);
    }

    /// In a second; several that are averaged may count as one.
    double PulseRate(const Habits& habits) const;
    /// The trace of the display range; with the interface gate on, this hardware generation puts
    /// the gate's samples in front of it.
    PulseSettings Trace(bool gateInFront, const Habits& habits = {}) const;
    /// Microseconds, of the start of a gate view if there is one; none while the gate is off or
    /// finds nothing.
    std::optional<double> FindInterfaceEcho(const std::vector<CSpecimen::Echo>& echoes) const;
    double ViewOffset() const;
    /// The interface gate's threshold, as samples have it.
    double SurfaceLevel() const;

    std::array<float, 64> Params{};
    int16_t AScanLogic = 3; ///< 3: one trace is enough
    bool SendTimes = false; ///< exact times of flight
    bool PRFLocked = false;
    int MultiAScanSamples = 0; ///< one long trace at the full sampling rate; 0 off
    int GateSamples = -1;      ///< length of the interface gate when a gate view sets it
    int ToldGateSamples = -1;  ///< which some take over with the next range
};
