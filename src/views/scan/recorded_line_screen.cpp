#include "views/scan/recorded_line_screen.h"

#include "camera/camera_recording.h"
#include "foundation/language.h"
#include "foundation/round.h"
#include "model/channel/settings_to_compare.h"
#include "model/preferences.h"
#include "report/print_report.h"
#include "setup/instrument_dialog.h"
#include "setup/pulser/pulrec_dlg.h"
#include "ui/message_box.h"
#include "views/scan/settings_edit.h"

#include <cmath>

CDLGT_BaseScanPP::CDLGT_BaseScanPP(const DialogLayout& layout, CCTLT_BaseScan* view,
                                   QWidget* parent)
    : CRecordedScreen(layout, parent), m_view(view) {
    for (QWidget* child : std::initializer_list<QWidget*>{view, &m_ascan, &m_hint})
        child->setParent(Client());
    view->SetAScanView(&m_ascan);
    connect(view, &CCTLT_BaseScan::HintChanged, this, [this](Text textId) {
        m_hint.setText(LangText(textId));
        m_hint.setVisible(textId != Text::NoText);
    });
    connect(view, &CCTLT_BaseScan::ColumnSelected, this, [this](int column) {
        if (column >= 0)
            m_camera.ShowRecordedFrame(CameraFrameAt(column));
    });
    connect(view, &CCTLT_BaseScan::SettingsPicked, this, &CDLGT_BaseScanPP::EditScanSettings);
    connect(view, &CCTLT_BaseScan::SettingsChanged, this, [this] { RefreshTexts(); });
}

CDLGT_BaseScanPP::~CDLGT_BaseScanPP() {
    Detach();
}

void CDLGT_BaseScanPP::Detach() {
    m_view->disconnect(this); // a pick that ends now must not tell the part that is gone
    hide();                   // a view that comes back now must not have half a screen painted
}

void CDLGT_BaseScanPP::OnInitDialog() {
    StyleAsHint(m_hint);
    m_hint.hide();
    if (Setup().Mode == CScanResult::ToLiveScan)
        m_instrument.emplace(*this);
    CRecordedScreen::OnInitDialog();
}

const CPulrec* CDLGT_BaseScanPP::RecordedChannel() const {
    const LineScanData* scan = RecordedScan();
    return scan ? &scan->BaseSettings() : nullptr;
}

// --- Commands

MenuEntry ChangeSettingsMenu(int id, int segmentsId) {
    const std::vector<MenuEntry> mapSettings = {{Text::On, CmdMapSettingsOn},
                                                {Text::Off, CmdMapSettingsOff}};
    const std::vector<MenuEntry> segments = {{Text::AddSegment, CmdSegmentAdd},
                                             {Text::DeleteSegment, CmdSegmentDelete},
                                             {Text::SegmentInstrument, CmdSegmentInstrument},
                                             {Text::ShowSegments, CmdSegmentShow}};
    return {Text::ChangeSettings,
            id,
            {{Text::ChangeMapSettings, 0, mapSettings},
             {Text::ChangeMapSegmentSettings, segmentsId, segments}}};
}

void CDLGT_BaseScanPP::RefreshMenuState() {
    CRecordedScreen::RefreshMenuState();
    const LineScanData* scan = m_view->Data();
    for (const int id : {CmdExport, CmdInstrument, CmdDefects, CmdFlip, CmdMapSettingsOn,
                         CmdSegmentAdd, CmdSegmentShow})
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
    LineScanData* scan = m_view->Data();
    if (!scan)
        return CRecordedScreen::OnCommand(id);
    switch (id) {
    case CmdInstrument:
        CInstrumentDlg(this, scan->BaseSettings()).DoModal();
        break;
    case CmdSegmentInstrument:
        if (const Segment* segment = scan->Segments().FindSegmentById(scan->SelectedSegment);
            segment && segment->Settings)
            CInstrumentDlg(this, *segment->Settings).DoModal();
        break;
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
        if (scan->SelectedSegment > 0 && Agrees(Text::LoseSettingsQuestion)) {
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
        return CRecordedScreen::OnCommand(id);
    }
    RefreshMenuState();
}

bool CDLGT_BaseScanPP::MayRemoveSegments() {
    return !m_view->Data()->Segments().HasUserSegments() || Agrees(Text::RemoveSegmentsQuestion);
}

/// Back to the settings with which the scan was recorded.
void CDLGT_BaseScanPP::SetMapSettingsOff() {
    const LineScanData& scan = *m_view->Data();
    if (!scan.MapSettingsChanged)
        return;
    const bool segments = scan.Segments().HasUserSegments();
    const bool changed =
        segments || SettingsToCompare(scan.BaseSettings()) != SettingsToCompare(scan.OwnSettings());
    if (changed && !Agrees(segments ? Text::RemoveSegmentsQuestion : Text::LoseSettingsQuestion))
        return;
    m_view->Data()->RestoreRecordedSettings();
    m_view->ApplyScanSettings();
}

void CDLGT_BaseScanPP::EditScanSettings() {
    ScanSettingsEdit edit(*m_view->Data(), m_view->SelectedColumn());
    CPulrecDlg screen(this);
    screen.SetUp({.Mask = GetPulrecDlgMode(), .Scan = ChannelStage()});
    screen.SetPostProcessingRecord(edit.Settings());
    screen.CentreWindow();
    connect(&screen, &CPulrecDlg::Applied, this, [&] {
        if (!edit.Commit([this] { RefreshStandardLevel(); }))
            TellWhyGainStays(*this);
        m_view->ApplyScanSettings();
    });
    if (screen.DoModal() != IDOK)
        m_view->update();
}

// --- The camera

/// Of a way between two A-scans: what single precision loses at 20 m.
static constexpr float Grain = 0.01F;

/// Another view's recording has a frame for each of its A-scans, also when it was saved here, and
/// each stands for the way to the next one.
int CDLGT_BaseScanPP::CameraFrameAt(int column) const {
    const LineScanData& scan = *m_view->Data();
    const float position = scan.IndexToPosition(float(column));
    return scan.Spacing ? RoundToInt(std::floor(position / *scan.Spacing + Grain))
                        : CameraFrameOf(position, scan.ScanLength, scan.GetAScanCount());
}

void CDLGT_BaseScanPP::SetCameraImages() {
    const LineScanData& scan = *m_view->Data();
    m_camera.Open(FilePath(), scan.Frames, scan.Pictures,
                  scan.Spacing ? RoundToInt(std::ceil(scan.ScanLength / *scan.Spacing - Grain))
                               : scan.GetAScanCount());
    const int selected = m_view->SelectedColumn();
    m_camera.ShowRecordedFrame(CameraFrameAt(selected >= 0 ? selected : m_view->FirstColumn()));
}

// --- The report

QString CDLGT_BaseScanPP::ReportName() const {
    const LineScanData* scan = m_view->Data();
    return scan ? scan->NameIn(FilePath()) : FilePath();
}

void CDLGT_BaseScanPP::PrintScan() {
    PrintReport(this, [this](CPrinter& report) {
        ScanReportParts parts = ReportParts();
        parts.CameraPictures = m_camera.GetFrameBitmaps();
        WriteLineScanReport(*m_view, ReportName(), parts, report);
    });
}
