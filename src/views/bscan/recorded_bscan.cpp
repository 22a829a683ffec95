#include "views/bscan/recorded_bscan.h"

#include "foundation/language.h"
#include "model/channel/channel_mask.h"
#include "ui/display_services.h"
#include "views/bscan/bscan_defect_list.h"
#include "views/bscan/bscan_file.h"
#include "views/bscan/bscan_report.h"
#include "views/scan/defects/detection_limit_dialog.h"
#include "views/scan/scan_input.h"

static constexpr DialogLayout Layout = {.SizeButtons = true};

/// Sub-menus that the screen gives a text of their own.
enum { LengthMenu = 1, ThicknessMenu = 2 };

CBScanPPDlg::CBScanPPDlg(QWidget* parent)
    : CRecordedDefectsScreen(Layout, new CBScanCtrl, parent),
      m_scan(Client()->findChild<CBScanCtrl*>()) {
    m_panels = {&m_inspection, &m_position, &m_length, &m_thickness};
    for (ReadoutPanel* panel : m_panels)
        panel->setParent(Client());
    connect(m_scan, &CBScanCtrl::CursorsMoved, this, &CBScanPPDlg::ShowCursorReadouts);
    connect(m_scan, &CBScanCtrl::ColumnSelected, this, &CBScanPPDlg::ShowPositionReadouts);
}

std::vector<MenuEntry> CBScanPPDlg::Menu() const {
    return {
        FileMenu({{Text::ExportToExcel, CmdExport}}),
        {Text::View,
         0,
         {{Text::Instrument, CmdInstrument},
          {Text::Gps, CmdGps},
          {Text::Pxvu, CmdCamera},
          {Text::DefectsItem, CmdDefects}}},
        {Text::Settings, 0, {ChangeSettingsMenu(), {}, {Text::FlipHorizontal, CmdFlip}}},
        {Text::Measurements,
         0,
         {{Text::LengthItem, LengthMenu, {{Text::On, CmdLengthOn}, {Text::Off, CmdLengthOff}}},
          {Text::ThicknessItem,
           ThicknessMenu,
           {{Text::On, CmdThicknessOn}, {Text::Off, CmdThicknessOff}}}}},
        {Text::AScanRecovery, 0, {{Text::On, CmdRecoveryOn}, {Text::Off, CmdRecoveryOff}}},
    };
}

FileKind CBScanPPDlg::InspectionKind() const {
    return {LangText(Text::BScanInspection), QStringLiteral("lbsi")};
}

DefectListKind CBScanPPDlg::ListKind() const {
    return BScanDefectListKind();
}

QString CBScanPPDlg::KindName() const {
    const bool timeBased = m_scan->Data() && m_scan->Data()->ScanTime != 0;
    return QLatin1String(timeBased ? "t-" : "") + LangText(Text::BScanShortName);
}

unsigned CBScanPPDlg::GetPulrecDlgMode() const {
    return Needs::GateAInRange | Needs::NoSpectrum | Needs::NoLogDisplay | Needs::StraightBeam;
}

ScanReportParts CBScanPPDlg::ReportParts() const {
    return BScanReportParts(*m_scan);
}

// --- Readouts

void CBScanPPDlg::RefreshTexts() {
    m_menu.SetItemText(CmdSave, LangText(Text::Save) + QStringLiteral("..."));
    m_menu.SetItemText(LengthMenu, QStringLiteral("X"));
    m_menu.SetItemText(ThicknessMenu, QStringLiteral("Y"));
    m_inspection.SetTitle(LangText(Text::InspectionData));
    m_position.SetTitle(LangText(Text::AScanRecovery));
    m_length.SetTitle(LangText(Text::LengthItem));
    m_thickness.SetTitle(LangText(Text::ThicknessItem));
    ShowInspectionData();
    ShowPositionReadouts();
    ShowCursorReadouts(CBScanCtrl::Length);
    ShowCursorReadouts(CBScanCtrl::Thickness);
    RefreshMenuState();
    Client()->update();
}

void CBScanPPDlg::ShowInspectionData() {
    const BScanData* scan = m_scan->Data();
    if (!scan)
        return m_inspection.SetRows(std::vector<QStringList>(3));
    const QString seconds = u' ' + LangText(Text::Second);
    const QString length =
        LangText(Text::ScanLength) + QStringLiteral(" = ") + m_scan->FormatScanLength();
    if (scan->ScanTime != 0)
        m_inspection.SetRows(
            {{length},
             {LangText(Text::ScanTimeItem) + QStringLiteral(" = %1").arg(scan->ScanTime) + seconds},
             {LangText(Text::StartDelay) + QStringLiteral(" = %1").arg(scan->StartDelay) +
              seconds}});
    else if (const QString name = LangText(Text::EncoderLabel) + u' ' + scan->InspectionName;
             ReadoutPanel::Fits(name))
        m_inspection.SetRows({{length}, {name}, {}});
    else
        m_inspection.SetRows({{length}, {LangText(Text::EncoderLabel)}, {scan->InspectionName}});
}

void CBScanPPDlg::ShowPositionReadouts() {
    const BScanData* scan = m_scan->Data();
    const int column = m_scan->SelectedColumn();
    if (!scan || column < 0) {
        m_position.SetRows(std::vector<QStringList>(2));
    } else {
        m_position.SetRows({{QStringLiteral("L = ") +
                             m_scan->FormatPosition(scan->IndexToPosition(float(column)))},
                            {QStringLiteral("D = ") + m_scan->FormatColumnDepth(column)}});
    }
    m_menu.CheckItem(CmdRecoveryOn, column >= 0);
    m_menu.CheckItem(CmdRecoveryOff, column < 0);
}

void CBScanPPDlg::ShowCursorReadouts(CBScanCtrl::CursorPair pair) {
    struct Group {
        ReadoutPanel CBScanPPDlg::*Panel;
        QString (CBScanCtrl::*Format)(double) const;
        char16_t Axis;
        int On, Off;
    };
    static const Group Groups[] = {
        {&CBScanPPDlg::m_length, &CBScanCtrl::FormatPosition, u'X', CmdLengthOn, CmdLengthOff},
        {&CBScanPPDlg::m_thickness, &CBScanCtrl::FormatDepth, u'Y', CmdThicknessOn,
         CmdThicknessOff}};
    const Group& group = Groups[pair];
    const std::optional<float> first = m_scan->GetCursorValue(pair, 0);
    const std::optional<float> second = m_scan->GetCursorValue(pair, 1);
    const auto text = [&](const QString& name, std::optional<float> value) {
        return value ? name + QStringLiteral(" = ") + (m_scan->*group.Format)(*value) : QString();
    };
    const QString axis(group.Axis);
    std::optional<float> distance;
    if (first && second)
        distance = *second - *first;
    (this->*group.Panel)
        .SetRows({{text(u'Δ' + axis, distance)},
                  {text(axis + u'1', first)},
                  {text(axis + u'2', second)}});
    m_menu.CheckItem(group.On, first || second);
    m_menu.CheckItem(group.Off, !first && !second);
}

// --- Commands

void CBScanPPDlg::RefreshMenuState() {
    CRecordedDefectsScreen::RefreshMenuState();
    const bool loaded = IsLoaded();
    for (const int id : {CmdLengthOn, CmdLengthOff, CmdThicknessOn, CmdThicknessOff, CmdRecoveryOn,
                         CmdRecoveryOff})
        m_menu.EnableItem(id, loaded);
}

void CBScanPPDlg::OnCommand(int id) {
    if (m_scan->Data()) {
        switch (id) {
        case CmdExport:
            return ExportToCsv();
        case CmdFlip:
            return m_scan->ToggleFlip();
        case CmdLengthOn:
            return m_scan->BeginCursorPick(CBScanCtrl::Length);
        case CmdThicknessOn:
            return m_scan->BeginCursorPick(CBScanCtrl::Thickness);
        case CmdLengthOff:
            return m_scan->RemoveCursors(CBScanCtrl::Length);
        case CmdThicknessOff:
            return m_scan->RemoveCursors(CBScanCtrl::Thickness);
        default:
            break;
        }
    }
    CRecordedDefectsScreen::OnCommand(id);
}

bool CBScanPPDlg::AskDefectLimit(QWidget* owner, std::optional<float>& limit) {
    const BScanData& scan = *m_scan->Data();
    CDLG_ThicknessLimitSetup dialog(scan.GateStart(), scan.GateStart() + scan.GateWidth(),
                                    scan.Imperial, scan.DefectLimit, owner);
    if (dialog.DoModal() != IDOK)
        return false;
    limit = dialog.Value();
    return true;
}

void CBScanPPDlg::ExportToCsv() {
    const std::optional<QString> path = AskCsvPath();
    if (!path)
        return;
    TellExported(*path, m_scan->Data()->ExportCsv(*path, SaverOf(this)));
}

// --- The file

void CBScanPPDlg::ShowScan(std::unique_ptr<BScanData> scan) {
    m_scan->SetData(std::move(scan));
    SetCameraImages();
    setWindowTitle(ReportName());
    RefreshTexts();
}

void CBScanPPDlg::LoadInspection(const QString& path, const FileOpened& done) {
    LoadInJob(
        path, done, [path](JobContext& job) { return OpenInspection(path, job); },
        [this](std::unique_ptr<BScanData> scan) { ShowScan(std::move(scan)); },
        [this] {
            CheckLogic([this] { return m_scan->Data()->HasTwoTraces(); },
                       [this](int16_t logic) {
                           m_scan->Data()->SetLogic(logic);
                           m_scan->ApplyScanSettings();
                       });
        });
}

bool CBScanPPDlg::OpenFromInput(const CScanPPInput& input) {
    std::unique_ptr<BScanData> scan = BScanData::FromScanInput(input);
    if (!scan)
        return false;
    RememberPath(input.InspectionPath);
    ShowScan(std::move(scan));
    return true;
}

CBScanPPDlg::FileJob CBScanPPDlg::PrepareFile(const QString& path) {
    return PrepareSave(static_cast<const BScanData&>(*RecordedScan()), path);
}

QByteArray CBScanPPDlg::Evaluation() const {
    return EvaluationOf(static_cast<const BScanData&>(*RecordedScan()));
}
