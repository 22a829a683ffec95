#include "model/channel/pulrec.h"

#include <algorithm>
#include <cmath>

static constexpr Param ComparedParams[] = {
    Param::Gain,        Param::Range,      Param::Reject,  Param::DisplayDelay, Param::USVelocity,
    Param::PulserMode,  Param::PulseShape, Param::PRF,     Param::Damping,      Param::PulseWidth,
    Param::FiringLevel, Param::aSwitch,    Param::aStart,  Param::aThreshold,   Param::aWidth,
    Param::AGain,       Param::Filter,     Param::Display, Param::Frequency,    Param::bSwitch,
    Param::bStart,      Param::bThreshold, Param::bWidth,  Param::BGain,        Param::AlarmLogicA,
    Param::AlarmLogicB, Param::DACMode,    Param::Curve1,  Param::Curve2,       Param::Curve3,
    Param::DACPoints,   Param::ProbeDelay, Param::Angle,   Param::MeasMode,
};

bool CPulrec::HasSameSettings(const CPulrec& other) const {
    const auto agrees = [&](Param param) {
        constexpr float Tolerance = 0.01F;
        return std::abs(GetParamFloat(param) - other.GetParamFloat(param)) <= Tolerance;
    };
    return std::ranges::all_of(ComparedParams, agrees) &&
           (GetDisplayMode() != DisplayMode::Spectrum ||
            (agrees(Param::HighFFT) && agrees(Param::LowFFT)));
}

bool CPulrec::HasIeSampleMismatch(const CAScan& scan) const {
    constexpr int FirstGenerationWithIt = 2;
    return CurrentInstrument().HardwareGeneration >= FirstGenerationWithIt &&
           FollowsInterfaceEcho() && !ExpectedAScan().Allows(scan.SampleCount());
}
