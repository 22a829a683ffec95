#include "views/cscan/live/floor_readouts.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "foundation/value_texts.h"
#include "model/cscan_store.h"

std::array<FloorReadout, 3> FloorReadouts(const CFloorMapSettings& setup, LengthUnit unit,
                                          const std::optional<ProbePosition>& position) {
    const bool inches = unit == LengthUnit::Inches;
    const auto readout = [&](Text name, const QString& value, bool valid) {
        return FloorReadout{u' ' + LangText(name) + u' ' +
                                (position ? value : QStringLiteral("---")),
                            position && valid};
    };
    const auto length = [&](double millimetres) { // the sum makes 0 of -0
        const double value = RoundToDecimals(millimetres / UnitFactor(unit), inches) + 0.0;
        return QString::asprintf(inches ? "%4.1f" : "%3.0f", value) + LengthUnitText(inches);
    };
    const ProbePosition at = position.value_or(ProbePosition());
    const double fromZeroLine = (setup.MicrophonesBehind() ? 1 : -1) * BeyondZeroLine(setup, at);
    const double halfLane = inches ? 2 * MillimetresPerInch : 50;
    const int swivel = std::abs(at.Angle);
    return {readout(Text::PosX, length(-fromZeroLine), std::abs(fromZeroLine) < halfLane),
            readout(Text::PosY, length(at.Y), at.Y >= 0 && at.Y < setup.base * UnitFactor(unit)),
            setup.ProbeSwiveling
                ? readout(Text::AngleValue, QString::number(at.Angle) + LangText(Text::Degree),
                          swivel >= setup.minAngle && swivel <= setup.maxAngle)
                : FloorReadout()};
}
