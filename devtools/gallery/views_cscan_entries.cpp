#include "devtools/gallery/gallery.h"
#include "devtools/gallery/opened_screen.h"
#include "devtools/samples/cscan_samples.h"
#include "foundation/language.h"
#include "ui/message_box.h"
#include "views/cscan/screen/polygon_dialog.h"
#include "views/cscan/screen/recorded_cscan.h"
#include "views/cscan/screen/roi_edit.h"
#include "views/cscan/volume/view_3d_dialog.h"

#include <QTemporaryDir>

template <CScanSampleId Id>
static QWidget* OpenCScanSample() {
    static const QTemporaryDir folder;
    const CScanSample& sample = CScanSampleOf(Id);
    return OpenedScreen<CDLGT_CScanPP>(
        {.Path = WriteCScanSample(sample, folder.path()), .Kind = sample.Kind()});
}

static QWidget* MakeRoiEditor() {
    const std::shared_ptr scan = Record(CScanSampleOf(CScanSampleId::Flat));
    auto* dialog = new CDLG_ROIEdit(scan->Channel(), *scan->AScanAt({1, 1}), scan->RecordedGate);
    QObject::connect(dialog, &QObject::destroyed, [scan] {}); // its channel lives as long
    return dialog;
}

static QWidget* MakePolygonWindow() {
    const auto scan = Record(CScanSampleOf(CScanSampleId::Flat));
    scan->View.DistanceMap = true;
    CCTLT_CScan plan;
    plan.resize(570, 541);
    plan.SetData(scan.get());
    const QRect picture = plan.Geometry().Plan;
    CScanArea area = *ComputeAreaMeasurement(*scan, picture.size(), QRect(60, 30, 260, 170));
    area.polygonImage = plan.CreateSnapshotBitmap().copy(area.box.translated(picture.topLeft()));
    return new CDLG_Polygon(area);
}

static QWidget* Make3DView() {
    if (!CCTL_3DViewer::IsAvailable()) {
        auto* notice = new CDLG_MessageBox;
        notice->SetContent({.Text = LangText(Text::NoOpenGl), .Button1 = LangText(Text::Ok)});
        return notice;
    }
    const auto scan = Record(CScanSampleOf(CScanSampleId::Flat));
    return new CDLG_3DView({*BuildVolumeFaces(scan->Volume(), VolumeRange::Whole(scan->Grid())),
                            ScanColorTable(PaletteRainbow, {}), true},
                           {});
}

static const GalleryTable cscanEntries{
    {"cscan-post-processing", OpenCScanSample<CScanSampleId::Flat>},
    {"cscan-post-processing-attenuation", OpenCScanSample<CScanSampleId::Attenuation>},
    {"cscan-post-processing-floor-map", OpenCScanSample<CScanSampleId::FloorMap>},
    {"cscan-post-processing-large", OpenCScanSample<CScanSampleId::Motorised>,
     GalleryEntry::LargeScreen},
    {"cscan-roi", MakeRoiEditor},
    {"cscan-polygon", MakePolygonWindow},
    {"cscan-3d", Make3DView},
};
