#include "model/channel/format_extras.h"

#include "foundation/round.h"
#include "model/channel/channel_fields.h"

#include <algorithm>

// ---- Texts behind parameters

static QString HardwareTypeText(std::optional<int> type) {
    return type ? QString::number(*type) : QString();
}

static std::optional<int> HardwareTypeFrom(const QString& text) {
    bool isNumber = false;
    const int type = text.toInt(&isNumber);
    return isNumber ? std::optional(type) : std::nullopt;
}

static QString SurfaceText(const std::optional<SurfaceEcho>& surface) {
    return surface ? QString::number(double(surface->Peak)) : QString();
}

static std::optional<SurfaceEcho> SurfaceFrom(const QString& text) {
    bool isNumber = false;
    const float peak = text.section(u' ', 0, 0).toFloat(&isNumber); // earlier versions tell more
    return isNumber && std::isfinite(peak) ? std::optional(SurfaceEcho{Bounded(peak)})
                                           : std::nullopt;
}

QString Remarks::TextOf(Param param) const {
    switch (param) {
    case Param::Gain:
        return HardwareTypeText(HardwareType);
    case Param::Display:
        return RestingGate ? QString::number(*RestingGate) : QString();
    case Param::ProbeDelay:
        return SurfaceText(Surface);
    case Param::DacCurve:
        return HardwareTypeText(HardwareTypeOfTemplate);
    case Param::TransLoss:
        return DgsChoice;
    default:
        return {};
    }
}

void Remarks::Take(Param param, const QString& text) {
    if (param == Param::Gain)
        HardwareType = HardwareTypeFrom(text);
    else if (param == Param::Display && !text.isEmpty())
        RestingGate = text.toInt();
    else if (param == Param::ProbeDelay)
        Surface = SurfaceFrom(text);
    else if (param == Param::DacCurve)
        HardwareTypeOfTemplate = HardwareTypeFrom(text);
    else if (param == Param::TransLoss)
        DgsChoice = text;
}

bool IsStoredBeside(Param param, const CPulrec* channel) {
    using enum Param;
    if (param == DisplayDelay || param == Range) // the wide window may have no room for them
        return channel && channel->InWideWindow;
    return std::ranges::count(GateThresholds, param) || param == LowFFT || param == HighFFT ||
           param == PulseShape || param == IEActive || param == aSwitch || param == bSwitch ||
           param == Reject;
}

// ---- Levels of DAC points. That of the first one tells the surface in steps below 0, that of the
// second one whether the curve was made without the interface gate, or stays behind that surface,
// which may lie at 0. An earlier version marked such a curve in the first one, and had its shift in
// the second one.

static constexpr double SurfaceStep = 0.02; ///< microseconds
static constexpr int16_t WithoutGate = -1, BehindSurface = -2;

void StoreAnchor(const CurveAnchor& anchor, std::span<DacPoint> recorded) {
    const int steps = RoundToInt(double(anchor.Surface.value_or(0)) / SurfaceStep);
    if (!recorded.empty()) {
        const bool isKnown = steps > -WithoutGate && steps <= INT16_MAX;
        recorded[0].Level = isKnown ? int16_t(-steps) : std::max(recorded[0].Level, int16_t());
    }
    if (recorded.size() > 1)
        recorded[1].Level = anchor.MadeWithoutGate ? WithoutGate
                            : anchor.Surface       ? BehindSurface
                                                   : int16_t();
}

std::optional<CurveAnchor> StoredAnchor(std::span<const DacPoint> recorded) {
    if (recorded.empty() || recorded[0].Level == WithoutGate)
        return {};
    CurveAnchor anchor{.MadeWithoutGate = recorded.size() > 1 && recorded[1].Level == WithoutGate};
    const bool hasSurface =
        recorded[0].Level < 0 || (recorded.size() > 1 && recorded[1].Level == BehindSurface);
    if (hasSurface)
        anchor.Surface = float(std::max(-recorded[0].Level, 0) * SurfaceStep);
    return hasSurface || anchor.MadeWithoutGate ? std::optional(anchor) : std::nullopt;
}

double FormerShift(std::span<const DacPoint> recorded) {
    const bool isMarked = recorded.size() > 1 && recorded[0].Level == WithoutGate;
    return isMarked ? recorded[1].Level * SurfaceStep : 0;
}
