#include "simulator/habits.h"

std::span<const HabitInfo> AllHabits() {
    static constexpr HabitInfo all[] = {
        {"probe", &Habits::Probe,
         "1 to 6: one whose echoes were computed; then cycles, rise, shape and ringing are its "
         "own"},
        {"cycles", &Habits::Cycles, "the length of an echo between its half heights; 1 to 3"},
        {"rise", &Habits::Rise, "cycles from an echo's half height to its crest; 0: half of them"},
        {"shape", &Habits::Shape,
         "of an echo's hill: 2 a bell, 4 flat on top, 1 pointed and dying away slowly"},
        {"ringing", &Habits::Ringing, "microseconds in which the surface behind water rings out"},
        {"inverted", &Habits::Inverted, "1: echoes from within have the other sign than a surface"},
        {"noise", &Habits::Noise, "the strongest, in % of the screen at 30 dB"},
        {"zeroline", &Habits::ZeroLine, "where the traces' zero line is, in % of that screen"},
        {"clipping", &Habits::Clipping, "the receiver clips here, in % of that screen; 0: nowhere"},
        {"sides", &Habits::Sides,
         "1: of the two traces one holds the highest samples, the other the lowest, by their sign"},
        {"flank", &Habits::AtFlank,
         "1: older hardware begins its traces at the surface's flank, not at its crest"},
        {"nobit", &Habits::NoEchoFound, "1: older hardware never says that it found a surface"},
        {"infront", &Habits::GateInFront,
         "1: older hardware puts the interface gate's samples in front, too, as newer does"},
        {"jitter", &Habits::EncoderJitter, "mm by which the encoders waver"},
        {"clock", &Habits::ClockJitter, "microseconds by which the records' times waver"},
        {"twice", &Habits::Twice, "each n-th record comes twice"},
        {"swapped", &Habits::Swapped, "each n-th record comes before the one that it follows"},
        {"samples", &Habits::MoreSamples,
         "so many more than a short range should have; -1: one fewer"},
        {"settings", &Habits::SettingsDelay, "ms until a new setting is in force"},
        {"ends", &Habits::SilentAtEnd,
         "1: no records come from the end of a calibration to the beginning of the next"},
        {"keeps", &Habits::Keeps, "1: after a lost connection it goes on as it was told before"},
        {"outliers", &Habits::Outliers, "mm by which a microphone is wrong in each tenth record"},
        {"unheard", &Habits::Unheard, "each n-th record is without the probe's sound"},
        {"deaf", &Habits::Deaf, "only each n-th record has the times to the second microphone"},
        {"repeated", &Habits::Repeated,
         "the microphones listen anew for each n-th record; the others repeat what they heard"},
        {"late", &Habits::StepDelay, "ms by which the motor's client tells its steps late"},
        {"stuck", &Habits::StuckAt, "the motor's client stops for good behind this step"},
        {"aside", &Habits::Aside, "mm by which the motor tells a place beside the true one"},
    };
    return all;
}
