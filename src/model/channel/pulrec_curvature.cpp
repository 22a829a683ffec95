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

/// A tube has a wall. A flat test piece is then again as thick, or as endless, as it was set.
void CPulrec::SetUseDiameter(bool on) {
    CPulrecParam &thickness = At(Param::Thickness), &usesThickness = At(Param::UseThickness);
    At(Param::Diameter).Enable(on);
    At(Param::UseDiameter).ForceValue(on); // a recording's switches are disabled
    if (on) {
        usesThickness.Cover(1);
        thickness.SetMax(GetParamFloat(Param::Diameter) / 2);
    } else {
        usesThickness.Uncover();
        thickness.SetMax(InInches() ? 20 : 500);
    }
    thickness.Enable(usesThickness.GetValue() != 0);
    UpdateCurvature();
}

void CPulrec::SetUseThickness(bool on) {
    At(Param::UseThickness).Uncover(); // it is chosen anew
    At(Param::UseThickness).ForceValue(on);
    At(Param::Thickness).Enable(on);
    At(Param::Diameter).Enable(on && GetParamInt(Param::UseDiameter) != 0);
    if (on)
        UpdateCurvature();
    else
        SetUseDiameter(false);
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
