#include "setup/cscan/linear_encoder_page.h"

#include "foundation/inch.h"
#include "foundation/language.h"
#include "link/instrument_link.h"
#include "setup/cscan/page_params.h"
#include "ui/buttons.h"
#include "ui/pictures.h"
#include "ui/theme.h"

#include <QPainter>

void CCTL_XYEncoderLinearSettings::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const QRect plot = rect().adjusted(12, 19, -12, -19);
    painter.fillRect(rect(), ThemeColor(ThemeImageBackground));
    painter.fillRect(plot.adjusted(-1, -1, 1, 1), ThemeColor(ThemeImageFrame));
    painter.fillRect(plot, Qt::white);
}

static const PageParam ShapeWidthParam{
    CDLG_CXYEncoderLinearSettings::ShapeWidth,
    Text::ShapeWidth,
    {1, 100, 0, {1, 2, 5, 10, 20}},
    {1 / MillimetresPerInchF, 100 / MillimetresPerInchF, 2, {0.05F, 0.1F, 0.2F, 0.5F, 1, 2}}};

CDLG_CXYEncoderLinearSettings::CDLG_CXYEncoderLinearSettings()
    : CSetupPage(LangText(Text::LinearSettings), {788, 569}) {
    m_functionKeys = 2;
    AddGroup(1462, QStringLiteral("FS"), {24, 5, 230, 114});
    AddParam(BaseWidthParam(Base), {29, 30, 220, RowHeight}, InInches() ? 8 : 200);
    AddParam(RegionWidthParam(RegionWidth), {29, 73, 220, RowHeight}, InInches() ? 6 : 150);
    AddGroup(1465, QStringLiteral("ZL"), {259, 5, 230, 114});
    AddParam(LengthReadout(XCoor, Text::XCoordinate), {264, 30, 220, RowHeight}, 0);
    AddButton(SetZeroLine, Text::SetZeroLine, {264, 73, 220, RowHeight}).setEnabled(false);
    AddGroup(1463, QStringLiteral("SC"), {494, 5, 270, 114});
    AddButton(SetStartPoint, Text::SetStartPoint, {499, 30, 115, RowHeight});
    AddButton(SetEndPoint, Text::SetEndPoint, {499, 73, 115, RowHeight});
    AddButton(ResetPoints, Text::ResetPoints, {619, 30, 140, 83});

    AddControl(new CCTL_XYEncoderLinearSettings, 1187);
    PlaceControl(1187, {5, 124, 778, 395});
    AddButton(Back, Text::Back, {5, 524, 80, RowHeight})
        .SetIcon(PictureIcon(PictureId::Back), 16, 16);
    AddParam(ShapeWidthParam, {284, 524, 220, RowHeight}, InInches() ? 0.4 : 10);
    AddButton(Next, Text::Apply, {703, 524, 80, RowHeight}).setEnabled(false);
}

CDLG_CXYEncoderLinearSettings::~CDLG_CXYEncoderLinearSettings() {
    InstrumentLink().SendCalibrationKind(CalibrationKind::End);
    InstrumentLink().SendTrackingMode(0);
}

void CDLG_CXYEncoderLinearSettings::ShowState() {
    EnableControl(SetStartPoint, m_points == 0);
    EnableControl(SetEndPoint, m_points == 1);
    EnableParam(ShapeWidth, m_points == 2);
    ShowNextIcon(m_points < 2);
}

void CDLG_CXYEncoderLinearSettings::OnButton(int id) {
    if (id == SetStartPoint || id == SetEndPoint)
        ++m_points;
    else if (id == ResetPoints)
        m_points = 0;
}
