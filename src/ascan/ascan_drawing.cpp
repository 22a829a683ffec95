#include "ascan/ascan_drawing.h"

#include "foundation/round.h"
#include "model/channel/param_id.h"

#include <algorithm>
#include <cmath>

int AScanRows::Row(int displayMode, float value) const {
    constexpr double ZeroLine = 511, FullHeight = 256, TopOrdinate = 1023, TopAmplitude = 199;
    switch (displayMode) {
    case DisplayRF:
        return Centre - RoundToInt((value - ZeroLine) / FullHeight * Half);
    case DisplaySpectrum:
        return Bottom - RoundToInt(value / TopAmplitude * Bottom);
    default:
        return Bottom - RoundToInt(value / TopOrdinate * Full);
    }
}

float GateLevelOf(int percent, int displayMode) {
    const float level = float(percent) / 100;
    return displayMode == DisplayRF ? (level + 1) / 2 : level;
}

int GatePercentOf(float level, int displayMode) {
    return RoundToInt(displayMode == DisplayRF ? level * 200 - 100 : level * 100);
}

double LogarithmicLevel(double percent, double gainDb) {
    constexpr double Floor = 110;    // dB of gain at which 1 % stands on the bottom
    constexpr double Silence = 1e-6; // stands below it at any gain
    return Floor - gainDb + 20 * std::log10(std::max(percent, Silence));
}
