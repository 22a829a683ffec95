#include "setup/cscan/airborne_velocity_page.h"

#include "foundation/inch.h"
#include "foundation/language.h"
#include "link/instrument_connection.h"
#include "setup/cscan/page_params.h"
#include "ui/param_control.h"
#include "ui/pictures.h"

#include <QLabel>

static const PageParam AirVelocityParam{
    CDLG_AirborneVelocity::Velocity,
    Text::VelocityInAir,
    {280, 380, 0, {1, 2, 10, 20}},
    {280 / MillimetresPerInchF, 380 / MillimetresPerInchF, 1, {0.1F, 0.2F, 1, 2}},
    0,
    Text::MetresPerSecond,
    Text::InchesPerMs};

CDLG_AirborneVelocity::CDLG_AirborneVelocity()
    : CSetupPage(LangText(Text::AirborneVelocitySetup), {465, 300}) {
    m_functionKeys = 0; // they are the buttons'
    const auto left = [](int top) { return QRect(5, top, 250, RowHeight); };
    AddParam(AirVelocityParam, left(5), m_calc.MetresPerSecond() / m_factor);
    AddParam(LengthReadout(ZeroOffset, Text::ZeroOffset), left(50), 0);
    AddButton(ShortDistance, Text::GetShortDistance, left(115));
    AddButton(LongDistance, Text::GetLongDistance, left(160));
    AddButton(Repeat, Text::Repeat, left(205));
    AddButton(Exit, Text::Back, {5, 255, 70, RowHeight})
        .SetIcon(PictureIcon(PictureId::Back), 16, 16);
    AddParam(LengthReadout(CurrentDistance, Text::CurrentDistance), {260, 5, 200, RowHeight}, 0);
    AddParam(LengthReadout(TargetDistance, Text::TargetDistance, 0, 1), {260, 50, 200, RowHeight},
             0);
    AddPicture(Picture, PictureId::AirborneShort, {260, 95});
}

CDLG_AirborneVelocity::~CDLG_AirborneVelocity() {
    InstrumentLink().SendCalibrationKind(CalibrationKind::End);
    InstrumentLink().SendTrackingMode(0);
    if (CInstrumentConnection* connection = InstrumentConnection())
        connection->CalibrationFiles().ForgetPending();
}

void CDLG_AirborneVelocity::OnInitDialog() {
    m_selection.Select(ParamSelection::NoControl);
    CInstrumentLink& link = InstrumentLink();
    link.SendTrackingMode(2);
    if (CInstrumentConnection* connection = InstrumentConnection())
        connection->CalibrationFiles().SendCalibrationToInstrument(CalibrationKind::Airborne,
                                                                   CalibrationFile::Main);
    link.SetDataStreaming(link.IsStreaming()); // no screen has asked for records so far
}

void CDLG_AirborneVelocity::ShowState() {
    const bool atShort = m_stage == Stage::Short, canTake = m_signal.Present && HearsInstrument();
    ShowValue(ZeroOffset, m_calc.ZeroOffset() / m_factor);
    ShowValue(TargetDistance, (atShort ? m_target : 2 * m_target) / m_factor);
    Control<QLabel>(Picture).setPixmap(
        PicturePixmap(atShort ? PictureId::AirborneShort : PictureId::AirborneLong));
    EnableControl(ShortDistance, canTake && atShort);
    EnableControl(LongDistance, canTake && m_stage == Stage::Long);
    EnableControl(Repeat, m_signal.Present);
}

void CDLG_AirborneVelocity::OnParamChanged(int) {
    m_calc =
        m_calc.WithVelocity(std::clamp(ValueOf(Velocity) * m_factor, CPositionCalc::LeastVelocity,
                                       CPositionCalc::MostVelocity),
                            m_target);
    SavePositionCalc(m_calc);
}

void CDLG_AirborneVelocity::OnButton(int id) {
    if (id == Exit) {
        OnBack();
    } else if (id == Repeat) {
        m_stage = Stage::Short;
    } else if (id == ShortDistance) {
        m_shortTime = TimeNow();
        m_stage = Stage::Long;
    } else if (id == LongDistance) {
        m_stage = Stage::Done;
        Calibrate();
    }
}

void CDLG_AirborneVelocity::Calibrate() {
    const auto calibrated =
        m_calc.Calibrated(m_target, m_calc.Distance(m_shortTime), m_calc.Distance(TimeNow()));
    if (!calibrated) {
        ModalMessageBox(this, LangText(Text::CalibrationFailed), MessageIcon::Error);
        return;
    }
    m_calc = *calibrated;
    SavePositionCalc(m_calc);
    ShowValue(Velocity, m_calc.MetresPerSecond() / m_factor);
}

void CDLG_AirborneVelocity::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::F1 || key == InstrumentKey::F2) {
        // The second may open a box, which must not run inside the key's handling.
        const auto& button =
            Control<QAbstractButton>(key == InstrumentKey::F1 ? ShortDistance : LongDistance);
        QTimer::singleShot(0, &button, &QAbstractButton::click);
    } else if (key == InstrumentKey::F3) {
        OnCommand(Repeat);
    } else if (key != InstrumentKey::F8 && key != InstrumentKey::Enter) {
        CSetupPage::OnKey(key);
    }
}

void CDLG_AirborneVelocity::OnDataPacket(const CLinkDataRecord& record) {
    const bool before = m_signal.Present;
    const bool news =
        m_signal.Take(record, record.airborneStatus == 1 && record.travelTimes[1] > 0);
    if (news && (m_signal.Present || record.airborneCode == -1))
        ShowProbePopup(m_signal.Present);
    if (m_signal.Present != before) {
        m_stage = Stage::Short;
        Refresh();
    }
    if (m_signal.Present)
        ShowValue(CurrentDistance, m_calc.Distance(TimeNow()) / m_factor);
}

void CDLG_AirborneVelocity::OnBack() {
    SavePositionCalc(m_calc);
    Leave(PageResult::Back);
}
