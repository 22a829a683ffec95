#pragma once

#include "careful/answers.h"
#include "careful/truth.h"
#include "careful/walk.h"
#include "pulser/pulser_test_support.h"
#include "support/live_case.h"

#include <QTemporaryDir>

#include <map>
#include <set>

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

private:
    struct Screen;
    /// What belongs to one set-up, as he has it in his head or in his notes.
    struct Memory {
        std::map<Param, float> Set;
        /// Of a file that was saved in a mode: what the mode hid then, and what it shows instead
        /// now. When the mode ends, either is right, but not what another set-up had.
        struct Alternatives {
            float Before, InItsPlace;
        };
        std::map<Param, Alternatives> Hidden;
        /// What he knows of the curve that he has recorded, in microseconds.
        struct CurvePlace {
            std::optional<double> Surface;    ///< from the pulse to the one that it counts from now
            std::optional<double> EchoBehind; ///< the interface gate's echo; none was found yet
        } Curve;
    };

    void Enter(const QString& kind);
    void Leave();
    bool Do(const Step& step);
    bool Type(Param param, double value);
    bool StepOn(Param param, bool up);
    bool Press(PulserButton button);
    CParamControl* Find(Param param);
    bool Save(int number);
    bool Open(int number);
    bool RecordCurve();
    bool Listen(int records);

    float Shown(Param param) const;
    int Choice(Param param) const { return Channel().GetParamInt(param); }
    CPulrec& Channel() const;
    double Unit() const { return m_case.Imperial ? 25.4 : 1; }
    /// In millimetres, m/s or whatever the parameter has.
    double Real(Param param) const;

    bool IsHidden(Param param) const;
    void ReadAnew();
    void Note(const Step& step);
    std::optional<Fault> Look(const Step& step);
    std::optional<Fault> CompareSettings(const Step& step) const;
    std::optional<Fault> CompareReadouts();
    std::optional<Fault> CompareGate(int gate, const View& view, double surface);
    void LearnWhatAppears();
    View CurrentView() const;
    Finding InterfaceEcho() const;
    void FollowCurve();
    double LevelOfCurve(double time) const;

    const LiveCase m_case;
    QTemporaryDir m_folder;
    AppHouse m_house;
    KeyRouter m_router{qApp};
    ConnectedInstrument m_instrument;
    Answers m_answers;
    std::unique_ptr<Screen> m_screen;

    CSpecimen::Shape m_plate;
    double m_place = 20; ///< of the probe

    QString m_kind;
    Memory m_memory;
    std::map<QString, Memory> m_kinds;
    std::map<int, Memory> m_files;
    int m_taken = 0, m_compared = 0;
    std::map<Param, float> m_shown; ///< when he last told what he sees
};
