#pragma once

#include <cstdint>
#include <span>

/// What real probes, receivers, scanners and motors do and perfect ones don't. Each simulated
/// instrument has its own; a new one has none. See AllHabits for the words.
struct Habits {
    // Of probe and receiver. Levels are percent of the screen at 30 dB.
    double Probe = 0;
    double Cycles = 1;
    double Rise = 0;
    double Shape = 2;
    double Ringing = 0;
    double Surface = 0;
    double Inverted = 0;
    double Noise = 0;
    double ZeroLine = 0;
    double Clipping = 0;
    double Sides = 0;
    // Of older hardware behind water
    double AtFlank = 0;
    double NoEchoFound = 0;
    double GateInFront = 0;
    // Of the records and what comes with them
    double EncoderJitter = 0;
    double ChosenStands = 0;
    double CountsAnew = 0;
    double ZeroDelay = 0;
    double ClockJitter = 0;
    double Twice = 0;
    double Swapped = 0;
    double MoreSamples = 0;
    double Mute = 0;
    double SettingsDelay = 0;
    double SlowAveraging = 0;
    double SilentAtEnd = 0;
    double Keeps = 0;
    double ReadyDelay = 0;
    double OnlyAskedFor = 0;
    double GateWithRange = 0;
    // Of the microphones
    double Outliers = 0;
    double Unheard = 0;
    double Deaf = 0;
    double Repeated = 0;
    // Of the motor and its client
    double StepDelay = 0;
    double StuckAt = 0;
    double Aside = 0;

    /// Whether it is the turn of something that happens with each n-th record; never if n is 0.
    static bool IsTurn(double n, uint64_t record) { return n >= 1 && record % uint64_t(n) == 0; }
};

/// A fast generator that starts anywhere (splitmix64). Triangular, -1 to 1.
struct Noise {
    uint64_t State;
    float operator()() {
        uint64_t z = State += 0x9E3779B97F4A7C15u;
        z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9u;
        z = (z ^ z >> 27) * 0x94D049BB133111EBu;
        z ^= z >> 31;
        return (float(z & 0xFFFFFF) + float(z >> 40)) / 0x1000000 - 1;
    }
};

struct HabitInfo {
    const char* Name;
    double Habits::*Value;
    const char* Effect;
};
std::span<const HabitInfo> AllHabits();
