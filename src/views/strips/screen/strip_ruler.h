#pragma once

#include "ui/ruler.h"
#include "views/strips/strip_geometry.h"

/// The positions of what a geometry has in sight, in the unit of the scan. It has to be as long as
/// the view.
class StripRuler : public CCTL_LengthRuler {
    Q_OBJECT
public:
    using CCTL_LengthRuler::CCTL_LengthRuler;

    static int ThicknessFor(bool vertical) { return vertical ? 70 : 30; }
    /// From one label to the next, when this length is in sight.
    static float TickStep(float shownLength, bool imperial);

    void Show(const StripGeometry& geometry, bool imperial);

protected:
    QString FormatLabel(double value) const override;
};
