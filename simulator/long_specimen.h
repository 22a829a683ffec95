#pragma once

#include "simulator/specimen.h"

/// A long plate in the bottom of a tank: corrosion in its middle, and laminations every half metre.
CSpecimen::Shape LongPlate();
