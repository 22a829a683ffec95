#include "devtools/gallery/gallery.h"
#include "devtools/samples/sample_unit.h"
#include "devtools/samples/strips_samples.h"
#include "model/preferences.h"
#include "views/strips/fft/recorded_fdb.h"
#include "views/strips/fft/recorded_fft.h"
#include "views/strips/multi/recorded_multi_ascan.h"
#include "views/strips/screen/strip_edit_dialog.h"

template <class Screen>
static QWidget* ShowStrips(const StripSample& sample, bool vertical) {
    const QScopedValueRollback orientation(GetAppPreferences().StripsOrientation, int(vertical));
    const auto unit = UseSampleUnit(sample.Imperial);
    auto inspection = Record(sample);
    if (inspection->Vertical)
        inspection->Vertical = vertical;
    else if (!sample.Imperial)
        inspection->Defects = inspection->DetectDefects();
    for (Strip& strip : inspection->Strips)
        strip.Cursor = strip.PositionOf(250);
    Strip& last = inspection->Strips.back();
    last.Measurement = {last.PositionOf(220), last.PositionOf(280)};
    auto* screen = new Screen;
    screen->SetInspection(std::move(inspection));
    return screen;
}

static QWidget* ShowSpectra() {
    auto inspection = EvaluateSpectra(*Record(FdbScanSample()));
    inspection->Spectra().Cursor = 125;
    inspection->Range = {40, 60, 150};
    auto* screen = new CDLG_FFTStripPP;
    screen->SetInput(std::move(inspection), FdbScanSample().FileName);
    return screen;
}

static QWidget* ShowStripEdit() {
    StripSample sample = PlateStrips();
    sample.Length = 50;
    std::shared_ptr inspection = Record(sample);
    auto* dialog =
        new CDLG_StripEdit(MakeStripEditRecord(*inspection, 1), inspection->Strips[1].Settings());
    QObject::connect(dialog, &QObject::destroyed, [inspection] {}); // which keeps the settings
    return dialog;
}

static const GalleryTable stripEntries{
    {"strips", [] { return ShowStrips<CDLG_MultiStripPP>(PlateStrips(), false); }},
    {"strips-edit", ShowStripEdit},
    {"strips-fdb", [] { return ShowStrips<CDLG_FDBScanPP>(FdbScanSample(), false); }},
    {"strips-fdb-vertical", [] { return ShowStrips<CDLG_FDBScanPP>(FdbScanSample(), true); }},
    {"strips-fft", ShowSpectra},
    {"strips-fft-large", ShowSpectra, GalleryEntry::LargeScreen},
    {"strips-views", [] { return ShowStrips<CDLG_MultiAScanPP>(MultiAScanSample(), false); }},
    {"strips-views-vertical",
     [] { return ShowStrips<CDLG_MultiAScanPP>(MultiAScanSample(), true); }},
    {"strips-views-large", [] { return ShowStrips<CDLG_MultiAScanPP>(MultiAScanSample(), true); },
     GalleryEntry::LargeScreen},
    {"strips-weld-large", [] { return ShowStrips<CDLG_MultiStripPP>(WeldStrips(), false); },
     GalleryEntry::LargeScreen},
};
