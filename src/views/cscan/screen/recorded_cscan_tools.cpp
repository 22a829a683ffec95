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
        return begin(Mode::SectionLine, CScanSidePanel::EndViewPage);
    case ProfilingY1:
        m_distancesBeforeSlice |= std::exchange(view.DistanceMap, false);
        return begin(Mode::DepthSlice, CScanSidePanel::EndViewPage);
    default:
        return false;
    }
}

void CDLGT_CScanPP::OnPickEnded() {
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
    if (ChooseColoring(entry, *m_scan, m_scan->Colors, this))
        Rebuild();
    ShowView();
}

void CDLGT_CScanPP::OnNormalizedCheck(bool on) {
    if (!m_plan.Data())
        return;
    m_scan->Normalized = on;
    m_scan->IsFloorMap() ? ShowView() : Rebuild();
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

void CDLGT_CScanPP::EditFilter() {
    const CColorRepresentation& colors = m_scan->Colors;
    const ColorMode mode = m_scan->ShownColorMode();
    const CScanDepthWindow gate = m_scan->WholeDepth();
    CScanFilter filter = m_scan->Filter;
    if (!m_scan->IsFiltered())
        filter.TakeOver(m_lastFilter, mode);
    const CScanDepthWindow depths = filter.DepthsIn(gate);
    CDLG_FilterSet dialog(
        {ColorScaleOf(*m_scan), {filter.CutOn(colors, mode), depths.Start, depths.End}}, this);
    if (dialog.DoModal() != IDOK)
        return;
    const ScanFilter& chosen = dialog.Filter();
    filter.SetCut(chosen.Level, colors, mode);
    filter.SetDepths({float(chosen.MinDistance), float(chosen.MaxDistance)}, gate);
    m_side.Select(CScanSidePanel::EndViewPage);
    m_lastFilter.TakeOver(filter, mode);
    SetFilter(filter);
}

void CDLGT_CScanPP::EndFilter() {
    CScanFilter filter = m_scan->Filter;
    filter.TakeOver({}, m_scan->ShownColorMode());
    SetFilter(filter);
}

void CDLGT_CScanPP::SetFilter(const CScanFilter& filter) {
    const CScanDepthWindow before = m_scan->DepthWindow();
    m_scan->Filter = filter;
    if (m_scan->DepthWindow() == before)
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
