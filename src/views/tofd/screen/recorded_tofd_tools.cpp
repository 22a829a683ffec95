#include "foundation/language.h"
#include "foundation/number_text.h"
#include "foundation/value_texts.h"
#include "setup/inspection_data_dialog.h"
#include "ui/message_box.h"
#include "views/scan/settings_edit.h"
#include "views/tofd/screen/probe_dialog.h"
#include "views/tofd/screen/readouts.h"
#include "views/tofd/screen/recorded_tofd.h"
#include "views/tofd/screen/tofd_menu.h"

// What the commands of the TOFD screen do. The menu follows by itself.

void CTOFDPPDlg::OnCommand(int id) {
    if (!IsLoaded() || !(OnDisplayCommand(id) || OnProcessingCommand(id) || OnMeasuringCommand(id)))
        CDLGT_BaseScanPP::OnCommand(id);
}

bool CTOFDPPDlg::OnDisplayCommand(int id) {
    if (id == CmdTofdInspectionData) {
        ShowInspectionData();
        return true;
    }
    if (id >= CmdZoom100 && id <= CmdZoom400) {
        Scan().Change([id](TofdData& scan) { scan.SetVerticalZoom(id - CmdZoom100); });
        return true;
    }
    TofdDisplay display = Scan().Data()->Display();
    if (id == CmdGrayscale || id == CmdThermal)
        display.Palette = TofdPalette(id - CmdGrayscale);
    else if (id == CmdRectified)
        display.Rectified = !display.Rectified;
    else if (id == CmdNegative || id == CmdPositive)
        display.Logic = TofdLogic(id - CmdNegative);
    else if (id >= CmdNatural && id <= CmdSharp)
        display.Contrast = TofdContrast(id - CmdNatural);
    else
        return false;
    Scan().Change([&display](TofdData& scan) { scan.SetDisplay(display); });
    if (id >= CmdNegative && id <= CmdSharp)
        SaveDisplaySettings(display);
    return true;
}

bool CTOFDPPDlg::OnProcessingCommand(int id) {
    CTOFDPPCtrl& view = Scan();
    switch (id) {
    case CmdProbeSettings:
        ChangeProbeSettings();
        break;
    case CmdMarkZeroLine:
        view.BeginZeroLinePick();
        break;
    case CmdLinearizationOn:
    case CmdSaftOn:
        if (view.Data()->IsLinearized() || MayLinearize(view.Data()->Geometry()))
            view.Change([id](TofdData& scan) {
                id == CmdSaftOn ? scan.SetSaft(true) : scan.SetLinearized(true);
            });
        break;
    case CmdLinearizationOff:
        view.Change([](TofdData& scan) { scan.SetLinearized(false); });
        break;
    case CmdSaftOff:
        view.Change([](TofdData& scan) { scan.SetSaft(false); });
        break;
    case CmdRemovalOn:
        view.SwitchOn(CTOFDPPCtrl::WaveTool::Removal);
        break;
    case CmdRemovalOff:
        view.Change(&TofdData::RestoreLateralWave);
        break;
    case CmdStraighteningOn:
        view.SwitchOn(CTOFDPPCtrl::WaveTool::Straightening);
        break;
    case CmdStraighteningOff:
        view.Change(&TofdData::EndStraightening);
        break;
    case CmdTofdStandardLevelOn:
    case CmdTofdStandardLevelOff:
        view.Change([id](TofdData& scan) { scan.SetStandardLevel(id == CmdTofdStandardLevelOn); });
        break;
    case CmdFlip:
        view.Change(&TofdData::ReverseDirection);
        m_camera.ShowRecordedFrame(0);
        break;
    default:
        return false;
    }
    return true;
}

bool CTOFDPPDlg::OnMeasuringCommand(int id) {
    if (id == CmdMeasureLength)
        Scan().BeginMeasurement(CTOFDPPCtrl::Measurement::Length);
    else if (id == CmdMeasureHeight)
        Scan().BeginMeasurement(CTOFDPPCtrl::Measurement::Height);
    else if (id == CmdClearLast)
        Scan().Change([](TofdData& scan) {
            if (!scan.Measurements.empty())
                scan.Measurements.pop_back();
        });
    else if (id == CmdClearAll)
        Scan().Change([](TofdData& scan) { scan.Measurements.clear(); });
    else
        return false;
    return true;
}

void CTOFDPPDlg::RefreshStandardLevel() {
    TofdData& scan = *Scan().Data();
    if (scan.Segments().HasUserSegments())
        scan.BaseSettings().EnableStandardLevel(false);
    else
        TakeSeenEchoAsLevel(scan.BaseSettings());
}

bool CTOFDPPDlg::MayLinearize(const TofdGeometry& probes) {
    const int lost = probes.FindDepthScale() ? Scan().Data()->CountWithoutDepth(probes) : 0;
    return lost == 0 ||
           ModalMessageBox(this, LangText(Text::MeasuredWithoutDepthQuestion).arg(lost),
                           MessageIcon::Question, MessageButtons::YesElseNo) == IDYES;
}

// --- The probes

void CTOFDPPDlg::ChangeProbeSettings() {
    do {
        const TofdData& scan = *Scan().Data();
        const TofdGeometry probes = scan.Geometry();
        const TofdData::ProbeSettings present = {.Velocity = probes.Velocity,
                                                 .ProbeDelay = probes.ProbeDelay,
                                                 .Separation = probes.Separation};
        CTOFDSettings dialog(present, scan.Imperial, this);
        if (dialog.DoModal() != IDOK)
            return;
        const TofdData::ProbeSettings chosen = dialog.Values();
        if (chosen != present && (!scan.IsLinearized() || MayLinearize(scan.GeometryWith(chosen))))
            Scan().Change([&chosen](TofdData& changed) { changed.SetProbeSettings(chosen); });
    } while (WantsOtherProbeSettings());
}

bool CTOFDPPDlg::WantsOtherProbeSettings() {
    return !Scan().Data()->GetDepthScale() &&
           ModalMessageBox(this, LangText(Text::LateralWaveOutsideQuestion), MessageIcon::Question,
                           MessageButtons::YesNo) == IDYES;
}

void CTOFDPPDlg::OfferProbeSettings() {
    if (WantsOtherProbeSettings())
        ChangeProbeSettings();
}

void CTOFDPPDlg::OnZeroLineMarked(TofdData::ZeroLine result) {
    if (result == TofdData::ZeroLine::ImpossibleDelay)
        ModalMessageBox(this, LangText(Text::ZeroLineImpossible), MessageIcon::Error);
    else
        OfferProbeSettings();
}

void CTOFDPPDlg::ShowInspectionData() {
    const TofdData& scan = *Scan().Data();
    const bool timeBased = scan.ScanTime != 0;
    CInspDataDlg(
        this,
        {.Name = scan.ScanName,
         .Length = TrimmedNumber(scan.ScanLength, 3) + u' ' + LengthUnitText(scan.Imperial),
         .Seconds = timeBased ? QString::number(scan.ScanTime) : QString(),
         .Encoder = timeBased ? QString() : scan.InspectionName,
         .Averaging = scan.Averaging < 2 ? LangText(Text::Off) : QString::number(scan.Averaging)})
        .DoModal();
}
