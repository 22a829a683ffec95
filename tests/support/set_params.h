#pragma once

#include "model/channel/pulrec.h"

#include <initializer_list>
#include <utility>

/// Gives the parameters their values, one after the other.
inline void Set(CPulrec& channel, std::initializer_list<std::pair<Param, float>> values) {
    for (const auto& [param, value] : values)
        channel.SetParamValue(param, value);
}
