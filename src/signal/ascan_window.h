#pragma once

#include "signal/geometry.h"

// The instrument sends one wide A-scan, and each view shows a window of it.

/// Where a window lies among the samples of the wide A-scan. It may reach beyond either end.
struct SampleWindow {
    int Start = 0;
    int Count = 0;

    bool LiesInside(int wideSamples) const { return Start >= 0 && Count <= wideSamples - Start; }
    bool operator==(const SampleWindow&) const = default;
};

/// `wideSamples`: the length of the very A-scan that is cut. A window is never longer than that,
/// and empty only when that is.
SampleWindow CutWindow(const DisplayWindow& wide, int wideSamples, const DisplayWindow& view);

/// How far a view's delay and range may go, each while the other stays.
struct WindowLimits {
    float MinDelay = 0, MaxDelay = 0, MaxRange = 0;
};

/// Held to them, a window that lies inside the wide one stays as it is; another one is moved there,
/// and shortened only when it is longer than the wide one.
WindowLimits LimitWindow(const DisplayWindow& wide, const DisplayWindow& view);

/// The samples that the instrument is asked for: all that it takes, up to 1600.
int WideSampleCount(const DisplayWindow& wide);
