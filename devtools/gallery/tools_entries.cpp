#include "devtools/gallery/gallery.h"
#include "tools/filter_dialog.h"
#include "tools/palette_editor.h"

static QWidget* MakePaletteEditor() {
    static CColorRepresentation colors{.NumOfColors = 24, .OriginColor = 12, .Interval = 10};
    return new CDLG_CustomColor(colors, {.Distances = DistanceScale{5, 30}});
}

static QWidget* MakeFilterDialog() {
    return new CDLG_FilterSet(
        {{.Table = ScanColorTable(PaletteRainbow, {}), .Distances = DistanceScale{5, 30}},
         {.Level = 200, .MinDistance = 8, .MaxDistance = 22}});
}

static const GalleryTable toolsEntries{
    {"filter", MakeFilterDialog},
    {"palette-editor", MakePaletteEditor},
    {"palette-selection", [] { return new CDLG_ColorPaletteSelection; }},
};
