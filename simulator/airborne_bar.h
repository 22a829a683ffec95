#pragma once

#include <QByteArray>

/// Two microphones on a bar, and two sources of sound on the probe, one behind the other.
struct AirborneBar {
    double Base = 100;     ///< between the microphones, millimetres
    double Velocity = 343; ///< of sound in air, m/s
    double Angle = 0;      ///< by which the probe is swivelled, degrees
    bool Behind = false;   ///< the probe looks away from the microphones
    bool Lost = false;

    /// The positioning fields of a data message. The first source is `along` the bar from the
    /// second microphone, and `away` from it.
    QByteArray Fields(double along, double away) const;
};
