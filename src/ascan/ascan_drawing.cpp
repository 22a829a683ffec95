#include "ascan/ascan_drawing.h"

#include "foundation/round.h"
#include "model/channel/param_id.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cmath>

int AScanRows::Row(DisplayMode displayMode, float value) const {
    constexpr double TopAmplitude = 199;
    const double number = value;
    const auto rows = [](double height) {
        constexpr double FarOutside = 1e6;
        return RoundToInt(std::clamp(height, -FarOutside, FarOutside));
    };
    switch (displayMode) {
    case DisplayMode::RF:
        return Centre - rows((number - MiddleOrdinate) / RfFullHeight * Half);
    case DisplayMode::Spectrum:
        return Bottom - rows(number / TopAmplitude * Bottom);
    default:
        return Bottom - rows(number / TopOrdinate * Full);
    }
}

float GateLevelOf(int percent, DisplayMode displayMode) {
    const float level = float(percent) / 100;
    return displayMode == DisplayMode::RF ? (level + 1) / 2 : level;
}

int GatePercentOf(float level, DisplayMode displayMode) {
    return RoundToInt(displayMode == DisplayMode::RF ? level * 200 - 100 : level * 100);
}

double LogarithmicLevel(double percent, double gainDb) {
    constexpr double Floor = 110;    // dB of gain at which 1 % stands on the bottom
    constexpr double Silence = 1e-6; // stands below it at any gain
    return Floor - gainDb + 20 * std::log10(std::max(percent, Silence));
}
