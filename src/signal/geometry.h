#pragma once

#include <cstdlib>

inline constexpr float SamplesPerMicrosecond = 80; ///< at the instrument's rate

/// The stretch of time and sound path that the screen shows. Positions on it are fractions, from
/// 0 at its start to 1 at its end. Without range or velocity everything lies at its start.
struct DisplayWindow {
    float Delay = 0;    ///< microseconds at its start
    float Range = 0;    ///< sound path, in the length unit
    float Velocity = 0; ///< metres per second; with inches, inches per millisecond

    /// The sound path of a round trip that takes this time, and the reverse.
    double PathOfTime(double time) const { return time * Velocity / 2000; }
    double TimeOfPath(double path) const { return Velocity > 0 ? path * 2000 / Velocity : 0; }
    double Duration() const { return TimeOfPath(Range); }
    double End() const { return Delay + Duration(); }
    double TimeAt(double fraction) const { return Delay + fraction * Duration(); }
    double FractionAt(double time) const {
        return Range > 0 ? PathOfTime(time - Delay) / Range : 0;
    }
    /// The samples that the instrument takes meanwhile.
    int SampleCount() const;
    bool operator==(const DisplayWindow&) const = default;
};

/// How long an A-scan is. The stretch before the display in which the instrument looks for the
/// interface echo comes first, thinned out like the display itself.
struct AScanLayout {
    static constexpr int MaxPoints = 4000;

    int Samples = 0;        ///< at the instrument's rate
    int Shown = 0;          ///< points of the display
    int Requested = 0;      ///< points of both parts
    bool Shortened = false; ///< the display gave up points, so that both parts fit MaxPoints

    /// Whether an A-scan of so many points can have both parts. Where all samples come, an
    /// instrument may count one more or fewer.
    bool Allows(int points) const {
        const int slack = Requested >= Samples - 1 ? 1 : 0;
        return points > Shown && std::abs(points - Requested) <= slack;
    }
};
/// Both counts are at the instrument's rate; the display has at most `maxShown` points.
AScanLayout LayOutAScan(int displaySamples, int interfaceSamples, int maxShown);
/// Whether an interface part of this length gets no more points than the display.
bool InterfacePartFits(float microseconds, int displaySamples, int maxShown);

/// What an angle beam runs in, scanned from its (outer) surface.
struct TestPiece {
    enum class Form {
        Solid, ///< without a back wall
        Plate,
        Tube, ///< or a bar
    };
    Form Shape = Form::Solid;
    float Angle = 0; ///< of the beam to the surface's normal, degrees
    float Thickness = 0;
    float Diameter = 0; ///< outer
};

/// One leg of the beam: the way from wall to wall.
struct CurvatureState {
    float LegLength = 0;
    float SkipAngle = 0;           ///< radians at the centre of the tube
    bool ReachesInnerWall = false; ///< else each leg is a whole chord of the outer circle
};
/// For a plate or a tube.
CurvatureState ComputeLeg(const TestPiece& piece);

/// Where the beam is after a sound path: below the surface, and along the surface from the
/// probe's index point; on a tube within one turn.
float BeamDepth(const TestPiece& piece, const CurvatureState& leg, float soundPath);
float BeamSurfaceDistance(const TestPiece& piece, const CurvatureState& leg, float soundPath);
