#include "setup/zero_calibration.h"

#include "ascan/ascan_painter.h"
#include "foundation/text.h"
#include "link/instrument_link.h"
#include "ui/theme.h"

#include <QPainter>

static constexpr ControlLayout ZeroCalibrationControls[] = {
    {.Id = CZeroCalib::Trace, .Factory = Make<CAScanPainter>},
    {.Id = CZeroCalib::Calibrate, .Factory = Make<CSmallButton>, .TextId = Text::ZeroCalibration},
    {.Id = CZeroCalib::Close, .Factory = Make<CSmallButton>, .TextId = Text::Close},
};

CZeroCalib::CZeroCalib(QWidget* parent) : CZeroCalib(parent, GetActivePulrec()) {}

CZeroCalib::CZeroCalib(QWidget* parent, CPulrec& channel)
    : CBaseDialog({.Controls = ZeroCalibrationControls, .Frame = DialogLayout::NoFrame}, parent) {
    ResizeClient({420, 265});
    auto& trace = Control<CAScanPainter>(Trace);
    trace.MayEnlarge = false;
    trace.AttachPulrec(&channel);
    trace.setGeometry(10, 10, 400, 210);
    PlaceControl(Calibrate, {10, 225, 170, 30});
    PlaceControl(Close, {300, 225, 110, 30});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(Calibrate), &Control<CSmallButton>(Close)}, 12);
}

void CZeroCalib::OnInitDialog() {
    CentreWindow();
    TakeKeys();
    m_instrument.emplace(this);
    connect(&m_silence, &SilenceWatch::Silent, &Control<CAScanPainter>(Trace).View(),
            &CCTL_AScanZ8M1::ClearTrace);
    OnCommand(Calibrate);
}

void CZeroCalib::OnCommand(int id) {
    if (id == Calibrate)
        InstrumentLink().Send(Command::ZeroCalibration);
    else if (id != IDOK)
        EndDialog(IDOK);
}

intptr_t CZeroCalib::OnMessage(const Message& message) {
    if (message.id != MessageId::AScanData)
        return CBaseDialog::OnMessage(message);
    m_silence.Restart();
    const CLinkDataRecord& record = **message.Data<const CLinkDataRecord*>();
    if (!record.channels.empty() && !record.channels.front().scans.empty())
        Control<CAScanPainter>(Trace).View().ShowAScan(*record.channels.front().scans.back());
    return 0;
}

void CZeroCalib::done(int result) {
    if (m_instrument)
        InstrumentLink().SendCalibrationKind(CalibrationKind::End);
    m_instrument.reset();
    CBaseDialog::done(result);
}

void CZeroCalib::OnPaint(QPainter& painter) {
    painter.setPen(ThemeColor(ThemeText));
    painter.drawRect(ClientRect().adjusted(0, 0, -1, -1));
}
