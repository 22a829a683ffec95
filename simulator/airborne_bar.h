#pragma once

#include "simulator/habits.h"
#include "simulator/hand.h"

#include <QByteArray>

/// Two microphones on a bar, and two sources of sound on the probe, one behind the other.
struct AirborneBar {
    enum class Signal {
        Received,
        Lost,     ///< status 0 and code -1
        NoStatus, ///< the records say nothing of the microphones
        BadCode,  ///< status 1, but code -1
        NoTimes,  ///< a good status, and travel times of 0
    };

    double Base = 100;     ///< between the microphones, millimetres
    double Velocity = 343; ///< of sound in air, m/s
    double Diameter = 0;   ///< of the pipe above which it stands; 0 on a plate
    bool Behind = false;   ///< the probe looks away from the microphones
    int Sources = 2;       ///< whose times are told: none, those of the first, or all
    Signal State = Signal::Received;

    /// The positioning fields of a data message. The first source is `Along` the bar from the
    /// second microphone, on a pipe as an arc from the point under it.
    QByteArray Fields(const ProbePose& now, const Habits& habits);

private:
    uint64_t m_told = 0; ///< how often
    struct {
        ProbePose Probe;
        uint64_t Number = 0;
    } m_heard; ///< last
};
