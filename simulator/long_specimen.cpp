#include "simulator/long_specimen.h"

CSpecimen::Shape LongPlate() {
    CSpecimen::Shape plate;
    plate.Length = 5000;
    plate.PocketPosition = 2900;
    plate.PocketHalfWidth = 260;
    plate.PocketDepth = 5.2;
    plate.Inclusions.clear();
    for (int i = 0; i < 9; ++i)
        plate.Inclusions.push_back({300.0 + 510 * i, 3.0 + i % 4 * 1.5, 15.0 + i % 3 * 12, 0.4});
    return plate;
}
