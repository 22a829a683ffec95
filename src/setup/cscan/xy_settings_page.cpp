#include "setup/cscan/xy_settings_page.h"

#include "foundation/inch.h"
#include "foundation/language.h"
#include "foundation/value_texts.h"
#include "link/instrument_link.h"
#include "model/channel/pulrec.h"
#include "setup/cscan/page_params.h"
#include "ui/param_control.h"
#include "ui/picture_id.h"
#include "ui/theme.h"

#include <QLabel>

#include <cmath>

static const PageParam XYIndexParam{CDLG_XYSettings::ScanIdx,
                                    Text::ScanIndex,
                                    {1, 20, 0, {1, 2, 5}},
                                    {0.05F, 1, 2, {0.05F, 0.1F, 0.2F}}};
static const PageParam XYDiameterParam{
    CDLG_XYSettings::CurvatureDiameter,
    Text::Diameter,
    {140, 800, 1, {0.1F, 1, 2, 5, 10, 20, 100}},
    {140 / MillimetresPerInchF, 800 / MillimetresPerInchF, 3, {0.001F, 0.1F, 0.2F, 0.5F, 1, 2, 10}},
    1};

QString LinesApartText(double cell, bool inInches) {
    // Rounded down, so that lines so far apart meet every row.
    const int decimals = inInches ? 3 : 2;
    const double scale = std::pow(10, decimals);
    const double apart = std::floor(cell / MillimetresPerUnit(inInches) * scale + 0.001) / scale;
    return LangText(Text::LinesAtMostApart)
        .arg(QString::number(apart, 'f', decimals) + u' ' + LengthUnitText(inInches));
}

CDLG_XYSettings::CDLG_XYSettings() : CMapPage(LangText(Text::XyCScan), {620, 420}, MapOf::XY) {
    const auto cell = [](int column, int row) {
        return QRect(5 + 205 * column, 5 + RowHeight * row, 200, RowHeight);
    };
    AddParam(XYIndexParam, cell(0, 0), double(m_settings.ScanIdx));
    AddParam(RegionWidthParam(RegionWidth), cell(0, 1), m_settings.RegionWidth);
    AddPicture(1180, PictureId::XyRegion, {5, 90});

    AddParam(BaseWidthParam(BaseWidth), cell(1, 0), double(m_settings.BaseWidth));
    AddParam(LengthReadout(ScanLength, Text::ScanLength), cell(1, 1), 0);
    AddPicture(1181, PictureId::XyBase, {210, 90});
    AddBaseCaption(1181);

    const QString both = QStringLiteral("%1 (%2)");
    AddParam(LengthReadout(RegionDepth, Text::AStart), cell(2, 0),
             double(m_channel.GetParamFloat(Param::aStart)))
        .SetLabel(both.arg(LangText(Text::AStart), LangText(Text::Depth)));
    AddParam(LengthReadout(RegionThick, Text::AWidth, 1, 3), cell(2, 1),
             double(m_channel.GetParamFloat(Param::aWidth)))
        .SetLabel(both.arg(LangText(Text::AWidth), LangText(Text::ThicknessMode)));
    AddPicture(1182, PictureId::XyDepth, {415, 90});

    AddGroup(1209, Text::Curvature, {5, 245, 200, 120});
    AddCheck(Curved, Text::CurvedSurface, {15, 271, 185, 24}, m_settings.IsCurvatureDiameterOn);
    AddLabel(LinesApart, {}, {10, 293, 190, 18}).setFont(UiFont(8));
    AddParam(XYDiameterParam, {10, 310, 190, RowHeight}, m_settings.CurvatureDiameter);
    AddMapGroups({210, 245, 200, 120}, m_settings.ScanMethod, m_settings.NormalizeToDAC);
    AddBackAndNext();
    AddAirWarning();
    m_settings.USVelocity = LoadPositionCalc().MetresPerSecond(); // what the scan will go by
}

CDLG_XYSettings::~CDLG_XYSettings() {
    m_settings.SaveToRegistry();
}

void CDLG_XYSettings::OnInitDialog() {
    InstrumentLink().SendTrackingMode(1);
}

void CDLG_XYSettings::ShowState() {
    m_settings.ScanIdx = float(ValueOf(ScanIdx));
    m_settings.RegionWidth = ValueOf(RegionWidth);
    m_settings.BaseWidth = float(ValueOf(BaseWidth));
    m_settings.CurvatureDiameter = ValueOf(CurvatureDiameter);
    m_settings.IsCurvatureDiameterOn = IsChecked(Curved);
    m_settings.ScanMethod = ChosenTechnique();
    m_settings.NormalizeToDAC = Normalizes(NormalizeToDAC, m_settings.NormalizeToDAC);

    const double base = ValueOf(BaseWidth) * m_factor;
    const double arc = ScanLengthOnShell(base, ValueOf(CurvatureDiameter) * m_factor);
    ShowValue(ScanLength, (IsChecked(Curved) ? arc : base) / m_factor);
    SetText(LinesApart, IsChecked(Curved)
                            ? LinesApartText(ValueOf(ScanIdx) * m_factor * arc / base, InInches())
                            : QString());
    EnableParam(CurvatureDiameter, IsChecked(Curved));
    EnableControl(Next, m_signal.Present);
    ShowNextIcon(!ValidateGeometry().isEmpty());
}

QStringList CDLG_XYSettings::ValidateGeometry() const {
    QStringList faults;
    if (!IsChecked(Curved))
        return faults;
    const double diameter = ValueOf(CurvatureDiameter);
    if (SpanOfBase(ValueOf(BaseWidth) * m_factor, diameter * m_factor) > 90)
        faults << LangText(Text::BaseTooWide);
    if (float(diameter / 2) <
        m_channel.GetParamFloat(Param::aStart) + m_channel.GetParamFloat(Param::aWidth))
        faults << LangText(Text::RadiusTooSmall);
    return faults;
}

void CDLG_XYSettings::OnDataPacket(const CLinkDataRecord& record) {
    if (m_signal.Take(record, record.airborneStatus == 1))
        ShowProbePopup(m_signal.Present);
    Refresh();
}

void CDLG_XYSettings::OnBack() {
    InstrumentLink().SendTrackingMode(0);
    Leave(PageResult::Back);
}

void CDLG_XYSettings::OnNext() {
    if (const QStringList faults = ValidateGeometry(); !faults.isEmpty())
        ModalMessageBox(this, faults.join(u'\n'));
    else
        Leave(PageResult::Next);
}
