#pragma once

#include "model/length_unit.h"

#include <QString>

/// The settings store's key in which the set-ups of one unit wait while the other one is chosen.
QString WaitingSetups(LengthUnit unit);
