#include "simulator/airborne_bar.h"

#include "simulator/wire.h"

#include <cmath>
#include <numbers>

QByteArray AirborneBar::Fields(double along, double away) const {
    constexpr double microphoneRadius = 4.2, sourceGap = 30;
    const auto time = [&](double x, double y) { // in 0.1 microseconds
        return int32_t(std::lround((std::hypot(x, y) - 2 * microphoneRadius) * 10000 / Velocity));
    };
    const double turn = Angle * std::numbers::pi / 180;
    Packer fields;
    fields << int32_t(!Lost) << int16_t(Lost ? -1 : 0) << int32_t(3);
    for (const double gap : {0.0, Behind ? -sourceGap : sourceGap}) {
        const double x = along - gap * std::sin(turn), y = away + gap * std::cos(turn);
        fields << time(Base - x, y) << time(x, y);
    }
    return fields.Bytes;
}
