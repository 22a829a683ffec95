#include "setup/measurement_tools.h"

#include "foundation/language.h"
#include "model/channel/echo_point.h"
#include "setup/curve_dialog.h"
#include "setup/two_point_calibration.h"
#include "ui/buttons.h"
#include "ui/pictures.h"
#include "ui/zoom.h"

CMeasDialog::CMeasDialog(QWidget* parent, CPulrec& channel)
    : CParamDialog(parent, channel, {.Frame = DialogLayout::NoFrame}, {117, 139}) {
    const std::pair<PictureId, QString> buttons[] = {
        {PictureId::ToolCurvedSurface, LangText(Text::CurvedSurface)},
        {PictureId::ToolTwoPoint, LangText(Text::TwoPointCalibration)},
        {PictureId::ToolSecondVelocity, channel.At(Param::SecondUS).GetLabel()},
        {PictureId::ToolClose, LangText(Text::Close)}};
    for (int i = 0; const auto& [picture, name] : buttons) {
        CSmallButton& button = AddButton(FirstButton + i, {3, 3 + 34 * i, 111, 31});
        button.SetIcon(PictureIcon(picture), 100, 24);
        button.setAccessibleName(name);
        button.setEnabled(CanUse(Tool(++i), channel));
    }
}

bool CMeasDialog::CanUse(Tool tool, const CPulrec& channel) {
    const auto value = [&](Param param) { return channel.GetParamFloat(param); };
    switch (tool) {
    case CurvedSurface:
        return channel.GetParamInt(Param::Angle) > 0;
    case TwoPointCalibration:
        return channel.At(Param::USVelocity).IsEnabled() && // a file's would not take the result
               channel.IsGateInRange(0) && channel.IsGateInRange(1) && !channel.DgsApplied &&
               value(Param::bStart) >= value(Param::aStart) + value(Param::aWidth);
    case SecondVelocity:
        return channel.GetReadoutKind() == ReadoutKind::SoundPathBetween;
    case NoTool:
        break;
    }
    return true;
}

void CMeasDialog::OnCommand(int id) {
    if (id == IDCANCEL)
        EndDialog(NoTool);
    else if (const QWidget* button = FindControl(id); button && button->isEnabled())
        EndDialog(id - FirstButton + 1);
}

void CMeasDialog::OnKey(InstrumentKey key) {
    OnCommand(key == InstrumentKey::Escape ? IDCANCEL
                                           : FirstButton + int(key) - int(InstrumentKey::F1));
}

void MeasurementTools::Run(QWidget* screen, CPulrec& channel, const QWidget* button) {
    CMeasDialog menu(screen, channel);
    menu.SetAnchor(button->mapToGlobal(button->rect().bottomRight()) +
                   QPoint(menu.width(), 0) * ZoomOf(*button));
    const int tool = menu.DoModal();
    if (tool == CMeasDialog::CurvedSurface) {
        CCurveDlg(screen, channel).DoModal();
    } else if (tool == CMeasDialog::TwoPointCalibration) {
        Calibrate(screen, channel);
    } else if (tool == CMeasDialog::SecondVelocity) {
        CDeltaSDlg dialog(screen, channel, ReportPictures);
        m_deltaS = &dialog;
        UpdateReadouts(channel);
        dialog.DoModal();
    }
}

void MeasurementTools::Calibrate(QWidget* screen, CPulrec& channel) {
    CAutoCalDlg dialog(screen, channel);
    m_calibration = &dialog;
    UpdateReadouts(channel);
    if (dialog.DoModal() == IDOK)
        CAutoCalDlg2(screen, channel, dialog.Result()).DoModal();
}

void MeasurementTools::UpdateReadouts(const CPulrec& channel) {
    const CAScan& scan = channel.CurrentAScan();
    const Readout none{.Text = LangText(Text::NoReading)};
    const auto readout = [&](ReadoutKind kind) {
        return channel.FormatReadout(scan, kind).value_or(none);
    };
    if (m_calibration) // what stays below its gate can be read, but may be noise
        m_calibration->SetGateTimes(HasFlank(scan.GateA) ? readout(ReadoutKind::TimeA) : none,
                                    HasFlank(scan.GateB) ? readout(ReadoutKind::TimeB) : none);
    if (m_deltaS)
        m_deltaS->UpdateResult(readout(ReadoutKind::SoundPathBetween));
}
