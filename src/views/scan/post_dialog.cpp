#include "views/scan/post_dialog.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "model/preferences.h"
#include "report/print_report.h"
#include "setup/instrument_dialog.h"
#include "setup/pulser/pulrec_dlg.h"
#include "ui/message_box.h"
#include "ui/theme.h"
#include "views/scan/defects/line_scan_defects.h"
#include "views/scan/settings_edit.h"

#include <QDir>
#include <QPainter>

/// The client area at 800 x 600.
static constexpr int DesignHeight = 569;
static constexpr QSize BannerSize = {167, 50};

CDLGT_BaseScanPP::CDLGT_BaseScanPP(const DialogLayout& layout, CCTLT_BaseScan* view,
                                   QWidget* parent)
    : CDialogNC(layout, parent), m_view(view) {
    for (QWidget* child : {static_cast<QWidget*>(view), static_cast<QWidget*>(&m_menu),
                           static_cast<QWidget*>(&m_ascan), static_cast<QWidget*>(&m_hint)})
        child->setParent(Client());
    view->SetAScanView(&m_ascan);
    SetSizeLimits({800, 600});
    resize(800, 600);

    connect(&m_menu, &CMyMenuBar::Command, this, &CDLGT_BaseScanPP::OnCommand);
    connect(view, &CCTLT_BaseScan::HintChanged, this, [this](Text textId) {
        m_hint.setText(LangText(textId));
        m_hint.setVisible(textId != Text::NoText);
    });
    connect(view, &CCTLT_BaseScan::SettingsPicked, this, &CDLGT_BaseScanPP::EditScanSettings);
    connect(view, &CCTLT_BaseScan::SettingsChanged, this, [this] { RefreshTexts(); });
}

CDLGT_BaseScanPP::~CDLGT_BaseScanPP() {
    m_view->disconnect(this); // a pick that ends now must not tell the part that is gone
    hide(); // a view that comes back now must not have half a screen painted
}

void CDLGT_BaseScanPP::OnInitDialog() {
    QPalette red = m_hint.palette();
    red.setColor(QPalette::WindowText, Qt::red);
    m_hint.setPalette(red);
    m_hint.setFont(UiFont(9));
    m_hint.hide();
    m_menu.SetMenu(Menu());
    RefreshTexts();
    TakeKeys();
}

void CDLGT_BaseScanPP::OnLanguageChanged() {
    m_menu.SetMenu(Menu());
    RefreshTexts();
}

// --- Layout

void CDLGT_BaseScanPP::OnSize(const QSize& size) {
    // A larger window gives half of its height to the scan and half to what is below.
    constexpr int ViewHeight = 220, HintHeight = 20, Margin = 5;
    const int menuHeight = m_menu.sizeHint().height();
    m_menu.setGeometry(0, 0, size.width(), menuHeight);
    const int viewHeight = ViewHeight + std::max(size.height() - DesignHeight, 0) / 2;
    if (!m_defects)
        m_view->setGeometry(11, menuHeight + 10, size.width() - 16, viewHeight);
    const int below = menuHeight + 10 + viewHeight;
    m_hint.setGeometry(11, below, 500, HintHeight);
    const QRect lower(11, below + HintHeight, size.width() - 16,
                      size.height() - below - HintHeight - Margin);
    SetPanelPlaces(lower);
    const int ascanLeft = lower.left() + 2 * (ReadoutPanel::Width + 10);
    m_ascan.setGeometry(lower.adjusted(ascanLeft - lower.left(), 0, 0, 0));
}

/// The first one has the left column with the banner, the others share the next.
void CDLGT_BaseScanPP::SetPanelPlaces(const QRect& area) {
    constexpr int Gap = 6;
    int x = area.left(), y = area.top();
    for (ReadoutPanel* panel : m_panels) {
        panel->setGeometry(x, y, ReadoutPanel::Width,
                           ReadoutPanel::HeightOf(int(panel->Rows().size())));
        y = panel->geometry().bottom() + 1 + Gap;
        if (panel == m_panels.front()) {
            x += ReadoutPanel::Width + 10;
            y = area.top();
        }
    }
}

void CDLGT_BaseScanPP::OnPaint(QPainter& painter) {
    if (!IsLoaded())
        return;
    const QRect banner(QPoint(11, Client()->height() - BannerSize.height() - 5), BannerSize);
    painter.fillRect(banner, ThemeColor(ThemeImageBackground));
    painter.fillRect(banner.adjusted(1, 1, -1, -1), ThemeColor(ThemeImageFrame));
    painter.setPen(ThemeColor(ThemeImageBackground));
    painter.setFont(UiPixelFont(16));
    painter.drawText(banner.adjusted(0, 2, 0, -25), Qt::AlignCenter, KindName());
    painter.setFont(UiPixelFont(14));
    painter.drawText(banner.adjusted(0, 25, 0, -2), Qt::AlignCenter,
                     QStringLiteral("POSTPROCESSING"));
}

// --- Commands

void CDLGT_BaseScanPP::RefreshMenuState() {
    // These open screens that the program doesn't have yet.
    for (const int id : {CmdGps, CmdCamera})
        m_menu.EnableItem(id, false);
    const ScanData* scan = m_view->Data();
    for (const int id : {CmdSave, CmdPrint, CmdExport, CmdInstrument, CmdDefects, CmdFlip,
                         CmdMapSettingsOn, CmdSegmentAdd, CmdSegmentShow})
        m_menu.EnableItem(id, scan != nullptr);
    if (!scan)
        return;
    m_menu.CheckItem(CmdMapSettingsOn, scan->MapSettingsChanged);
    m_menu.CheckItem(CmdMapSettingsOff, !scan->MapSettingsChanged);
    m_menu.CheckItem(CmdSegmentShow, scan->ShowSegments);
    m_menu.EnableItem(CmdSegmentDelete, scan->ShowSegments);
    m_menu.EnableItem(CmdSegmentInstrument, scan->ShowSegments);
}

void CDLGT_BaseScanPP::OnCommand(int id) {
    ScanData* scan = m_view->Data();
    if (id == CmdOpen)
        return OpenScan();
    if (id == CmdExit)
        return OnCancel();
    if (!scan)
        return CDialogNC::OnCommand(id);
    switch (id) {
    case CmdSave:
        return SaveScan();
    case CmdPrint:
        return PrintScan();
    case CmdInstrument:
        CInstrumentDlg(this, scan->BaseSettings()).DoModal();
        break;
    case CmdSegmentInstrument:
        if (const Segment* segment = scan->Segments().FindSegmentById(scan->SelectedSegment);
            segment && segment->Settings)
            CInstrumentDlg(this, *segment->Settings).DoModal();
        break;
    case CmdDefects:
        return OnDefects();
    case CmdMapSettingsOn:
        if (MayRemoveSegments())
            m_view->BeginMapSettingsPick();
        break;
    case CmdMapSettingsOff:
        SetMapSettingsOff();
        break;
    case CmdSegmentAdd:
        scan->ShowSegments = true;
        m_view->BeginSegmentPick();
        break;
    case CmdSegmentDelete:
        if (scan->SelectedSegment > 0) {
            scan->DeleteSelectedSegment();
            m_view->ApplyScanSettings();
        }
        break;
    case CmdSegmentShow:
        scan->ShowSegments = !scan->ShowSegments;
        m_view->update();
        break;
    case CmdRecoveryOn:
        m_view->BeginAScanRecovery();
        break;
    case CmdRecoveryOff:
        m_view->EndAScanRecovery();
        break;
    default:
        CDialogNC::OnCommand(id);
    }
    RefreshMenuState();
}

bool CDLGT_BaseScanPP::MayRemoveSegments() {
    return !m_view->Data()->Segments().HasUserSegments() ||
           ModalMessageBox(this, LangText(Text::RemoveSegmentsQuestion), MessageIcon::Question,
                           MessageButtons::YesNoCancel) == IDYES;
}

/// Back to the settings with which the scan was recorded.
void CDLGT_BaseScanPP::SetMapSettingsOff() {
    if (!m_view->Data()->MapSettingsChanged || !MayRemoveSegments())
        return;
    m_view->Data()->RestoreRecordedSettings();
    m_view->ApplyScanSettings();
}

void CDLGT_BaseScanPP::EditScanSettings() {
    ScanSettingsEdit edit(*m_view->Data(), m_view->SelectedColumn());
    CPulrecDlg screen(this);
    screen.SetUp({.Mask = GetPulrecDlgMode(), .Scan = ChannelScanKind()});
    screen.SetPostProcessingRecord(edit.Settings());
    screen.CentreWindow();
    if (screen.DoModal() != IDOK)
        return m_view->update();
    edit.Commit();
    m_view->ApplyScanSettings();
}

void CDLGT_BaseScanPP::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::F11)
        OpenScan();
    else if (key == InstrumentKey::F12 && IsLoaded())
        SaveScan();
    else if (key == InstrumentKey::Escape)
        OnCancel();
}

void CDLGT_BaseScanPP::OnCancel() {
    LeaveScreen(this, ScanResult::ToBrowser);
}

// --- Defects

CDLG_LineScanDefects& CDLGT_BaseScanPP::MakeDefectsDialog() {
    m_defects = std::make_unique<CDLG_LineScanDefects>(
        *m_view, LineScanDefectsSetup{.Kind = ListKind(),
                                      .ReportParts = [this] { return ReportParts(); },
                                      .InspectionName = m_path,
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

void CDLGT_BaseScanPP::FindDefects(std::optional<float> limit) {
    MakeDefectsDialog().Detect(limit);
}

void CDLGT_BaseScanPP::OpenDefectList(const FileOpened& opened) {
    const QString path = Setup().Path;
    m_work.Start(
        this, {.Text = ProgressText(ProgressKind::Loading), .MayCancel = true},
        [path, kind = ListKind()](JobContext& job) { return LoadDefectList(path, kind, job); },
        [this, path, opened](std::future<DefectList>& outcome) {
            DefectList list = outcome.get();
            if (!list.Scan)
                return opened(list.Code);
            RememberPath(path);
            opened(ResultCode::Ok);
            MakeDefectsDialog().ShowList(std::move(list), path);
        });
}

// --- Files

void CDLGT_BaseScanPP::OpenFile(const FileOpened& opened) {
    if (Setup().DefectList)
        return OpenDefectList(opened);
    LoadInspection(Setup().Path, opened);
}

QString CDLGT_BaseScanPP::InspectionFolder() const {
    return m_path.isEmpty() ? DefaultFolderOf(this) : SplitFilePath(m_path).folder;
}

void CDLGT_BaseScanPP::RememberPath(const QString& path) {
    m_path = path;
    setWindowTitle(path);
    SetDefaultFolderOf(this, InspectionFolder());
}

void CDLGT_BaseScanPP::OpenScan() {
    const std::optional<QString> path =
        ShowOpenFileDialog(this, {.Folder = InspectionFolder(), .Kinds = {InspectionKind()}});
    if (path)
        LoadInspection(*path, [this, file = *path](ResultCode result) {
            TellFailure(this, LangText(Text::FileNotOpened), file, result);
        });
}

void CDLGT_BaseScanPP::SaveScan() {
    const std::optional<QString> path = ShowSaveFileDialog(
        this, {.Folder = InspectionFolder(), .Kinds = {InspectionKind()}, .Prefix = FilePrefix()});
    if (!path)
        return;
    SetDefaultFolderOf(this, SplitFilePath(*path).folder);
    SaveInspection(*path);
}

void CDLGT_BaseScanPP::PrintScan() {
    PrintReport(this, [this](CPrinter& report) {
        WriteScanReport(*m_view, m_path, ReportParts(), report);
    });
}
