#pragma once

#include "devtools/tour/operator.h"
#include "model/channel/channel_list.h"
#include "model/channel/pulrec.h"

using ChannelValues = std::vector<std::pair<Param, float>>;

/// Gate A over all depths of the simulated patch.
inline const ChannelValues ForThePatch = {
    {Param::USVelocity, 5920}, {Param::Range, 25},  {Param::Gain, 30},      {Param::aSwitch, 1},
    {Param::aStart, 2},        {Param::aWidth, 11}, {Param::aThreshold, 15}};

/// Of the active channel, without the many clicks that it would take.
inline void ChangeParams(const ChannelValues& values) {
    Operator::Ask([&] {
        for (const auto& [param, value] : values)
            GetActivePulrec().ChangeParamValue(param, value);
    });
}
