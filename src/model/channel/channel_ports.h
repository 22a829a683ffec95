#pragma once

#include <cstdint>
#include <span>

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
                           double sampleScale, float gain, int reject, bool logarithmic) = 0;
};

/// Shows the parameters of the current page, and follows them.
class IPageView {
public:
    virtual ~IPageView() = default;
    /// These slots of the page, `end` not among them, may hold other parameters now.
    virtual void ShowSlots(int first, int end) = 0;
};
