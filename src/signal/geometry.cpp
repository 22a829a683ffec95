#include "signal/geometry.h"

#include "foundation/round.h"

#include <algorithm>
#include <cmath>

namespace {

/// One unit below the nearest single. Readouts are compared with those of the instrument, which
/// counts with single precision and this value.
constexpr float Pi = 3.1415925F;

float Sin(float angle) {
    return float(std::sin(double(angle)));
}
float Cos(float angle) {
    return float(std::cos(double(angle)));
}
float Root(float value) {
    return float(std::sqrt(std::max(0.0, double(value))));
}
int Truncated(float value) {
    return RoundToInt(std::trunc(value));
}
float Radians(float degrees) {
    return degrees * Pi / 180;
}

/// The leg in which a sound path ends, from 0.
int LegIndex(const CurvatureState& leg, float soundPath) {
    return leg.LegLength > 0 ? RoundToInt(std::floor(soundPath / leg.LegLength)) : 0;
}

/// On the way back from the inner wall distances count from the leg's far, outer end.
bool IsWayBack(const CurvatureState& leg, int index) {
    return leg.ReachesInnerWall && index % 2 != 0;
}
float FromOuterEnd(const CurvatureState& leg, int index, float soundPath) {
    return IsWayBack(leg, index) ? (float(index) + 1) * leg.LegLength - soundPath
                                 : soundPath - float(index) * leg.LegLength;
}

/// The angle at the tube's centre between a leg's outer end and a point on the leg. It exceeds
/// 90 degrees on long chords, so it takes both coordinates.
float AngleAtCentre(const TestPiece& piece, float fromOuterEnd) {
    const float theta = Radians(piece.Angle);
    const float along = Sin(theta) * fromOuterEnd;
    const float towardsOuterEnd = piece.Diameter / 2 - Cos(theta) * fromOuterEnd;
    return float(std::atan2(double(along), double(towardsOuterEnd)));
}

} // namespace

int DisplayWindow::SampleCount() const {
    // In single precision and this order, like the instrument.
    return Velocity > 0 ? Truncated(Range * 1000 * 2 / Velocity * SamplesPerMicrosecond) : 0;
}

AScanLayout LayOutAScan(int displaySamples, int interfaceSamples, int maxShown) {
    AScanLayout layout;
    layout.Samples = displaySamples + interfaceSamples;
    layout.Shown = std::min(displaySamples, maxShown);
    if (displaySamples <= 0)
        return layout;
    const float ratio = float(interfaceSamples) / float(displaySamples);
    int interfacePoints = std::max(1, int(ratio * float(layout.Shown)));
    layout.Shortened = layout.Shown + interfacePoints > AScanLayout::MaxPoints;
    if (layout.Shortened) {
        const float share = float(interfaceSamples) / float(layout.Samples);
        interfacePoints = int(share * AScanLayout::MaxPoints);
        layout.Shown = AScanLayout::MaxPoints - interfacePoints;
    }
    layout.Requested = layout.Shown + interfacePoints;
    return layout;
}

bool InterfacePartFits(float microseconds, int displaySamples, int maxShown) {
    if (displaySamples <= 0)
        return false;
    const int shown = std::min(displaySamples, maxShown);
    const float ratio =
        float(Truncated(microseconds * SamplesPerMicrosecond)) / float(displaySamples);
    return int(ratio * float(shown)) <= shown;
}

CurvatureState ComputeLeg(const TestPiece& piece) {
    const float theta = Radians(piece.Angle);
    CurvatureState leg;
    if (piece.Shape != TestPiece::Form::Tube) {
        leg.LegLength = piece.Thickness / Cos(theta);
        return leg;
    }
    const float radius = piece.Diameter / 2;
    const float innerRadius = radius - piece.Thickness;
    // How close the beam would come to the centre decides whether it meets the bore.
    if (piece.Thickness > (1 - Sin(theta)) * radius) {
        leg.SkipAngle = Pi - 2 * theta;
        leg.LegLength = Root(piece.Diameter * piece.Diameter / 2 * (1 - Cos(leg.SkipAngle)));
        return leg;
    }
    leg.ReachesInnerWall = true;
    if (RoundToInt(piece.Angle) == 0) {
        leg.LegLength = piece.Thickness;
        return leg;
    }
    const double sine = std::min(1.0, double(radius * Sin(theta) / innerRadius));
    leg.SkipAngle = float(std::asin(sine)) - theta;
    leg.LegLength = innerRadius * Sin(leg.SkipAngle) / Sin(theta);
    return leg;
}

float BeamDepth(const TestPiece& piece, const CurvatureState& leg, float soundPath) {
    if (RoundToInt(piece.Angle) == 0)
        return soundPath;
    const float cosine = Cos(Radians(piece.Angle));
    if (piece.Shape == TestPiece::Form::Solid)
        return cosine * soundPath;
    const int index = LegIndex(leg, soundPath);
    if (piece.Shape == TestPiece::Form::Plate) {
        const float depth = cosine * soundPath - piece.Thickness * float(index);
        return index % 2 == 0 ? depth : piece.Thickness - depth;
    }
    const float radius = piece.Diameter / 2;
    const float x = FromOuterEnd(leg, index, soundPath);
    return radius - Root(radius * radius + x * x - 2 * radius * x * cosine);
}

float BeamSurfaceDistance(const TestPiece& piece, const CurvatureState& leg, float soundPath) {
    if (RoundToInt(piece.Angle) == 0)
        return 0;
    if (piece.Shape != TestPiece::Form::Tube)
        return Sin(Radians(piece.Angle)) * soundPath;
    const int index = LegIndex(leg, soundPath);
    const float inLeg = AngleAtCentre(piece, FromOuterEnd(leg, index, soundPath));
    const float angle =
        leg.SkipAngle * float(index) + (IsWayBack(leg, index) ? leg.SkipAngle - inLeg : inLeg);
    const float arc = piece.Diameter / 2 * angle;
    const float circumference = piece.Diameter * Pi;
    return circumference > 0 ? arc - std::floor(arc / circumference) * circumference : arc;
}
