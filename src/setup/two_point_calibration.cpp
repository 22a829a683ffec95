#include "setup/two_point_calibration.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "model/channel/echo_point.h"
#include "ui/buttons.h"
#include "ui/message_box.h"
#include "ui/pictures.h"

#include <QLabel>

std::optional<CPulrec::Calibration> CalibrateOnTwoPoints(const CPulrec& channel, CalibrationPoint a,
                                                         CalibrationPoint b) {
    const bool followsSurface = channel.FollowsInterfaceEcho();
    float delay = (b.Path * a.Time - a.Path * b.Time) / (b.Path - a.Path);
    // Each crest is known to a sample, so that a probe without a delay may seem to have less. Its
    // flanks come early by more than that, and would give a false velocity.
    const bool atFlank = MeasuringPoint(channel.GetMeasMode(), false) == EchoPoint::Flank;
    const double inaccuracy = 2 * channel.GetDisplayWindow().Duration() / channel.ShownSamples();
    if (!followsSurface && !atFlank && double(delay) >= -inaccuracy)
        delay = std::max(delay, 0.0F);
    const float velocity = b.Path * 2000 / (b.Time - delay);
    const CPulrecParam& limits = channel.At(Param::USVelocity);
    const bool delayFits =
        followsSurface || (delay >= 0 && delay <= channel.At(Param::ProbeDelay).Max());
    if (delayFits && velocity > limits.Min() && velocity <= limits.Max())
        return CPulrec::Calibration{.Velocity = velocity, .ProbeDelay = delay};
    return {};
}

// --- Measuring

CAutoCalDlg::CAutoCalDlg(QWidget* parent, CPulrec& channel)
    : CParamDialog(parent, channel, {.Frame = DialogLayout::NoFrame}, {234, 255}) {
    constexpr int Left = 5, Width = 224;
    const auto row = [](int n) { return QPoint(Left, 5 + n * ParamHeight); };
    channel.SetParamValue(Param::MTDSA, channel.GetParamFloat(Param::aStart));
    channel.SetParamValue(Param::MTDSB, channel.GetParamFloat(Param::bStart));
    AddParam(Param::Gain, {row(0), QSize(Width, ParamHeight)});
    AddParam(Param::MTDSA, {row(1), QSize(Width, ParamHeight)});
    AddReadout(TimeA, QStringLiteral("T(A)"), row(2), Width).setText(LangText(Text::NoReading));
    AddParam(Param::MTDSB, {row(3), QSize(Width, ParamHeight)});
    AddReadout(TimeB, QStringLiteral("T(B)"), row(4), Width).setText(LangText(Text::NoReading));
    m_selection.OnlyEnabled = true;

    AddButton(IDCANCEL, {Left, 210, 55, 40}).SetIcon(PictureIcon(PictureId::Cancel), 22, 22);
    AddButton(Back, {71, 210, 40, 40}).SetIcon(PictureIcon(PictureId::Back), 22, 25);
    CSmallButton& calculate = AddButton(Calculate, {110, 210, 80, 40});
    calculate.setText(QStringLiteral("AUTOCAL"));
    calculate.SetFontSize(10);
    AddButton(Next, {189, 210, 40, 40}).SetIcon(PictureIcon(PictureId::Next), 22, 25);
    for (const auto& [id, name] :
         {std::pair(int(IDCANCEL), Text::Cancel), {int(Back), Text::Back}, {int(Next), Text::Next}})
        FindControl(id)->setAccessibleName(LangText(name));
    GoTo(Step::MeasureA);
}

void CAutoCalDlg::GoTo(Step step) {
    m_step = step;
    m_channel.At(Param::MTDSA).Enable(step == Step::MeasureA);
    m_channel.At(Param::MTDSB).Enable(step == Step::MeasureB);
    EnableControl(Back, step != Step::MeasureA);
    EnableControl(Next, step != Step::Ready);
    EnableControl(Calculate, step == Step::Ready);
    m_selection.Select(step == Step::MeasureA ? 1 : step == Step::MeasureB ? 2 : 0);
}

/// Negative without an echo.
static float TimeOfEcho(const RecentReadings& times) {
    return float(times.Median().value_or(-1));
}

void CAutoCalDlg::SetGateTimes(const Readout& a, const Readout& b) {
    const auto take = [this](const Readout& readout, RecentReadings& times, int label) {
        if (readout.Value < 0) {
            times.Clear();
            return SetText(label, readout.Text);
        }
        // Behind the interface gate each echo counts from its own surface: the water may change
        // while the probe goes from one to the other.
        times.Add(double(readout.Value + (m_channel.FollowsInterfaceEcho()
                                              ? 0
                                              : m_channel.GetParamFloat(Param::ProbeDelay))));
        SetText(label, QString::number(double(TimeOfEcho(times)), 'f', 2) + u' ' +
                           LangText(Text::Microsecond));
    };
    if (m_step == Step::MeasureA)
        take(a, m_timesA, TimeA);
    if (m_step != Step::Ready)
        take(b, m_timesB, TimeB);
}

void CAutoCalDlg::OnCommand(int id) {
    switch (id) {
    case Back:
        return GoTo(m_step == Step::Ready ? Step::MeasureB : Step::MeasureA);
    case Next:
        return OnNext();
    case Calculate:
        return OnCalculate();
    case IDOK: // Enter: the keys alone have to get through the steps
        return m_step == Step::Ready ? OnCalculate() : OnNext();
    default:
        return CParamDialog::OnCommand(id);
    }
}

void CAutoCalDlg::OnNext() {
    if (m_channel.Freeze != FreezeMode::Frozen && !HearsInstrument())
        return; // the probe may have moved on since
    constexpr float LeastDistance = 0.0009F;
    const float distance =
        m_channel.GetParamFloat(Param::MTDSB) - m_channel.GetParamFloat(Param::MTDSA);
    if (m_step == Step::MeasureA && m_timesA.Median())
        GoTo(Step::MeasureB);
    else if (m_step == Step::MeasureB && m_timesB.Median() && distance >= LeastDistance)
        GoTo(Step::Ready);
}

void CAutoCalDlg::OnCalculate() {
    const auto result = CalibrateOnTwoPoints(
        m_channel, {m_channel.GetParamFloat(Param::MTDSA), TimeOfEcho(m_timesA)},
        {m_channel.GetParamFloat(Param::MTDSB), TimeOfEcho(m_timesB)});
    if (result) {
        m_result = *result;
        return EndDialog(IDOK);
    }
    GoTo(Step::MeasureA);
    ModalMessageBox(this, LangText(Text::CalibrationWithoutResult), MessageIcon::Error);
}

// --- The result

CAutoCalDlg2::CAutoCalDlg2(QWidget* parent, CPulrec& channel, const CPulrec::Calibration& result)
    : CParamDialog(parent, channel, {.Frame = DialogLayout::NoFrame}, {200, 135}),
      m_result(result) {
    const bool inches = channel.InInches();
    AddResult(Velocity, LangText(Text::Velocity), {5, 5}, 190)
        .setText(TrimmedNumber(double(result.Velocity), inches ? 1 : 0) + u' ' +
                 LangText(inches ? Text::InchesPerMs : Text::MetresPerSecond));
    // Behind the interface gate the echo sets the zero, and Apply leaves the delay alone.
    const QString delay =
        channel.At(Param::ProbeDelay).IsEnabled()
            ? TrimmedNumber(double(result.ProbeDelay), 2) + u' ' + LangText(Text::Microsecond)
            : LangText(Text::NoReading);
    AddResult(ProbeDelay, LangText(Text::ProbeDelay), {5, 50}, 190).setText(delay);
    CSmallButton::SetCommonFontSize({&AddButton(Apply, {5, 95, 90, 35}, Text::Apply),
                                     &AddButton(IDCANCEL, {105, 95, 90, 35}, Text::Cancel)},
                                    12);
}

void CAutoCalDlg2::OnInitDialog() {
    CentreWindow();
    TakeKeys();
}

void CAutoCalDlg2::OnCommand(int id) {
    if (id != Apply && id != IDOK)
        return CParamDialog::OnCommand(id);
    m_channel.ApplyCalibration(m_result);
    EndDialog(IDOK);
}
