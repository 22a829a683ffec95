#include "model/channel/pulrec.h"

namespace {

TestPiece DescribePiece(const CPulrec& channel) {
    TestPiece piece;
    if (channel.GetParamInt(Param::UseDiameter) != 0)
        piece.Shape = TestPiece::Form::Tube;
    else if (channel.GetParamInt(Param::UseThickness) != 0)
        piece.Shape = TestPiece::Form::Plate;
    piece.Angle = channel.GetParamFloat(Param::Angle);
    piece.Thickness = channel.GetParamFloat(Param::Thickness);
    piece.Diameter = channel.GetParamFloat(Param::Diameter);
    return piece;
}

} // namespace

void CPulrec::SetUseDiameter(bool on) {
    At(Param::UseDiameter).ForceValue(on); // a recording's switches are disabled
    Settle();
    UpdateCurvature();
}

void CPulrec::SetUseThickness(bool on) {
    At(Param::UseThickness).TakeOwnValue(on);
    if (!on)
        At(Param::UseDiameter).ForceValue(0);
    Settle();
    UpdateCurvature();
}

void CPulrec::UpdateCurvature() {
    const TestPiece piece = DescribePiece(*this);
    if (piece.Shape != TestPiece::Form::Solid)
        Curvature = ComputeLeg(piece);
}

float CPulrec::GetDepth(float soundPath) const {
    return BeamDepth(DescribePiece(*this), Curvature, soundPath);
}

float CPulrec::GetSurfaceDistance(float soundPath) const {
    return BeamSurfaceDistance(DescribePiece(*this), Curvature, soundPath);
}
