#include "setup/cscan/floor_map_page.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "link/instrument_link.h"
#include "model/channel/pulrec.h"
#include "setup/cscan/page_params.h"
#include "ui/pictures.h"
#include "ui/theme.h"

#include <QLabel>

static const PageParam FloorBaseParam{CDLG_FloorMapSettings::Base,
                                      Text::Base,
                                      {100, 480, 0, {1, 2, 5, 10, 20, 100}},
                                      {4, 19, 2, {0.01F, 0.02F, 0.05F, 0.1F, 0.2F, 0.5F, 1, 2}}};

static PageParam SwivelParam(int id, Text label, float min, float max) {
    const PageParam::Scale degrees{min, max, 0, {1, 2, 5}};
    return {id, label, degrees, degrees, 0, Text::Degree, Text::Degree};
}

CDLG_FloorMapSettings::CDLG_FloorMapSettings()
    : CSetupPage(LangText(Text::FloorMapCScan).replace(u'?', u'τ'), {620, 405}) {
    m_settings.Range = m_channel.GetParamFloat(Param::Range);
    AddGroup(1227, Text::Dimensions, {5, 5, 200, 110});
    AddParam(LengthReadout(Range, Text::Range, 1, 3), {10, 29, 190, RowHeight},
             double(m_settings.Range));
    AddParam(FloorBaseParam, {10, 69, 190, RowHeight}, double(m_settings.base));
    AddGroup(1219, Text::Limit, {210, 5, 200, 110});
    AddParam(SwivelParam(MinAngle, Text::MinAngle, 0, 25), {215, 29, 190, RowHeight},
             m_settings.minAngle);
    AddParam(SwivelParam(MaxAngle, Text::MaxAngle, 10, 30), {215, 69, 190, RowHeight},
             m_settings.maxAngle);
    AddGroup(1220, Text::MicrophonesPosition, {415, 5, 200, 110});
    AddChoices({{OnTheShell, Text::OnTheShell}, {Behind, Text::Behind}}, {425, 37, 185, 24},
               m_settings.MicrophonesBehind(), 36);

    AddPicture(Picture, PictureId::FloorMapShell, {5, 120});
    AddBaseCaption(Picture);
    AddPicture(1222, PictureId::FloorMapMicrophones, {210, 120});
    AddPicture(1221, PictureId::FloorMapBehind, {415, 120});

    AddGroup(1228, Text::SwivelingAngle, {210, 275, 200, 97});
    AddCheck(Swiveling, Text::ProbeSwiveling, {220, 299, 185, 24}, m_settings.ProbeSwiveling);
    AddReadout(Angle, {215, 326, 190, RowHeight}, 11);
    AddNormalizeCheck(NormalizeToDAC, {220, 376, 185, 24}, m_settings.NormalizeToDAC, true);
    AddBackAndNext();
    PlaceControl(Back, {5, 360, 70, RowHeight});
    PlaceControl(Next, {545, 360, 70, RowHeight});
    AddAirWarning();
    ShowAngle(0);
}

CDLG_FloorMapSettings::~CDLG_FloorMapSettings() {
    m_settings.SaveToRegistry();
}

void CDLG_FloorMapSettings::OnInitDialog() {
    InstrumentLink().SendTrackingMode(1);
    if (IsChecked(Swiveling))
        SendTracking();
}

/// The angle needs the times of both sources.
void CDLG_FloorMapSettings::SendTracking() {
    InstrumentLink().SendTrackingMode(IsChecked(Swiveling) ? 3 : 1);
}

void CDLG_FloorMapSettings::ShowState() {
    constexpr double LeastSwing = 5;
    SetMin(MaxAngle, std::max(10.0, ValueOf(MinAngle) + LeastSwing));
    SetMax(MinAngle, ValueOf(MaxAngle) - LeastSwing);
    const bool swiveling = IsChecked(Swiveling), behind = IsChecked(Behind);
    m_settings.base = float(ValueOf(Base));
    m_settings.minAngle = int32_t(ValueOf(MinAngle));
    m_settings.maxAngle = int32_t(ValueOf(MaxAngle));
    m_settings.microphonePos = behind ? MicrophonePlace::Behind : MicrophonePlace::OnTheShell;
    m_settings.ProbeSwiveling = swiveling;
    m_settings.NormalizeToDAC = Normalizes(NormalizeToDAC, m_settings.NormalizeToDAC);

    Control<QLabel>(Picture).setPixmap(PicturePixmap(
        swiveling ? (behind ? PictureId::FloorMapBehindSwivel : PictureId::FloorMapShellSwivel)
                  : (behind ? PictureId::FloorMapBehind : PictureId::FloorMapShell)));
    EnableParam(MinAngle, swiveling && m_signal.Present);
    EnableParam(MaxAngle, swiveling && m_signal.Present);
    EnableControl(Swiveling, m_signal.Present);
    EnableControl(Next, m_signal.Present);
    if (swiveling && !(m_signal.Present && m_sources.Present)) {
        SetText(Angle, QStringLiteral("---"));
        SetReadoutColor(Angle, ThemePanel);
    }
}

void CDLG_FloorMapSettings::OnButton(int id) {
    if (id != Swiveling)
        return;
    SendTracking();
    ShowAngle(0);
}

void CDLG_FloorMapSettings::OnDataPacket(const CLinkDataRecord& record) {
    const bool tellsAngle = m_settings.ProbeSwiveling && record.airborneCode >= 0;
    const std::pair before(m_signal.Present, m_sources.Present);
    if (m_signal.Take(record, record.airborneStatus == 1))
        ShowProbePopup(m_signal.Present);
    if (tellsAngle)
        m_sources.Take(record, record.HasHeard(2));
    if (before != std::pair(m_signal.Present, m_sources.Present))
        Refresh();
    if (tellsAngle && m_signal.Present && record.HasHeard(2))
        ShowAngle(m_calc.ComputeProbeAngle(m_sources.Times(), double(m_settings.base) * m_factor,
                                           m_settings.MicrophonesBehind()));
}

/// The colour goes by the number that is shown.
void CDLG_FloorMapSettings::ShowAngle(std::optional<double> angle) {
    const int degrees = RoundToInt(angle.value_or(0));
    const bool inRange =
        !IsChecked(Swiveling) || (angle && std::abs(degrees) >= m_settings.minAngle &&
                                  std::abs(degrees) <= m_settings.maxAngle);
    SetText(Angle, angle ? QString::number(degrees) + u' ' + LangText(Text::Degree)
                         : LangText(Text::OutOfRange));
    SetReadoutColor(Angle, inRange ? ThemePanel : ThemeFloorMapMark);
}

void CDLG_FloorMapSettings::OnBack() {
    InstrumentLink().SendTrackingMode(0);
    Leave(PageResult::Back);
}

void CDLG_FloorMapSettings::OnNext() {
    InstrumentLink().SendTrackingMode(1);
    Leave(PageResult::Next);
}
