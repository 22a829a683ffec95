#include "devtools/gallery/gallery.h"
#include "devtools/gallery/opened_screen.h"
#include "devtools/samples/tofd_samples.h"
#include "setup/tofd_base_dialog.h"
#include "views/tofd/screen/display_dialog.h"
#include "views/tofd/screen/probe_dialog.h"
#include "views/tofd/screen/recorded_tofd.h"
#include "views/tofd/screen/zoom_dialog.h"

#include <QTemporaryDir>

/// The first sample, with its crack measured.
static CTOFDPPDlg* OpenWeld() {
    static const QTemporaryDir folder;
    static const QString path = WriteTofdSample(TofdSamples().front(), folder.path());
    auto* screen = OpenedScreen<CTOFDPPDlg>({.Path = path});
    screen->Scan().AddMeasurement({238, 75}, {238, 92});
    screen->Scan().AddMeasurement({202, 75}, {275, 75});
    return screen;
}

static QWidget* OpenWeldWithAScan() {
    CTOFDPPDlg* screen = OpenWeld();
    screen->Scan().Change([](TofdData& scan) { scan.SetVerticalZoom(2); });
    screen->Scan().SelectColumn(220);
    return screen;
}

static QWidget* OpenZoomWindow() {
    const std::unique_ptr<CTOFDPPDlg> screen(OpenWeld());
    const QImage part = screen->Scan().Data()->Picture().copy(170, 50, 140, 70);
    return new CTofdZoomDlg({part, "92.7 mm", "168.5 mm", "13.1µs", "15.9µs"}, nullptr);
}

static const GalleryTable tofdEntries{
    {"tofd-base", [] { return new CDLG_TOFDBaseParam(1); }},
    {"tofd-display", [] { return new CTFDDisplay({.ShowRectified = true}); }},
    {"tofd-post-processing", OpenWeld},
    {"tofd-post-processing-large", OpenWeldWithAScan, GalleryEntry::LargeScreen},
    {"tofd-probe-settings",
     [] {
         return new CTOFDSettings({5920, 4, 80}, false);
     }},
    {"tofd-zoom", OpenZoomWindow},
};
