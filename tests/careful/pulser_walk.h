#pragma once

#include "careful/answers.h"
#include "careful/known_channel.h"
#include "careful/pulser_hands.h"
#include "careful/saved_set_ups.h"

#include <QTemporaryDir>

/// An operator at the pulser/receiver screen, on a plate that he knows. He remembers what he has
/// set, for each kind of scan and in each file, and looks after each step whether it is still so
/// and whether the screen reads what it has to.
class PulserWalk {
public:
    static std::span<const Habit> Habits();

    explicit PulserWalk(const LiveCase& live);
    ~PulserWalk();

    /// Nothing when the step could not be done, or all is right after it. After a fault he reads
    /// the screen anew, and goes on from there.
    std::optional<Fault> Take(const Step& step);
    int StepsTaken() const { return m_taken; }
    /// How often an echo had to be read, and was.
    int EchoesRead() const { return m_compared; }
    const std::map<int, SavedSetUp>& Files() const { return m_files; }

private:
    struct Screen;
    static constexpr int Patience = 40'000; ///< a busy machine is no silent instrument

    void Connect(int hardwareType);
    void Enter(int kind);
    bool Leave();
    bool Do(const Step& step);
    bool Type(Param param, double value);
    bool Save(int number);
    bool Open(int number);
    bool Listen(int records);
    bool Measure(int echo);
    double PathOfEcho(int echo) const;
    bool Calibrate();
    bool PressFreeze();
    bool GoToFreezeMode(FreezeMode wanted);
    bool MeasureSize(bool stay);

    bool GoToDacMode(DacMode mode);
    bool RecordCurve();
    bool LockCurve(double raise);
    bool DrawSlope(double lossPerMillimetre);
    bool RaiseSlope(double decibels);
    bool DrawBesideCurve(double decibels);
    bool SetUpByDiagram(int probe);
    bool EndDgs(bool keepCurve);

    CPulrec& Channel() const { return GetActivePulrec(); }
    int Choice(Param param) const { return m_channel.Choice(param); }
    double Real(Param param) const { return m_channel.Real(param); }
    void Note(const Step& step);
    void FollowTrace(const Step& step, FreezeMode before);
    std::optional<Fault> CompareCalibration() const;
    std::optional<Fault> Look(const Step& step);

    QTemporaryDir m_folder;
    AppHouse m_house;
    KeyRouter m_router{qApp};
    const LiveCase m_case;
    int m_generation;
    std::optional<ConnectedInstrument> m_instrument;
    Answers m_answers;
    std::unique_ptr<Screen> m_screen;
    std::optional<PulserHands> m_hands;

    KnownChannel m_channel;
    Sight m_sight;
    Sight m_traced; ///< what the trace shows, which may stand still
    int m_kind = 0;
    using SetUp = std::pair<int, LengthUnit>;
    struct Left {
        Notes Inside;
        Sight Traced;
    };
    std::map<SetUp, Left> m_setUps;
    std::map<int, SavedSetUp> m_files;
    int m_taken = 0, m_compared = 0;
    std::map<Param, float> m_shown; ///< when he last told what he sees
};
