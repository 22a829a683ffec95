#include "setup/gain_dialog.h"

#include "foundation/text.h"
#include "model/channel/pulrec.h"
#include "ui/param_control.h"

CGCDlg::CGCDlg(const TargetRef& owner, Mode mode, CPulrec& channel, QWidget* parent)
    : CParamDialog(parent, channel, {.Frame = DialogLayout::OwnFrame}, {222, 83}), m_mode(mode),
      m_gain(channel.GetParamFloat(Param::Gain)) {
    setWindowTitle(QStringLiteral("Pelvista"));
    constexpr Param Shown[] = {Param::Gain, Param::AGain, Param::BGain};
    CParamControl& control = AddParam(Shown[int(mode)], {3, 3, 216, ParamHeight});
    control.SetChannel(nullptr);
    connect(&control, &CParamControl::ValueChanged, this, [owner](Param param) {
        Send(owner, {MessageId::ParamValue, int(param)});
    });
    m_selection.Select(0);
    AddButton(IDOK, {3, 46, 104, 34}, Text::Ok);
    AddButton(SecondButton, {115, 46, 104, 34}, mode == Mode::Gain ? Text::Cancel : Text::Off);
}

void CGCDlg::OnCommand(int id) {
    if (id != SecondButton)
        return CParamDialog::OnCommand(id);
    if (m_mode == Mode::GateA)
        return m_channel.SetAGainFromGain();
    if (m_mode == Mode::GateB)
        return m_channel.SetBGainFromGain();
    EndDialog(IDCANCEL);
}

void CGCDlg::OnOK() {
    m_gain = m_channel.GetParamFloat(Param::Gain);
    EndDialog(IDOK);
}

void CGCDlg::done(int result) {
    if (m_mode == Mode::Gain)
        m_channel.SetParamValue(Param::Gain, m_gain);
    CParamDialog::done(result);
}
