#pragma once

#include "model/channel/param_id.h"
#include "signal/display_mode.h"

// The modes of a channel by name. Files and the instrument know them by their numbers.

enum class FreezeMode { Live, Frozen, PeakHold };

/// The items of Param::DACMode.
enum class DacMode { Off, Curve, Tcg, Recording, Dgs };

/// Whether there is a finished curve that echoes are rated against.
constexpr bool RatesAgainstCurve(DacMode mode) {
    return mode == DacMode::Curve || mode == DacMode::Dgs;
}

/// What a channel asks of its screen with MessageId::DacRequest.
enum class DacRequest { ExtendedViewChanged = 1, PreparePoint, ReleaseLock, TellNearEcho };

/// The item of Param::PulseWidth that has no width, and so no shape.
inline constexpr int SpikePulse = 1;

/// The items of Param::MeasMode: the point of an echo that is measured.
enum class MeasuringMode { Flank, Peak, FlankFirstPeak, FirstPeak };

/// The items of Param::MeasValue: of gate A, of gate B, between the two, and against the curve.
// clang-format off
enum class ReadoutKind {
    Off,
    TimeA, SoundPathA, DepthA, SurfaceDistanceA, LevelA, HeightA,
    TimeB, SoundPathB, DepthB, SurfaceDistanceB, LevelB, HeightB,
    TimeBetween, SoundPathBetween, DepthBetween, SurfaceDistanceBetween, LevelBetween,
    CurveLevelA, CurveLevelB, Aws,
};
// clang-format on

/// The list parameter whose items an enum names.
template <class Items>
inline constexpr Param ParamOf = Param::None;
template <>
inline constexpr Param ParamOf<DisplayMode> = Param::Display;
template <>
inline constexpr Param ParamOf<DacMode> = Param::DACMode;
template <>
inline constexpr Param ParamOf<MeasuringMode> = Param::MeasMode;
template <>
inline constexpr Param ParamOf<ReadoutKind> = Param::MeasValue;

template <class Items>
concept ListItem = ParamOf<Items>
!= Param::None;

/// An item as the value of its parameter.
constexpr float ValueOf(ListItem auto item) {
    return float(int(item));
}
