#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "setup/gain_dialog.h"
#include "tools/filter_dialog.h"
#include "ui/message_box.h"
#include "views/cscan/cscan_readouts.h"
#include "views/cscan/screen/cscan_coloring.h"
#include "views/cscan/screen/cscan_menu.h"
#include "views/cscan/screen/recorded_cscan.h"
#include "views/cscan/screen/roi_edit.h"
#include "views/cscan/volume/view_3d_dialog.h"

// --- What only needs another picture

bool CDLGT_CScanPP::ChangeView(int id) {
    using namespace CScanCommand;
    CScanView& view = m_scan->View;
    switch (id) {
    case Flip:
        view.Flipped = !view.Flipped;
        break;
    case Amplitude:
    case Distance:
        view.DistanceMap = id == Distance;
        m_distancesBeforeSlice = false;
        break;
    case ThicknessOn:
    case ThicknessOff:
        view.ThicknessMask = id == ThicknessOn;
        break;
    case CurvatureOn:
    case CurvatureOff:
        view.CurvedSection = id == CurvatureOn;
        break;
    case MarkOff:
        view.Mark.reset();
        break;
    case MeasurementOff:
        if (std::ranges::count(view.Cursors, true, &CScanMeasureItem::On) == 0 ||
            MayDelete(this, Text::DeleteMeasurementQuestion))
            view.Cursors = {};
        break;
    case ProfilingOff:
        view.Section.Mode = CScanSectionState::Kind::Off;
        BringDistancesBack();
        break;
    case VirtualAScanOff:
        view.Line = {};
        break;
    case PropViewLength:
    case PropViewWidth:
    case PropViewOff:
        view.Mark.reset();
        m_plan.SetProjectionMode(id == PropViewLength  ? CScanProportion::Length
                                 : id == PropViewWidth ? CScanProportion::Width
                                                       : CScanProportion::Off);
        break;
    default:
        return false;
    }
    return true;
}

bool CDLGT_CScanPP::BeginPick(int id) {
    using namespace CScanCommand;
    using Mode = CScanMouseMode;
    CScanView& view = m_scan->View;
    const auto begin = [this](Mode mode, auto... shown) {
        (m_side.Select(shown), ...);
        m_plan.EnterMouseMode(mode);
        return true;
    };
    switch (id) {
    case MarkOn:
        return begin(Mode::Mark, CScanSidePanel::AScanPage);
    case MeasureLength:
        return begin(Mode::Length, CScanMeasure::Length);
    case MeasureWidth:
        return begin(Mode::Width, CScanMeasure::Width);
    case MeasureHeight:
        return begin(Mode::Depth, CScanMeasure::Depth);
    case VirtualAScanOn:
        return begin(Mode::VirtualAScan);
    case Polygon:
        return begin(Mode::Polygon);
    case View3DSegment:
        view.Mark.reset();
        return begin(Mode::Segment);
    case ProfilingLX:
        m_curvatureBeforeProfile = std::exchange(view.CurvedSection, false);
        return begin(Mode::SectionLine, CScanSidePanel::EndViewPage);
    case ProfilingY1:
        m_distancesBeforeSlice |= std::exchange(view.DistanceMap, false);
        return begin(Mode::DepthSlice, CScanSidePanel::EndViewPage);
    default:
        return false;
    }
}

void CDLGT_CScanPP::OnPickEnded() {
    if (std::exchange(m_curvatureBeforeProfile, false))
        m_scan->View.CurvedSection = true;
    BringDistancesBack();
    ShowView();
}

void CDLGT_CScanPP::BringDistancesBack() {
    if (m_scan->View.Section.Mode != CScanSectionState::Kind::Slice &&
        std::exchange(m_distancesBeforeSlice, false))
        m_scan->View.DistanceMap = true;
}

// --- What changes the levels

void CDLGT_CScanPP::Rebuild() {
    m_plan.Suspend();
    m_work.Start(
        this, {},
        [scan = m_scan.get()](JobContext& job) {
            return GuardFileOperation([&] {
                scan->RebuildFromRecords(job);
                return ResultCode::Ok;
            });
        },
        [this](std::future<ResultCode>& outcome) {
            if (const ResultCode result = outcome.get(); result != ResultCode::Ok) {
                // Half a picture would pass for a sound plate.
                ShowResultMessage(this, result);
                return OnCancel();
            }
            m_side.AScan.UpdateAll();
            m_plan.Resume();
            m_side.ShowParts();
            ShowView();
        });
}

void CDLGT_CScanPP::OnColoringChanged(int entry) {
    if (!m_plan.Data())
        return;
    const CColorRepresentation before = m_scan->Colors;
    if (ChooseColoring(entry, *m_scan, m_scan->Colors, this)) {
        KeepCut(before);
        Rebuild();
    }
    ShowView();
}

void CDLGT_CScanPP::OnNormalizedCheck(bool on) {
    if (!m_plan.Data())
        return;
    const bool changes = std::exchange(m_scan->Normalized, on) != on;
    if (m_scan->IsFloorMap())
        return ShowView();
    if (changes) {
        std::swap(m_scan->View.LinearCut, m_otherCut);
        m_movedCut.reset();
    }
    Rebuild();
}

void CDLGT_CScanPP::ChangeGain() {
    CPulrec trial;
    trial.CopyFrom(m_scan->Channel());
    CGCDlg dialog({}, CGCDlg::Mode::Gain, trial, this);
    // The gain that is in force is no change, and no report may call it one.
    if (dialog.DoModal() != IDOK || dialog.Gain() == m_scan->Channel().GetParamFloat(Param::Gain))
        return;
    m_scan->SetGain(dialog.Gain());
    Rebuild();
}

static ScanFilter FilterOf(const CScanData& scan) {
    return {scan.ChosenCut(), scan.DepthWindow.Start, scan.DepthWindow.End};
}

void CDLGT_CScanPP::EditFilter() {
    const bool again = !m_scan->IsFiltered() && m_formerFilter &&
                       m_formerFilter->Whole == m_scan->WholeDepth() &&
                       m_formerFilter->Mode == m_scan->ShownColorMode();
    ScanFilter proposed = again ? m_formerFilter->Filter : FilterOf(*m_scan);
    if (again)
        proposed.Level = CutOnOtherScale(proposed.Level, m_formerFilter->Colors, m_scan->Colors,
                                         m_formerFilter->Mode);
    CDLG_FilterSet dialog({ColorScaleOf(*m_scan), proposed}, this);
    if (dialog.DoModal() != IDOK)
        return;
    const ScanFilter& filter = dialog.Filter();
    m_side.Select(CScanSidePanel::EndViewPage);
    SetFilter(filter.Level, {float(filter.MinDistance), float(filter.MaxDistance)});
}

void CDLGT_CScanPP::EndFilter() {
    if (m_scan->IsFiltered())
        m_formerFilter = {FilterOf(*m_scan), m_scan->WholeDepth(), m_scan->ShownColorMode(),
                          m_scan->Colors};
    SetFilter(NoFilterCut, m_scan->WholeDepth());
}

/// The filter stays at its decibels when the scale of the colours changes, also when it comes back
/// from beyond that.
void CDLGT_CScanPP::KeepCut(const CColorRepresentation& before) {
    const auto which = m_scan->ShowsSecondVolume() ? &CScanView::DacCut : &CScanView::LinearCut;
    const ColorMode mode = m_scan->ShownColorMode();
    int16_t& cut = m_scan->View.*which;
    if (!m_movedCut || m_movedCut->Cut != which || m_movedCut->Mode != mode)
        m_movedCut = {which, cut, mode, before};
    cut = int16_t(CutOnOtherScale(m_movedCut->Level, m_movedCut->Colors, m_scan->Colors, mode));
}

void CDLGT_CScanPP::SetFilter(int cut, const CScanDepthWindow& window) {
    m_movedCut.reset();
    m_scan->ChosenCut() = int16_t(cut);
    const bool sameDepths = m_scan->DepthWindow == window;
    m_scan->SetDepthWindow(window);
    if (sameDepths)
        ShowView();
    else
        Rebuild();
}

void CDLGT_CScanPP::OnRoi() {
    const std::optional<CAScan> marked = m_scan->MarkedAScan();
    if (!marked) {
        ModalMessageBox(this, LangText(Text::MarkPointWithData), MessageIcon::Information);
        return;
    }
    CDLG_ROIEdit dialog(m_scan->Channel(), *marked, m_scan->RecordedGate, this);
    if (dialog.DoModal() != IDOK)
        return;
    if (const ResultCode result = m_scan->SetGate(dialog.Gate()); result != ResultCode::Ok)
        return ShowResultMessage(this, result);
    Rebuild();
}

// --- 3D

void CDLGT_CScanPP::OpenVolumeView(const VolumeRange& range) {
    if (!CCTL_3DViewer::IsAvailable()) {
        ModalMessageBox(this, LangText(Text::NoOpenGl));
        return;
    }
    m_work.Start(
        this, {},
        [scan = m_scan.get(), range](JobContext&) {
            return BuildVolumeFaces(scan->Volume(), range);
        },
        [this](std::future<std::optional<VolumeFaces>>& outcome) {
            std::optional<VolumeFaces> faces = outcome.get();
            if (!faces)
                return ShowResultMessage(this, ResultCode::OutOfMemory);
            CDLG_3DView({std::move(*faces), m_plan.ColorTable(), m_scan->View.DistanceMap,
                         m_scan->InInches(), m_scan->View.Flipped},
                        InspectionFolder(), this)
                .DoModal();
        });
}
