#include "views/cscan/screen/cscan_coloring.h"

#include "tools/palette_editor.h"
#include "views/cscan/cscan_readouts.h"

bool ChooseColoring(int entry, const CScanData& scan, CColorRepresentation& colors,
                    QWidget* owner) {
    if (entry < ScanPaletteCount) {
        colors.ColorPaletteNum = entry;
        return false;
    }
    const PaletteBar::Content scale = ColorScaleOf(scan);
    const PaletteEditorInput input{.Mode = scale.Mode,
                                   .Distances =
                                       scan.View.DistanceMap ? scale.Distances : std::nullopt,
                                   .Cap100 = scale.Cap100};
    CColorRepresentation edited = colors;
    if (CDLG_CustomColor(edited, input, owner).DoModal() != IDOK)
        return false;
    const auto limitsOf = [](const CColorRepresentation& of) {
        return std::array{of.MinDB, of.MaxDB, of.MinDBDAC, of.MaxDBDAC};
    };
    return limitsOf(std::exchange(colors, edited)) != limitsOf(edited);
}
