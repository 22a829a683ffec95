#pragma once

#include "foundation/inch.h"
#include "foundation/registry.h"
#include "model/length_unit.h"
#include "signal/airborne.h"

#include <optional>

class CPulrec;

// What the C-scans keep in the settings store beside their set-up records.

/// The calibration of the airborne positioning. A value that is missing or impossible has its
/// default.
CPositionCalc LoadPositionCalc();
void SavePositionCalc(const CPositionCalc& calc);

/// Hand-held and motorised scans each remember whether they map amplitudes or distances.
enum class MapOf { XY, MotorXY };
bool LoadAmplitudeMapChoice(MapOf scan);
void SaveAmplitudeMapChoice(MapOf scan, bool amplitudes);

/// Whether the channel has a curve for a map over DAC. The choice of such a map waits for one.
bool CanNormalizeToDac(const CPulrec& channel, bool floorMap);

/// Nothing where none was ever saved.
std::optional<double> LoadMotorZPosition();
void SaveMotorZPosition(double position);

/// Millimetres in one of the unit.
inline constexpr double UnitFactor(LengthUnit unit) {
    return MillimetresPerUnit(unit == LengthUnit::Inches);
}

/// A key below the program's own.
CRegistry SetupKey(const char* name);
/// Of a value that is stored as text; 0 for a text that is no number of a sensible size.
std::optional<double> ReadNumberText(const CRegistry& key, const char* name);
