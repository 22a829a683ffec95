#include "views/tofd/screen/recorded_tofd.h"

#include "foundation/language.h"
#include "model/channel/channel_mask.h"
#include "report/print_report.h"
#include "ui/message_box.h"
#include "ui/product_caption.h"
#include "ui/zoom.h"
#include "views/scan/scan_input.h"
#include "views/tofd/screen/picks.h"
#include "views/tofd/screen/tofd_menu.h"
#include "views/tofd/screen/tofd_report.h"
#include "views/tofd/tofd_file.h"

namespace tofd_screen {
constexpr DialogLayout Layout = {.SizeButtons = true};
constexpr int Margin = 5;
constexpr QSize AScanSize(400, 210);
constexpr int NarrowReadouts = 200; ///< without the A-scan above them
} // namespace tofd_screen

CTOFDPPDlg::CTOFDPPDlg(QWidget* parent)
    : CDLGT_BaseScanPP(tofd_screen::Layout, new CTOFDPPCtrl, parent) {
    SetSizeLimits({600, 400});
    m_readouts.setParent(Client());
    m_hint.setWordWrap(true);
    m_hint.setAlignment(Qt::AlignTop);
    // It only shows: the picture's amplitudes, whatever display the channel has.
    m_ascan.GateDrag = m_ascan.ExtendOnDoubleClick = m_ascan.StateShown = false;
    m_ascan.Presenter.Overrides.Fixed = PP_FIX_DISPLAY;
    m_ascan.Presenter.Overrides.DisplayMode = DisplayMode::RF;

    connect(&Scan(), &CTOFDPPCtrl::Changed, this, &CTOFDPPDlg::ShowViewState);
    connect(&Scan(), &CTOFDPPCtrl::ZeroLineMarked, this, &CTOFDPPDlg::OnZeroLineMarked);
    connect(&Scan(), &CTOFDPPCtrl::WindowDoubted, this,
            [this](Text reason) { ModalMessageBox(this, LangText(reason)); });
    connect(&Scan(), &CTOFDPPCtrl::ReportWanted, this, [this](size_t index, const QImage& ascan) {
        PrintOnChosenPrinter(this, [&](CPrinter& printer) {
            WriteMeasurementReport(Scan(), index, ascan, printer);
        });
    });
}

void CTOFDPPDlg::OnInitDialog() {
    CDLGT_BaseScanPP::OnInitDialog();
    if (IsLoaded()) // from another view; when the window is there
        QTimer::singleShot(0, this, &CTOFDPPDlg::OfferProbeSettings);
}

void CTOFDPPDlg::Leave() {
    if (isModal())
        EndDialog(IDOK);
    else
        CDLGT_BaseScanPP::Leave();
}

std::vector<MenuEntry> CTOFDPPDlg::Menu() const {
    return TofdMenuEntries();
}

FileKind CTOFDPPDlg::InspectionKind() const {
    return {MakeProductCaption(LangText(Text::TofdInspection)), QStringLiteral("ltfd")};
}

unsigned CTOFDPPDlg::GetPulrecDlgMode() const {
    return Needs::RFDisplay;
}

ScanReportParts CTOFDPPDlg::ReportParts() const {
    return TofdReportParts(*Scan().Data());
}

// --- What is shown

void CTOFDPPDlg::RefreshTexts() {
    m_menu.SetItemText(CmdSave, LangText(Text::Save) + QStringLiteral("..."));
    m_menu.SetItemText(CmdProbeSettings, LangText(Text::Change) + QStringLiteral("..."));
    ShowViewState();
    Client()->update();
}

void CTOFDPPDlg::RefreshMenuState() {
    CDLGT_BaseScanPP::RefreshMenuState();
    UpdateMenus(m_menu, Scan());
}

void CTOFDPPDlg::ShowViewState() {
    const TofdPick* pick = Scan().OwnPick();
    const int column = Scan().SelectedColumn();
    m_readouts.SetTitle(LangText(pick ? pick->Title() : Text::AScanRecovery));
    if (pick)
        m_readouts.SetRows(pick->Readouts());
    else if (column >= 0)
        m_readouts.SetRows({{PositionReadout(*Scan().Data(), column)}});
    else
        m_readouts.SetRows({});
    LayoutViews();
    RefreshMenuState();
}

void CTOFDPPDlg::LayoutViews() {
    using namespace tofd_screen;
    const bool withAScan = Scan().NeedsAScanView();
    const int rows = int(m_readouts.Rows().size());
    const int side = withAScan ? AScanSize.width() : rows > 0 ? NarrowReadouts : 0;
    const int top = PlaceMenu() + 1;

    PlaceZoomed(m_ascan, {{Margin, top}, AScanSize});
    m_ascan.setVisible(withAScan);
    int y = withAScan ? top + AScanSize.height() + Margin : top;
    PlaceZoomed(m_readouts, {Margin, y, side, ReadoutPanel::HeightOf(rows)});
    m_readouts.setVisible(rows > 0);
    y += rows > 0 ? ReadoutPanel::HeightOf(rows) + Margin : 0;
    PlaceZoomed(m_hint, {Margin, y, side, 50});

    const QPoint corner(side > 0 ? side + 2 * Margin : Margin, top);
    PlaceZoomed(Scan(), {corner, ClientRect().bottomRight() - QPoint(Margin, Margin)});
    Scan().setVisible(IsLoaded());
}

void CTOFDPPDlg::OnPaint(QPainter& painter) {
    using tofd_screen::Margin;
    if (const TofdData* scan = Scan().Data())
        PaintBanner(painter, {Margin, ClientRect().height() - BannerSize.height() - Margin},
                    scan->ScanTime != 0 ? QStringLiteral("t-TOFD") : QStringLiteral("TOFD"));
}

// --- The file

void CTOFDPPDlg::ShowScan(std::unique_ptr<TofdData> scan) {
    Scan().SetData(std::move(scan));
    SetCameraImages();
    setWindowTitle(ReportName());
    RefreshTexts();
}

void CTOFDPPDlg::LoadInspection(const QString& path, const FileOpened& done) {
    LoadInJob(
        path, done,
        [path, display = LoadDisplaySettings()](JobContext& job) {
            return OpenTofd(path, job, display);
        },
        [this](std::unique_ptr<TofdData> scan) { ShowScan(std::move(scan)); },
        [this] { OfferProbeSettings(); });
}

bool CTOFDPPDlg::OpenFromInput(const CScanPPInput& input) {
    std::unique_ptr<TofdData> scan = TofdData::FromScanInput(input);
    if (!scan)
        return false;
    RememberPath(input.InspectionPath);
    ShowScan(std::move(scan));
    return true;
}

CTOFDPPDlg::FileJob CTOFDPPDlg::PrepareFile(const QString& path) {
    return PrepareSave(*Scan().Data(), path);
}

QByteArray CTOFDPPDlg::Evaluation() const {
    return EvaluationOf(*Scan().Data());
}
