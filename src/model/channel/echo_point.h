#pragma once

#include "signal/gate_evaluation.h"

/// The points of an echo that can be measured.
enum class EchoPoint { None, Flank, FirstPeak, Peak };

/// The point that Param::MeasMode chooses, for times and lengths or for amplitudes.
constexpr EchoPoint MeasuringPoint(int measMode, bool ofAmplitude) {
    switch (measMode) {
    case 0:
        return ofAmplitude ? EchoPoint::Peak : EchoPoint::Flank;
    case 1:
        return EchoPoint::Peak;
    case 2:
        return ofAmplitude ? EchoPoint::FirstPeak : EchoPoint::Flank;
    case 3:
        return EchoPoint::FirstPeak;
    default:
        return EchoPoint::None;
    }
}

struct EchoPointValues {
    float Pos = -1, Amp = -1, Time = -1;
};

constexpr EchoPointValues At(const CAScanGateResult& gate, EchoPoint point) {
    switch (point) {
    case EchoPoint::Flank:
        return {gate.FlankPos, gate.FlankAmp, gate.FlankTime};
    case EchoPoint::FirstPeak:
        return {gate.FirstPeakPos, gate.FirstPeakAmp, gate.FirstPeakTime};
    case EchoPoint::Peak:
        return {gate.PeakPos, gate.PeakAmp, gate.PeakTime};
    case EchoPoint::None:
        break;
    }
    return {};
}

constexpr bool HasFlank(const CAScanGateResult& gate) {
    return gate.FlankPos > -0.001F;
}
