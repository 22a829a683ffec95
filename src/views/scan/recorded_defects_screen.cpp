#include "views/scan/recorded_defects_screen.h"

#include "ui/zoom.h"
#include "views/scan/defects/line_scan_defects.h"

/// The client area at 800 x 600.
static constexpr int DesignHeight = 569;

CRecordedDefectsScreen::CRecordedDefectsScreen(const DialogLayout& layout, CCTLT_BaseScan* view,
                                               QWidget* parent)
    : CDLGT_BaseScanPP(layout, view, parent) {}

CRecordedDefectsScreen::~CRecordedDefectsScreen() {
    Detach();
}

void CRecordedDefectsScreen::OnCommand(int id) {
    if (id != CmdDefects || !IsLoaded())
        return CDLGT_BaseScanPP::OnCommand(id);
    if (std::optional<float> limit; AskDefectLimit(this, limit))
        FindDefects(limit);
}

// --- Layout

void CRecordedDefectsScreen::OnSize(const QSize& size) {
    // A larger window gives half of its height to the scan and half to what is below.
    constexpr int ViewHeight = 220, HintHeight = 20, Margin = 5;
    const int menuHeight = PlaceMenu();
    const int viewHeight = ViewHeight + std::max(size.height() - DesignHeight, 0) / 2;
    if (!m_defects)
        PlaceZoomed(*m_view, {11, menuHeight + 10, size.width() - 16, viewHeight});
    const int below = menuHeight + 10 + viewHeight;
    PlaceZoomed(m_hint, {11, below, 500, HintHeight});
    const QRect lower(11, below + HintHeight, size.width() - 16,
                      size.height() - below - HintHeight - Margin);
    SetPanelPlaces(lower);
    const int ascanLeft = lower.left() + 2 * (ReadoutPanel::Width + 10);
    PlaceZoomed(m_ascan, lower.adjusted(ascanLeft - lower.left(), 0, 0, 0));
}

/// The first one has the left column with the banner, the others share the next.
void CRecordedDefectsScreen::SetPanelPlaces(const QRect& area) {
    constexpr int Gap = 6;
    int x = area.left(), y = area.top();
    for (ReadoutPanel* panel : m_panels) {
        const int height = ReadoutPanel::HeightOf(int(panel->Rows().size()));
        PlaceZoomed(*panel, {x, y, ReadoutPanel::Width, height});
        y += height + Gap;
        if (panel == m_panels.front()) {
            x += ReadoutPanel::Width + 10;
            y = area.top();
        }
    }
}

void CRecordedDefectsScreen::OnPaint(QPainter& painter) {
    if (IsLoaded())
        PaintBanner(painter, {11, ClientRect().height() - BannerSize.height() - 5}, KindName());
}

// --- Defects

CDLG_LineScanDefects& CRecordedDefectsScreen::MakeDefectsDialog() {
    m_defects = std::make_unique<CDLG_LineScanDefects>(
        *m_view, LineScanDefectsSetup{.Kind = ListKind(),
                                      .ReportParts = [this] { return ReportParts(); },
                                      .AskLimit =
                                          [this](QWidget* owner, std::optional<float>& limit) {
                                              return AskDefectLimit(owner, limit);
                                          },
                                      .InspectionName = ReportName(),
                                      .Folder = InspectionFolder()});
    connect(m_defects.get(), &QDialog::finished, this, [this] {
        m_defects.release()->deleteLater();
        if (!IsLoaded()) // it was opened for a list alone
            return OnCancel();
        OnSize(ClientRect().size());
        RefreshTexts();
    });
    return *m_defects;
}

void CRecordedDefectsScreen::FindDefects(std::optional<float> limit) {
    MakeDefectsDialog().Detect(limit);
}

void CRecordedDefectsScreen::OpenDefectList(const FileOpened& opened) {
    const QString path = Setup().Path;
    const auto file = std::make_shared<FileState>(path, FileState::Content::ReadLater);
    KeepWork(*file, {});
    m_work.Start(
        this, {.Text = ProgressText(ProgressKind::Loading), .MayCancel = true},
        [file, kind = ListKind()](JobContext& job) { return LoadDefectList(*file, kind, job); },
        [this, path, file, opened](std::future<DefectList>& outcome) {
            DefectList list = outcome.get();
            if (!list.Scan)
                return opened(list.Code);
            RememberPath(path);
            opened(ResultCode::Ok);
            KeepWork({}, {}); // from here on it is the dialog's
            MakeDefectsDialog().ShowList(std::move(list), *file);
        });
}

// --- Files

LineScanData* CRecordedDefectsScreen::RecordedScan() const {
    return m_defects ? m_defects->ScanOfScreen() : m_view->Data();
}

void CRecordedDefectsScreen::OpenFile(const FileOpened& opened) {
    if (Setup().DefectList)
        return OpenDefectList(opened);
    LoadInspection(Setup().Path, opened);
}
