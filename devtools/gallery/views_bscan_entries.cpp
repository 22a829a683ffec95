#include "devtools/gallery/gallery.h"
#include "devtools/gallery/opened_screen.h"
#include "devtools/samples/sample_inspections.h"
#include "views/bscan/bscan_defect_list.h"
#include "views/bscan/bscan_file.h"
#include "views/bscan/bscan_report.h"
#include "views/bscan/recorded_bscan.h"
#include "views/scan/defects/line_scan_defects.h"

#include <QTemporaryDir>

/// The first of the sample inspections, as the file that an operator opens.
static QString SampleFile() {
    static const QTemporaryDir folder;
    const SampleInspection& sample = SampleInspections().front();
    const QString path = folder.filePath(sample.FileName);
    CPulrec channel;
    const auto scan = Record(sample, channel);
    JobContext context;
    PrepareSave(*scan, path)(context);
    return path;
}

static QWidget* OpenSample() {
    return OpenedScreen<CBScanPPDlg>({.Path = SampleFile()});
}

/// The dialog alone, over a screen that is never seen.
static QWidget* OpenSampleDefects() {
    auto* screen = new QWidget;
    screen->resize(800, 600);
    auto* view = new CBScanCtrl(screen);
    const auto parts = [view] { return BScanReportParts(*view); };
    auto* dialog = new CDLG_LineScanDefects(*view, {BScanDefectListKind(), parts, {}, {}, {}});
    QObject::connect(dialog, &QObject::destroyed, screen, &QObject::deleteLater);
    JobContext context;
    const QString path = WriteSampleDefectList(SampleFile());
    dialog->ShowList(LoadDefectList(path, BScanDefectListKind(), context), FileState(path));
    view->SelectDefect(3);
    return dialog;
}

static QWidget* MakeControl() {
    JobContext context;
    auto* scan = new CBScanCtrl;
    scan->resize(620, 220);
    scan->SetData(OpenInspection(SampleFile(), context).Data);
    scan->Data()->Cursors = {100, 450, 40, 90, 360, -1, -1};
    return scan;
}

static const GalleryTable bscanEntries{
    {"bscan", MakeControl},
    {"bscan-defects", OpenSampleDefects},
    {"bscan-post-processing", OpenSample},
    {"bscan-post-processing-large", OpenSample, GalleryEntry::LargeScreen},
};
