#include "setup/delta_s_dialog.h"

#include "foundation/language.h"
#include "model/channel/pulrec.h"
#include "report/print_report.h"
#include "ui/param_control.h"

#include <QLabel>

CDeltaSDlg::CDeltaSDlg(QWidget* parent, CPulrec& channel, Pictures pictures)
    : CParamDialog(parent, channel, {.Frame = DialogLayout::NoFrame}, {250, 130}),
      m_pictures(std::move(pictures)) {
    const CParamControl& velocity = AddParam(Param::SecondUS, {5, 5, 240, ParamHeight});
    m_selection.Select(0);
    AddResult(Result, QStringLiteral("Δs"), {5, 50}, 240);
    AddButton(Close, {5, 95, 115, 30}, Text::Close);
    AddButton(Print, {130, 95, 115, 30}, Text::Print);
    // No A-scan follows on a frozen channel.
    connect(&velocity, &CParamControl::ValueChanged, this, &CDeltaSDlg::ShowResult);
    ShowResult();
}

void CDeltaSDlg::UpdateResult(const Readout& readout) {
    const bool measured = readout.Text != LangText(Text::NoReading);
    m_distance = measured ? std::optional(readout.Value) : std::nullopt;
    ShowResult();
}

void CDeltaSDlg::ShowResult() {
    const float second = m_channel.GetParamFloat(Param::SecondUS);
    const float own = m_channel.GetParamFloat(Param::USVelocity);
    SetText(Result, m_distance ? m_channel.FormatLength(*m_distance * second / own)
                               : LangText(Text::NoReading));
}

void CDeltaSDlg::OnCommand(int id) {
    if (id == Print)
        PrintResult();
    else
        EndDialog(IDCANCEL);
}

void CDeltaSDlg::PrintResult() {
    PrintReport(this, [this](CPrinter& printer) {
        ChannelReportParts parts = m_pictures ? m_pictures() : ChannelReportParts();
        parts.Velocity = m_channel.GetParamFloat(Param::SecondUS);
        parts.DeltaS = Control<QLabel>(Result).text();
        WriteReport(m_channel, printer, parts);
    });
}
