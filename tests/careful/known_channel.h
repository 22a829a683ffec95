#pragma once

#include "careful/probe_diagram.h"
#include "careful/truth.h"
#include "careful/walk.h"
#include "model/channel/pulrec.h"
#include "setup/pulser/button_states.h"

#include <map>
#include <memory>

/// What an operator keeps an eye on in a channel.
struct KnownSetting {
    enum class Kind { Plain, Length, Velocity, PerLength };
    Param Id;
    const char* Name;
    Kind What = Kind::Plain;
};
/// No parameters, but set all the same: whether a gate has a gain of its own, the pulse rate is
/// locked, and the second A-scan has the standard level or the logarithmic trace; which gate fills
/// the display (1 for A, 2 for B), and whether spectra are shown in dB.
constexpr Param OwnGainA = Param(300), OwnGainB = Param(301), PrfLock = Param(302),
                StandardLevel = Param(303), LogarithmicTrace = Param(304), ViewedGate = Param(305),
                SpectrumInDecibels = Param(306);

std::span<const KnownSetting> KnownSettings();
const KnownSetting* SettingCalled(const QString& name);

struct Notes;

/// Where a curve of his lies; microseconds.
struct CurvePlace {
    std::optional<double> Surface;    ///< from the pulse to the one that it counts from now
    std::optional<double> EchoBehind; ///< the interface gate's echo; none was found yet
    /// Where it was made without that gate, and lies whenever that is off.
    std::optional<double> WithoutGate = {};

    /// The gate has looked for its echo.
    void Follow(const Finding& echo);
};
/// One in dB/mm, which begins at full height at depth 0, wherever that lies.
struct SlopeNotes {
    double LossPerMillimetre = 0; ///< dB
    double Gain = 0;
};
/// One from the diagram of a probe's maker, with what he had set before.
struct DgsNotes {
    ProbeDiagram Diagram;
    CurvePlace Place; ///< behind the probe's delay line; what he calls depth 0 later moves nothing
    double Gain = 0;  ///< that it gave
    std::shared_ptr<const Notes> Before; ///< none once the curve has become an ordinary one
};

/// What belongs to one set-up, as the operator has it in his head or in his notes of a file.
struct Notes {
    std::map<Param, float> Set;
    /// Of a mode that has ended, or a file that was saved in one: what it hid, and what it shows
    /// instead now. Either is right, but not what another set-up had.
    struct Alternatives {
        float Before, InItsPlace;
    };
    std::map<Param, Alternatives> Hidden;
    std::optional<double> LastSurface; ///< that the interface gate found; microseconds
    std::optional<CurvePlace> Curve;   ///< recorded through the first echoes of the back wall
    std::optional<SlopeNotes> Slope;
    std::optional<DgsNotes> Dgs;
    double Raised = 0;          ///< dB by which echoes have risen over the recorded curve
    std::optional<double> Lock; ///< as many of them as go when he unlocks it
};

/// The specimen, and where the probe stands on it, or stood when the trace was taken.
struct Sight {
    CSpecimen::Shape Plate = {};
    double Place = 20;               ///< millimetres
    bool IsBlurred = false;          ///< the trace has echoes of other places or other water, too
    bool KnowsPulse = false;         ///< it has an echo of the pulse that he has set
    std::optional<double> Gain = {}; ///< dB when the trace was taken, if it isn't that of now
};

/// A channel and the operator who knows it. He looks whether all that he has set is still so, and
/// works out by himself what its readouts have to say of his specimen.
class KnownChannel {
public:
    explicit KnownChannel(const CPulrec& channel) : m_channel(&channel) {}

    Notes Known;

    float Shown(Param param) const;
    int Choice(Param param) const { return m_channel->GetParamInt(param); }
    /// As he has set it, in millimetres, m/s or whatever the parameter has.
    double Real(Param param) const;
    double Unit() const { return m_channel->InInches() ? 25.4 : 1; } ///< millimetres
    /// In which the parameter is shown.
    double UnitOf(Param param) const;

    /// Whether a mode, a view or a limit shows something else there for a while.
    bool IsHidden(Param param) const;
    /// He has just changed it, to what he sees.
    void Note(Param param) { Note(param, Shown(param)); }
    void Note(Param param, float value);
    void ReadAnew();
    void LearnWhatAppears();
    /// The curve of the diagram has become an ordinary one, and what the diagram had switched off
    /// is back.
    void KeepDiagramAsCurve();
    /// For a file: it doesn't hold what modes hide.
    Notes NotesForFile() const;

    bool SeesEcho(const Sight& sight) const; ///< anywhere on the screen

    /// What the interface gate finds, and where the curve lies by that. After each step.
    void FollowSurface(const Sight& sight);

    std::optional<Fault> CompareSettings(const QString& after) const;
    /// `compared` counts the echoes that had to be read.
    std::optional<Fault> CompareReadouts(const Sight& sight, int& compared) const;

private:
    bool HasOwnGain(bool gateA) const; ///< while the gate is on
    struct GateLook;
    std::optional<GateLook> LookInto(bool a, const View& screen, double surface,
                                     const Sight& sight) const;
    double Read(const GateLook& look, ReadoutKind ofA, ReadoutKind ofB) const;
    Fault FalseReadout(const GateLook& look, const char* what, double read, double right) const;
    std::optional<Fault> ComparePlace(const GateLook& look) const;
    std::optional<Fault> CompareHeight(const GateLook& look) const;
    std::optional<Fault> CompareAlarm(const GateLook& look) const;
    std::optional<Fault> CompareBoth(const GateLook& a, const GateLook& b) const;
    std::optional<Fault> CompareFrequency(const Sight& sight, int& compared) const;
    struct CurveLook;
    std::optional<CurveLook> LookAtCurve(const GateLook& look) const;
    View CurrentView() const;
    Finding FindSurface(const Sight& sight) const;

    const CPulrec* m_channel;
};
