// What leaves the screen of recorded strips: pictures, the report, strips in other views.

#include "foundation/language.h"
#include "report/print_report.h"
#include "ui/display_services.h"
#include "ui/message_box.h"
#include "ui/progress.h"
#include "views/bscan/recorded_bscan.h"
#include "views/strips/fft/recorded_fft.h"
#include "views/strips/output/strip_hand_over.h"
#include "views/strips/output/strip_report.h"
#include "views/strips/screen/recorded_strips.h"
#include "views/tofd/screen/recorded_tofd.h"

void CDLG_MultiStripPP::PrintScan() {
    PrintReport(this, [this](CPrinter& report) {
        StripReportInput input = {FilePath(), m_chart.Geometry().Vertical};
        for (int i = 0; i < std::ssize(m_inspection->Strips); ++i)
            input.AScans.push_back({&m_markers.Panel(i).Pane, m_markers.Panel(i).ShownColumn()});
        WriteStripReport(*m_inspection, input, report);
    });
}

void CDLG_MultiStripPP::SaveStripsImage(ColumnRange range) {
    const std::optional<QString> path =
        ShowSaveFileDialog(this, {.Folder = InspectionFolder(),
                                  .Kinds = {{LangText(Text::BitmapFiles), QStringLiteral("bmp")}},
                                  .Prefix = QStringLiteral("Snap")});
    if (!path)
        return;
    const QImage image = [&] {
        const WaitCursor busy;
        const std::vector<int> strips = m_inspection->VisibleStrips();
        const StripGeometry& geometry = m_chart.Geometry();
        return RenderStripRange(*m_inspection, strips,
                                {geometry, m_chart.StripAt(strips.front()).GetStripThickness()},
                                geometry.ContentOf(range.First), geometry.ContentOf(range.End));
    }();
    TellFailure(this, LangText(Text::ExportFailed), *path, SaveBitmap(image, *path, SaverOf(this)));
}

// --- Other views

/// Map strips and angled PE strips have no view of their own.
bool CDLG_MultiStripPP::CanOpenStripInView(int index) const {
    const Strip& strip = StripAt(index);
    if (strip.SampleCount() == 0)
        return false;
    if (m_kind.OneChannel)
        return strip.Type() == StripType::Fft;
    return strip.Type() == StripType::Tofd ||
           (strip.Type() == StripType::Pe && strip.Settings().GetParamFloat(Param::Angle) == 0);
}

/// False when the view cannot hold the strip.
template <class View>
static bool RunOnInput(QWidget* owner, const CScanPPInput& input, ScanStage folder) {
    View view(owner);
    view.SetUp({.Scan = folder});
    if (const WaitCursor busy; !view.OpenFromInput(input))
        return false;
    view.CentreWindow();
    view.DoModal();
    return true;
}

void CDLG_MultiStripPP::OpenStripInView(int index) {
    if (!CanOpenStripInView(index))
        return;
    const Strip& strip = StripAt(index);
    const CCameraManager::Aside aside(m_camera); // the other view has a camera window of its own
    if (strip.Type() == StripType::Fft) {
        CDLG_FFTStripPP view(this);
        view.SetInput(std::make_unique<FftInspection>(*m_inspection, strip), FilePath());
        view.CentreWindow();
        view.DoModal();
        return;
    }
    const CScanPPInput input = PrepareViewParams(*m_inspection, strip, FilePath());
    if (!(strip.Type() == StripType::Tofd
              ? RunOnInput<CTOFDPPDlg>(this, input, ScanStage::TofdPP)
              : RunOnInput<CBScanPPDlg>(this, input, ScanStage::BScanPP)))
        ModalMessageBox(this, LangText(Text::StripTooLongForView));
}
