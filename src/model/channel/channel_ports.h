#pragma once

#include "foundation/messages.h"

#include <cstdint>
#include <span>

class CPulrecParam;

// What a channel tells to things that it does not know. Each may be missing.

/// The alarm lamps of the gates.
class IAlarmOutput {
public:
    virtual ~IAlarmOutput() = default;
    virtual void SetState(bool gateA, bool gateB) = 0;
};

/// A view that draws the raw traces itself while the spectrum or the logarithmic display is on.
class ITraceImage {
public:
    virtual ~ITraceImage() = default;
    virtual void DrawTrace(std::span<const int16_t> first, std::span<const int16_t> second,
                           float gain, int reject, bool logarithmic) = 0;
};

/// The control that shows one parameter of the current page.
class IParamSlot {
public:
    virtual ~IParamSlot() = default;
    /// Null for an empty slot.
    virtual void SetParam(CPulrecParam* param) = 0;
    /// Who hears of the parameter's changes while it is shown here.
    virtual TargetRef NotifyTarget() = 0;
};
