// The settings of one recorded strip, and those of its segments.

#include "foundation/language.h"
#include "model/channel/channel_mask.h"
#include "setup/instrument_dialog.h"
#include "setup/multi_ascan/view_settings_dialog.h"
#include "setup/pulser/pulrec_dlg.h"
#include "ui/message_box.h"
#include "views/scan/evaluation.h"
#include "views/scan/settings_edit.h"
#include "views/strips/screen/recorded_strips.h"
#include "views/strips/screen/strip_edit_dialog.h"

void CDLG_MultiStripPP::ChangeStrip(int strip, const std::function<void()>& change) {
    StripPanel& panel = m_markers.Panel(strip);
    panel.ShowSampleAScan(StripAt(strip), -1);
    change();
    panel.Pane.UpdateAll();
    if (StripAt(m_inspection->ActiveStrip).Hidden)
        m_chart.SelectStrip(m_inspection->VisibleStrips().front());
    m_chart.StripAt(strip).RedrawStrip();
    m_chart.RelayoutStrips();
    RefreshTexts();
}

bool CDLG_MultiStripPP::MayRemoveSegments(int strip) {
    return !StripAt(strip).Segments.HasUserSegments() || Agrees(Text::RemoveStripSegmentsQuestion);
}

bool CDLG_MultiStripPP::MayRestoreSettings(int index) {
    const Strip& strip = StripAt(index);
    if (strip.Segments.HasUserSegments())
        return MayRemoveSegments(index);
    const CPulrec* recorded = m_inspection->AsLoadedSettings(strip);
    const bool changed =
        recorded && SettingsToCompare(*recorded) != SettingsToCompare(strip.Settings());
    return !changed || Agrees(Text::LoseSettingsQuestion);
}

// --- The dialog of a strip

void CDLG_MultiStripPP::OpenStripEdit(int strip) {
    const auto current = [this, strip] {
        StripEditRecord record = MakeStripEditRecord(*m_inspection, strip);
        record.TypeChangeAllowed = !m_kind.FixedStrips && record.Type != StripType::Fft;
        record.HidingAllowed = !m_kind.FixedStrips;
        if (m_kind.OneChannel && strip > 0)
            record.SegmentsAllowed = record.StandardLevelLocked = false;
        return record;
    };
    CDLG_StripEdit dialog(current(), StripAt(strip).Settings(), this);
    connect(&dialog, &CDLG_StripEdit::Changed, this, [&](const StripEditRecord& record) {
        ApplyStripEdit(record);
        dialog.SetRecord(current());
    });
    OnStripEditResult(strip, dialog.DoModal());
}

void CDLG_MultiStripPP::ApplyStripEdit(const StripEditRecord& record) {
    if (record.Changed != StripEditRecord::Restore || MayRestoreSettings(record.StripIndex))
        ChangeStrip(record.StripIndex, [&] { ::ApplyStripEdit(*m_inspection, record); });
}

void CDLG_MultiStripPP::OnStripEditResult(int index, int result) {
    Strip& strip = StripAt(index);
    const Segment* selected = strip.Segments.FindSegmentById(strip.SelectedSegment);
    switch (result) {
    case StripEditRecord::ShowInstrument:
        CInstrumentDlg(this, strip.Settings()).DoModal();
        break;
    case StripEditRecord::EditSettings:
        if (MayRemoveSegments(index))
            BeginColumnPick(m_markers, index,
                            [this, index](int column) { EditSettings(index, column, {}); });
        break;
    case StripEditRecord::AddSegment:
        strip.ShowSegments = true;
        m_chart.SelectStrip(index);
        BeginSegmentPick(m_markers, index, [this, index](ColumnRange segment, int column) {
            EditSettings(index, column, segment);
        });
        break;
    case StripEditRecord::DeleteSegment:
        if (selected && Agrees(Text::LoseSettingsQuestion))
            ChangeStrip(index, [&] {
                strip.RemoveSegment(strip.SelectedSegment);
                ReprocessStrip(strip);
            });
        break;
    case StripEditRecord::ShowSegmentInstrument:
        if (selected && selected->Settings)
            CInstrumentDlg(this, *selected->Settings).DoModal();
        break;
    default:
        break;
    }
}

// --- New settings

static unsigned StripTypeToReportFlag(StripType type) {
    return type == StripType::Pe     ? Needs::GateAInRange
           : type == StripType::Tofd ? Needs::RFDisplay
                                     : 0U;
}

void CDLG_MultiStripPP::EditSettings(int index, int column, std::optional<ColumnRange> segment) {
    Strip& strip = StripAt(index);
    auto settings = std::make_unique<CPulrec>();
    settings->CopyFrom(segment ? strip.GetSampleSettings(column) : strip.Settings());
    CAScan shown = strip.GetAScan(column);
    settings->ProcessAScan(shown);
    const GainUnderLevel gain = PrepareForEditing(*settings, strip.Settings(), shown);
    const QByteArray before = SettingsToCompare(*settings);

    std::unique_ptr<CPulrecDlg> screen;
    if (strip.Wide() && !segment) { // a segment has the window of its strip
        screen = std::make_unique<CDLG_MAPulrecSettings>(this, *settings, *strip.Wide(),
                                                         strip.Columns->Traces(column));
    } else {
        screen = std::make_unique<CPulrecDlg>(this);
        screen->SetPostProcessingRecord(*settings);
    }
    screen->SetUp({.Mask = StripTypeToReportFlag(strip.Type()) | m_kind.SettingsNeeds,
                   .Scan = m_kind.Folder});
    screen->CentreWindow();
    connect(screen.get(), &CPulrecDlg::Applied, this, [&] {
        if (!segment && !strip.Segments.HasUserSegments() && SettingsToCompare(*settings) == before)
            return;
        settings->LeaveFreeze();
        if (!segment)
            TakeSeenEchoAsLevel(*settings);
        if (!gain.BringBack(*settings))
            TellWhyGainStays(*this);
        ChangeStrip(index, [&] {
            if (!segment)
                return SetStripSettings(strip, *settings);
            strip.AddSegment(strip.PositionOf(segment->First), strip.PositionOf(segment->End),
                             std::move(settings));
            strip.SettingsEdited = true;
            ReprocessStrip(strip);
        });
    });
    screen->DoModal();
}
