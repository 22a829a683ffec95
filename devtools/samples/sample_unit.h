#pragma once

#include "model/preferences.h"

#include <QScopedValueRollback>

/// While the result lives, new channels are made in this unit.
[[nodiscard]] inline QScopedValueRollback<LengthUnit> UseSampleUnit(bool imperial) {
    return QScopedValueRollback(GetAppPreferences().MeasUnit,
                                imperial ? LengthUnit::Inches : LengthUnit::Millimetres);
}
