#pragma once

#include "model/channel/pulrec.h"

/// A parameter with its value: `{Param::Gain, 40}`, or just `DacMode::Tcg`.
struct Setting {
    Setting(Param id, float value) : Id(id), Value(value) {}
    Setting(ListItem auto item) : Id(ParamOf<decltype(item)>), Value(ValueOf(item)) {}

    Param Id;
    float Value;
};

/// Puts the values into the channel, without what would follow from the operator's change.
inline void Set(CPulrec& channel, const std::vector<Setting>& settings) {
    for (const auto& [param, value] : settings) {
        channel.SetParamValue(param, value);
        channel.Settle();
    }
}

/// How far the curves beside the DAC lie from it, also while none is drawn.
inline std::array<float, 3> CurveOffsets(const CPulrec& channel) {
    using enum Param;
    return {channel.At(Curve1).OwnValue(), channel.At(Curve2).OwnValue(),
            channel.At(Curve3).OwnValue()};
}
