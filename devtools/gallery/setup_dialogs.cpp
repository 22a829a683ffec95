#include "devtools/gallery/gallery.h"
#include "devtools/gallery/trace_samples.h"
#include "setup/curve_dialog.h"
#include "setup/file_type_menu.h"
#include "setup/gain_dialog.h"
#include "setup/inspection_data_dialog.h"
#include "setup/instrument_dialog.h"
#include "setup/measurement_tools.h"
#include "setup/param_popup.h"
#include "setup/preference_dialogs.h"
#include "setup/template_manager.h"
#include "setup/two_point_calibration.h"
#include "setup/zero_calibration.h"

namespace {

/// The dialogs only borrow their channel.
CPulrec& DialogsChannel() {
    static BlockChannel block;
    block.Measure();
    return block.Channel;
}

QWidget* MakeAllPopups() {
    auto* sheet = new QWidget;
    sheet->resize(720, 530);
    for (int kind = 0; kind <= int(CParamPopup::Kind::InterfaceEcho); ++kind) {
        auto* popup = new CParamPopup(sheet, DialogsChannel(), CParamPopup::Kind(kind));
        popup->Create();
        popup->move(10 + kind % 3 * 238, 10 + kind / 3 * 170);
    }
    return sheet;
}

QWidget* MakeCalibrationSteps() {
    auto* dialog = new CAutoCalDlg(nullptr, DialogsChannel());
    dialog->SetGateTimes({9.05F, {}}, {13.11F, {}});
    return dialog;
}

QWidget* MakeSecondVelocity() {
    auto* dialog = new CDeltaSDlg(nullptr, DialogsChannel());
    dialog->UpdateResult({25, {}});
    return dialog;
}

} // namespace

static const GalleryTable setupDialogEntries{
    {"setup-calibration", MakeCalibrationSteps},
    {"setup-zero-calibration", [] { return new CZeroCalib(nullptr, DialogsChannel()); }},
    {"setup-calibration-result",
     [] {
         return new CAutoCalDlg2(nullptr, DialogsChannel(), {5920, 5.02F});
     }},
    {"setup-curved-surface", [] { return new CCurveDlg(nullptr, DialogsChannel()); }},
    {"setup-gain", [] { return new CGCDlg({}, CGCDlg::Mode::Gain, DialogsChannel()); }},
    {"setup-fft-log-range", [] { return new CDLG_FFTLog_Settings; }},
    {"setup-strips-orientation", [] { return new CDLG_StripsOrentationSettings; }},
    {"setup-gain-step", [] { return new CDLG_GainStep; }},
    {"setup-increment", [] { return new CIncrementDlg; }},
    {"setup-inspection-data",
     [] {
         return new CInspDataDlg(
             nullptr, {.Name = "Weld 14", .Length = "300 mm", .Seconds = "30", .Averaging = "4"});
     }},
    {"setup-instrument", [] { return new CInstrumentDlg(nullptr, DialogsChannel()); }},
    {"setup-popups", MakeAllPopups},
    {"setup-save-as", [] { return new CDLG_FileTypeMenu; }},
    {"setup-second-velocity", MakeSecondVelocity},
    {"setup-standard-level", [] { return new CDLG_PeakSettings; }},
    {"setup-template", [] { return new CDLG_TemplateManager(nullptr, DialogsChannel()); }},
    {"setup-time-of-flight", [] { return new CDLG_TOFSettings; }},
    {"setup-tools", [] { return new CMeasDialog(nullptr, DialogsChannel()); }},
};
