#pragma once

#include "model/channel/pulrec_param.h"

/// What the definition of a parameter depends on besides its row in the table.
struct ParamContext {
    bool Inches = false;
    int HardwareType = 0;
    float USVelocity = 0;
    float TopFrequency = 0; ///< MHz; where the spectrum ends
    float GateWidthMax = 0;
};

/// What Range can be at a sound velocity: least and most.
std::pair<float, float> RangeLimits(float velocity, bool inches);

/// Least and most that a stored number can be without being damage: wider than the limits in any
/// unit and of any instrument, and narrow enough for every count of samples to fit an int.
std::pair<float, float> BelievableLimits(Param param);

/// All parameters, in the order in which they are defined: later ones depend on earlier ones.
std::span<const Param> ParamDefinitionOrder();

/// The definition of a parameter.
CPulrecParamDesc DescribeParam(Param param, const ParamContext& context);
