#include "views/cscan/cscan_filter.h"

#include <algorithm>

int CScanFilter::CutOn(const CColorRepresentation& colors, ColorMode mode) const {
    return CutAtAmplitude(colors, mode, Weakest[size_t(mode)]);
}

CScanDepthWindow CScanFilter::DepthsIn(const CScanDepthWindow& gate) const {
    const CScanDepthWindow shown{std::clamp(Depths.Start, gate.Start, gate.End),
                                 std::clamp(Depths.End, gate.Start, gate.End)};
    return shown.Start < shown.End ? shown : gate;
}

void CScanFilter::SetCut(int cut, const CColorRepresentation& colors, ColorMode mode) {
    if (cut != CutOn(colors, mode))
        Weakest[size_t(mode)] = cut < NoFilterCut ? AmplitudeAtCut(colors, mode, cut) : Lowest;
}

void CScanFilter::SetDepths(const CScanDepthWindow& depths, const CScanDepthWindow& gate) {
    const CScanDepthWindow before = Depths, shown = DepthsIn(gate);
    if (depths == shown)
        return;
    const auto isEnd = [](float depth, float end) { return std::abs(depth - end) < 0.01F; };
    Depths = {isEnd(depths.Start, gate.Start) ? Lowest : depths.Start,
              isEnd(depths.End, gate.End) ? Highest : depths.End};
    if (depths.Start == shown.Start && before.Start < depths.End)
        Depths.Start = before.Start;
    if (depths.End == shown.End && before.End > depths.Start)
        Depths.End = before.End;
}

void CScanFilter::TakeOver(const CScanFilter& other, ColorMode mode) {
    Weakest[size_t(mode)] = other.Weakest[size_t(mode)];
    Depths = other.Depths;
}
