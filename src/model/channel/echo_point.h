#pragma once

#include "model/channel/modes.h"
#include "signal/gate_evaluation.h"

/// The points of an echo that can be measured.
enum class EchoPoint { None, Flank, FirstPeak, Peak };

/// The point that Param::MeasMode chooses, for times and lengths or for amplitudes.
constexpr EchoPoint MeasuringPoint(MeasuringMode mode, bool ofAmplitude) {
    switch (mode) {
    case MeasuringMode::Flank:
        return ofAmplitude ? EchoPoint::Peak : EchoPoint::Flank;
    case MeasuringMode::Peak:
        return EchoPoint::Peak;
    case MeasuringMode::FlankFirstPeak:
        return ofAmplitude ? EchoPoint::FirstPeak : EchoPoint::Flank;
    case MeasuringMode::FirstPeak:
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
