// The defects on recorded strips. The editor works on the list itself.

#include "report/report_writer.h"
#include "ui/display_services.h"
#include "views/scan/defects/defects_table_dialog.h"
#include "views/strips/screen/recorded_strips.h"

void CDLG_MultiStripPP::SetUpDefects() {
    const StripGeometry& geometry = m_chart.Geometry();
    std::vector<bool> channels(m_kind.OneChannel ? 1 : size_t(m_inspection->Channels.Count()));
    for (const Strip& strip : m_inspection->Strips)
        if (const auto bit = size_t(strip.Entry().Channel - 1); bit < channels.size())
            channels[bit] = true;
    m_editor.SetUp(m_inspection->Defects, {.ScanLength = float(geometry.Slots) * geometry.Step,
                                           .PositionStep = geometry.Step,
                                           .Imperial = m_inspection->Imperial,
                                           .ActiveChannels = channels,
                                           .ScanStart = geometry.Origin,
                                           .LastSearch = &m_inspection->LastSearch});
    SelectDefect(-1);
    OnSize(ClientRect().size()); // the editor has a box for each channel
}

bool CDLG_MultiStripPP::OnDefectCommand(int id) {
    StripInspection& inspection = *m_inspection;
    switch (id) {
    case CmdAddDefect: {
        const auto strips =
            m_kind.OneChannel ? std::vector{0} : m_markers.StripsWith(inspection.ActiveStrip);
        BeginRangePick(m_markers, strips,
                       [this](ColumnRange range) { AddDefectFromSelection(range); });
        break;
    }
    case CmdAutoDetect:
        AutoDetect();
        break;
    case CmdClearDefects:
        if (inspection.LastSearch.Are(inspection.Defects) ||
            (DefectEntriesEqual(inspection.Defects, inspection.DefectsInFile) && !File().IsGone()))
            ClearDefects();
        else
            BeforeLoss(this, [this] { ClearDefects(); });
        break;
    case CmdDefectsTable:
        ShowDefectsTable();
        break;
    case CmdShowDefects:
        inspection.ShowDefects = !inspection.ShowDefects;
        SelectDefect(-1);
        break;
    default:
        return false;
    }
    return true;
}

void CDLG_MultiStripPP::ClearDefects() {
    m_editor.ClearDefect();
    m_inspection->Defects.clear();
    m_inspection->LastSearch = {};
    SelectDefect(-1);
}

void CDLG_MultiStripPP::SelectDefect(int32_t id) {
    m_inspection->SelectedDefect = id;
    m_inspection->ShowDefects |= id >= 0;
    m_editor.ShowDefect(id);
    m_editor.setVisible(id >= 0);
    m_chart.UpdateStrips();
    RefreshMenuState();
}

void CDLG_MultiStripPP::OnStripClicked(int index, int pressedSlot, int releasedSlot) {
    Strip& strip = StripAt(index);
    const StripMark mark = m_inspection->FindMarkAt(strip, releasedSlot - strip.Lead());
    if (mark != m_inspection->FindMarkAt(strip, pressedSlot - strip.Lead()))
        return;
    if (mark.Defect >= 0 && mark.Defect != m_inspection->SelectedDefect)
        SelectDefect(mark.Defect);
    if (mark.Segment >= 0)
        strip.SelectedSegment = mark.Segment;
    m_chart.UpdateStrips();
}

void CDLG_MultiStripPP::AddDefectFromSelection(ColumnRange range) {
    StripInspection& inspection = *m_inspection;
    uint32_t mask = StripAt(inspection.ActiveStrip).ChannelBit();
    if (inspection.AlignsMarkers() && !m_kind.OneChannel)
        for (const Strip& strip : inspection.Strips)
            mask |= strip.ChannelBit();
    const StripGeometry& geometry = m_chart.Geometry();
    SelectDefect(AddDefect(inspection.Defects, {.Start = geometry.PositionOf(range.First),
                                                .End = geometry.PositionOf(range.End),
                                                .ChannelMask = mask})
                     .Id);
}

void CDLG_MultiStripPP::AutoDetect() {
    if (!MayReplaceDefects(this, m_inspection->Defects, m_inspection->LastSearch))
        return;
    const WaitCursor wait;
    m_editor.ClearDefect();
    m_inspection->AutoDetectDefects();
    m_inspection->ShowDefects |= !m_inspection->Defects.empty();
    SelectDefect(-1);
}

void CDLG_MultiStripPP::ShowDefectsTable() {
    SelectDefect(m_inspection->SelectedDefect);
    CDLG_DefectsTable table(m_inspection->Defects, m_inspection->Imperial, this,
                            m_inspection->LastSearch, FilePath());
    const int result = table.DoModal();
    m_editor.TakeStatus();
    m_chart.UpdateStrips();
    if (result == CDLG_DefectsTable::GoTo)
        GoToDefect(table.SelectedDefect());
}

void CDLG_MultiStripPP::GoToDefect(int32_t id) {
    const CDefectRecord* defect = FindDefect(&m_inspection->Defects, id);
    if (!defect)
        return;
    SelectDefect(id);
    for (const float edge : {defect->End, defect->Start})
        m_chart.ScrollToSlot(m_chart.Geometry().SlotOf(edge));
    for (const int strip : m_inspection->VisibleStrips())
        if (defect->ChannelMask & StripAt(strip).ChannelBit())
            return m_chart.ScrollToStrip(strip);
}
