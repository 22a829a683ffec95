#include "views/cscan/screen/recorded_cscan.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "report/print_report.h"
#include "report/report_writer.h"
#include "setup/cscan/settings_viewer.h"
#include "setup/instrument_dialog.h"
#include "ui/message_box.h"
#include "ui/zoom.h"
#include "views/cscan/cscan_file.h"
#include "views/cscan/cscan_logic.h"
#include "views/cscan/cscan_readouts.h"
#include "views/cscan/cscan_virtual_ascan.h"
#include "views/cscan/screen/cscan_menu.h"
#include "views/cscan/screen/polygon_dialog.h"
#include "views/cscan/volume/volume_faces.h"
#include "views/scan/line_scan_report.h"

CDLGT_CScanPP::CDLGT_CScanPP(QWidget* parent) : CRecordedScreen({.SizeButtons = true}, parent) {
    m_camera.OnlyOnCommand = true; // its window lies over the plan
    connect(&m_plan, &CCTLT_CScan::CellShown, this, &CDLGT_CScanPP::ShowAScan);
    connect(&m_plan, &CCTLT_CScan::ViewChanged, this, &CDLGT_CScanPP::ShowView);
    connect(&m_plan, &CCTLT_CScan::PickEnded, this, &CDLGT_CScanPP::OnPickEnded);
    connect(&m_plan, &CCTLT_CScan::SegmentPicked, this, [this](const CScanSegmentPick& segment) {
        OpenVolumeView(VolumeRange::Of(m_scan->Grid(), segment));
    });
    connect(&m_plan, &CCTLT_CScan::AreaMeasured, this,
            [this](const CScanArea& area) { CDLG_Polygon(area, this).DoModal(); });
    connect(&m_plan, &CCTLT_CScan::AreaTooSmall, this,
            [this] { ModalMessageBox(this, LangText(Text::AreaTooSmall), MessageIcon::Error); });
    connect(&m_side.Back, &CSmallButton::Command, this, [this] { OnCommand(CmdExit); });
    connect(&m_side.Coloring, &QComboBox::activated, this, &CDLGT_CScanPP::OnColoringChanged);
    connect(&m_side.Normalized, &QCheckBox::clicked, this, &CDLGT_CScanPP::OnNormalizedCheck);
}

CDLGT_CScanPP::~CDLGT_CScanPP() {
    m_work.Abandon(); // it may be working on the scan
    m_plan.disconnect(this);
}

std::vector<MenuEntry> CDLGT_CScanPP::Menu() const {
    return CScanMenu();
}

const CPulrec* CDLGT_CScanPP::RecordedChannel() const {
    return m_scan ? &m_scan->Channel() : nullptr;
}

// --- What is shown

void CDLGT_CScanPP::OnSize(const QSize& size) {
    constexpr int Margin = 5;
    const int top = PlaceMenu(), height = size.height() - top - 3;
    const int side = std::clamp(size.width() / 4, 200, 360), left = side + 3 * Margin;
    PlaceZoomed(m_plan, {left, top, size.width() - left - Margin, height});
    PlaceZoomed(m_side, {Margin, top, side, height});
}

void CDLGT_CScanPP::RefreshTexts() {
    const QString kind = Setup().Kind == CScanKind::FloorMap
                             ? LangText(Text::CScanPostProcessing).replace(u'?', u'β')
                             : CCScanLogic::Of(Setup().Kind).GetNamePP();
    setWindowTitle(kind + u' ' + GetFileNameFromPath(IsLoaded() ? FilePath() : Setup().Path));
    m_side.ShowParts();
    RefreshMenuState();
}

void CDLGT_CScanPP::RefreshMenuState() {
    CRecordedScreen::RefreshMenuState();
    if (const CScanData* scan = m_plan.Data())
        ShowCScanMenuStates(m_menu, *scan, m_plan.ProjectionMode());
}

void CDLGT_CScanPP::ShowView() {
    m_plan.Refresh();
    m_side.ShowReadouts();
    RefreshMenuState();
    if (m_plan.Data() && m_scan->IsFloorMap())
        ShowVirtualAScan();
}

void CDLGT_CScanPP::ShowAScan(const CAScan* scan) {
    if (scan)
        m_side.AScan.ShowAScan(*scan);
    else
        m_side.AScan.ClearTrace();
}

void CDLGT_CScanPP::ShowVirtualAScan() {
    const std::vector<int16_t> ordinates = BuildVirtualAScan(*m_scan);
    m_side.AScan.SetTrace({ordinates.begin(), ordinates.end()});
}

// --- Commands

void CDLGT_CScanPP::OnCommand(int id) {
    m_plan.EnterMouseMode(CScanMouseMode::Off);
    if (!m_plan.Data())
        return CRecordedScreen::OnCommand(id);
    if (ChangeView(id) || BeginPick(id))
        return ShowView();
    switch (id) {
    case CScanCommand::GraphicsOnly:
        return Print(CScanReportExtent::GraphicsOnly);
    case CmdExport:
        return OnExportToExcel();
    case CmdInstrument:
        CInstrumentDlg(this, m_scan->Channel()).DoModal();
        return;
    case CScanCommand::Settings:
        CDLG_SettingsViewer(this, m_scan->Setup(), m_scan->Channel().MetricUnit).DoModal();
        return;
    case CScanCommand::Roi:
        return OnRoi();
    case CScanCommand::GainChange:
        return ChangeGain();
    case CScanCommand::FilteringOn:
        return EditFilter();
    case CScanCommand::FilteringOff:
        return EndFilter();
    case CScanCommand::View3DFull:
        return OpenVolumeView(VolumeRange::Whole(m_scan->Grid()));
    default:
        return CRecordedScreen::OnCommand(id);
    }
}

void CDLGT_CScanPP::OnKey(InstrumentKey key) {
    if (m_plan.MouseMode() == CScanMouseMode::Off)
        CRecordedScreen::OnKey(key);
}

// --- Files and reports

FileKind CDLGT_CScanPP::InspectionKind() const {
    const CCScanLogic& logic = CCScanLogic::Of(Setup().Kind);
    return {logic.GetName(), QLatin1String(logic.Extension)};
}

QString CDLGT_CScanPP::FilePrefix() const {
    return CCScanLogic::Of(Setup().Kind).GetShortNamePP();
}

void CDLGT_CScanPP::LoadInspection(const QString& path, const FileOpened& done) {
    LoadInJob(
        path, done,
        [kind = CCScanLogic::Of(Setup().Kind).Kind, path](JobContext& job) {
            return OpenCScan(kind, path, job);
        },
        [this](std::unique_ptr<CScanData> scan) { TakeScan(std::move(scan)); },
        [this, path] {
            m_camera.Open(path, m_scan->CameraFrames); // beside a window that has its place
            RefreshMenuState();
        });
}

void CDLGT_CScanPP::TakeScan(std::unique_ptr<CScanData> scan) {
    m_plan.SetData(scan.get());
    CCTL_AScanZ8M1& pane = m_side.AScan;
    pane.ClearTrace();
    // A virtual A-scan runs across the map: the channel's gates and curves do not fit it.
    pane.AttachPulrec(scan->IsFloorMap() ? nullptr : &scan->Channel());
    m_scan = std::move(scan);
    m_lastFilter = m_scan->Filter;
    m_distancesBeforeSlice = false;
    m_plan.SelectCellAtMark();
    RefreshTexts();
    ShowView();
}

CDLGT_CScanPP::FileJob CDLGT_CScanPP::PrepareFile(const QString& path) {
    return PrepareSave(*m_scan, path);
}

void CDLGT_CScanPP::OnFileSaved(const QString& path) {
    m_scan->FilePath = path;
}

QByteArray CDLGT_CScanPP::Evaluation() const {
    return EvaluationOf(*m_scan);
}

void CDLGT_CScanPP::OnExportToExcel() {
    const std::optional<QString> path = AskCsvPath();
    if (!path)
        return;
    m_work.Start(
        this, {.MayCancel = true, .File = *path},
        [scan = m_scan.get(), file = *path](JobContext& job) {
            return ExportText(*scan, file, job);
        },
        [this, file = *path](std::future<ResultCode>& outcome) {
            TellExported(file, outcome.get());
        });
}

/// Paper has no scroll buttons that tell of more. Empty when the plan shows the whole scan.
static QString PartInSight(const CScanData& scan, const CScanGeometry& paper) {
    QStringList parts;
    const auto add = [&](Text name, const CScanAxis& axis, int first, int shown) {
        const auto text = [&](int pixel) {
            return CScanLengthText(scan, axis.ToMillimetres(pixel));
        };
        if (shown < axis.Pixels)
            parts << Labelled(name,
                              LangText(Text::PieceOfPieces)
                                  .arg(text(first) + QStringLiteral(" ... ") + text(first + shown),
                                       text(axis.Pixels)));
    };
    add(Text::AreaLength, paper.Length, paper.Scroll.x(), paper.Plan.width());
    add(Text::AreaWidth, paper.Width, paper.Scroll.y(), paper.Plan.height());
    return parts.join(QStringLiteral("    "));
}

void CDLGT_CScanPP::BuildReport(CPrinter& printer, CScanReportExtent extent) const {
    const CScanGeometry paper = m_plan.Geometry().ForPaper(*m_scan);
    CScanReportPictures pictures{.Plan = m_plan.CreateSnapshotBitmap(paper),
                                 .Camera = m_camera.Stills(),
                                 .Part = PartInSight(*m_scan, paper)};
    if (m_scan->HasSections())
        pictures.EndView = m_side.EndView.CreateSnapshotBitmap(paper);
    if ((m_scan->View.Mark || m_scan->View.Line.Visible) && !m_side.AScan.Drawing.Trace.empty())
        pictures.AScan = DrawForPaper(m_side.AScan, {200, 160});
    WriteCScanReport(*m_scan, pictures, extent, printer);
}

void CDLGT_CScanPP::Print(CScanReportExtent extent) {
    PrintReport(this, [this, extent](CPrinter& printer) { BuildReport(printer, extent); });
}
