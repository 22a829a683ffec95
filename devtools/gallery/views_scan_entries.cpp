#include "devtools/gallery/gallery.h"
#include "model/preferences.h"
#include "views/scan/defects/defect_edit.h"
#include "views/scan/defects/defects_table.h"
#include "views/scan/defects/defects_table_dialog.h"
#include "views/scan/defects/detection_limit_dialog.h"
#include "views/scan/segment_colors_dialog.h"

namespace {

DefectMap& SampleDefects() {
    static DefectMap defects;
    defects.clear();
    for (int i = 0; i < 5; ++i) {
        const auto n = float(i);
        AddDefect(defects, {42 + i, 42 + 60 * n, 58.5F + 63 * n, DefectStatuses[i % 3], 0b101,
                            3.5F + n, 82 - 9 * n, 61 - 7 * n, 8.4F - n, 5.1F - n, 2.2F - n,
                            -0.7F - n, 47 + 60 * n, 64 + 63 * n});
    }
    return defects;
}

template <DefectTableKind Kind>
QWidget* DefectsTableOf() {
    auto* table = new CCTL_DefectsTable;
    table->resize(780, 160);
    table->SetupColumns(ColumnsOf(Kind, false));
    table->SetDefects(SampleDefects());
    return table;
}

/// As beside strips that run from top to bottom, and for a scan that runs backwards.
QWidget* DefectEditOf(bool tall) {
    auto& orientation = GetAppPreferences().StripsOrientation;
    const auto before = std::exchange(orientation, tall);
    auto* panel = new CCTL_DefectEdit;
    orientation = before;
    DefectMap& defects = SampleDefects();
    if (tall)
        defects[1].Start = -42, defects[1].End = -58;
    panel->SetUp(defects, {.ScanLength = 400,
                           .NegativeDirection = tall,
                           .ActiveChannels = {true, true, true, false}});
    panel->resize(panel->sizeHint());
    panel->setAutoFillBackground(true);
    panel->ShowDefect(1);
    return panel;
}

const GalleryTable scanEntries{
    {"defects-table", []() -> QWidget* { return new CDLG_DefectsTable(SampleDefects(), false); }},
    {"defects-table-echo", DefectsTableOf<DefectTableKind::Echo>},
    {"defects-table-echo-dac", DefectsTableOf<DefectTableKind::EchoOverDac>},
    {"defects-table-angled", DefectsTableOf<DefectTableKind::AngledEcho>},
    {"defects-table-angled-dac", DefectsTableOf<DefectTableKind::AngledEchoOverDac>},
    {"defect-edit", [] { return DefectEditOf(false); }},
    {"defect-edit-tall-negative", [] { return DefectEditOf(true); }},
    {"defects-thickness-limit", [] { return new CDLG_ThicknessLimitSetup(2, 13, false); }},
    {"defects-gate-offset", [] { return new CDLG_GateOffset; }},
    {"segment-colors", [] { return new CDLG_SegmentColorsManager; }},
};

} // namespace
