// The controls that all screens for scans along a line have, and what they show.

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "foundation/value_texts.h"
#include "model/instrument.h"
#include "ui/pictures.h"
#include "ui/screen_tools.h"
#include "ui/theme.h"
#include "ui/zoom.h"
#include "views/live/live_line_screen.h"
#include "views/live/live_window.h"

#include <QLabel>

void CLiveLineScreen::MakeControls() {
    m_menu.setParent(Client());
    connect(&m_menu, &CMyMenuBar::Command, this, &CLiveLineScreen::OnCommand);
    AddControl(&m_notice, IdNotice);
    AddReadout(IdLength);

    const std::pair<CParamControl*, CPulrecParam*> rows[] = {
        {&m_scanLength, &m_parameters.ScanLength},
        {&m_scanTime, &m_parameters.ScanTime},
        {&m_timeOut, &m_parameters.TimeOut}};
    for (int id = IdScanLength; const auto& [control, param] : rows) {
        AddControl(control, id++);
        control->Bind(*param);
        connect(control, &CParamControl::ValueChanged, this, &CLiveLineScreen::OnParametersChanged);
    }
    m_scanLength.SetTopLine(true);
    connect(&m_selection, &ParamSelection::Chosen, this, [this] { setFocus(); });
    connect(&m_encoder, &EncoderChoice::Focused, this,
            [this] { m_selection.Select(ParamSelection::NoControl); });
    connect(&m_encoder, &QComboBox::activated, this, [this] {
        m_acquisition.OnEncoderChosen();
        EnableControls();
    });

    AddControl(new QLabel(LangText(Text::EncoderLabel)), IdEncoderLabel);
    AddControl(&m_encoder, IdEncoder);
    AddControl(new QCheckBox(LangText(Text::TimeBased)), IdTimeBased);
    for (const int id : {IdEncoderLabel, IdEncoder, IdTimeBased})
        FindControl(id)->setFont(UiFont(12));

    AddControl(new SinglePressButton, IdStartStop);
    AddControl(new CSmallButton, IdGps);
    AddControl(new CSmallButton(LangText(Text::Close)), IdBack);
    Control<CSmallButton>(IdGps).SetIcon(PictureIcon(PictureId::Gps), 32, 32);
    Control<CSmallButton>(IdGps).setAccessibleName(LangText(Text::Gps));
    Control<CSmallButton>(IdBack).SetIcon(PictureIcon(PictureId::Back), 24, 24);
    connect(&m_services.Gps, &ScreenGps::Changed, this, [this] {
        UpdateCaption();
        EnableControls();
    });
}

void CLiveLineScreen::AddReadout(int id) {
    auto* readout = new QLabel;
    ColorReadout(*readout);
    readout->setAlignment(Qt::AlignCenter);
    readout->setFont(UiFont(12));
    AddControl(readout, id);
}

std::vector<MenuEntry> CLiveLineScreen::Menu() const {
    return {{Text::File,
             0,
             {{Text::Save, CmdSave}, {Text::Open, CmdOpen}, {}, {Text::Close, CmdClose}}}};
}

std::vector<CParamControl*> CLiveLineScreen::KeyedControls() {
    if (m_parameters.IsTimeBased())
        return {&m_scanLength, &m_scanTime, &m_timeOut};
    return {&m_scanLength};
}

void CLiveLineScreen::UpdateTimeModeControls() {
    const bool byTime = m_parameters.IsTimeBased();
    Control<QCheckBox>(IdTimeBased).setChecked(byTime);
    for (const int id : {IdScanTime, IdTimeOut})
        FindControl(id)->setVisible(byTime);
    for (const int id : {IdEncoderLabel, IdEncoder})
        FindControl(id)->setVisible(!byTime);
    m_selection.SetControls(KeyedControls());
    m_selection.Select(0);
    LayoutControls();
    if (!byTime)
        m_encoder.RequestEncoderList();
    EnableControls();
}

void CLiveLineScreen::OnSize(const QSize&) {
    ZoomBelowMenu(*Client(), DesignSize, m_menu);
}

void CLiveLineScreen::UpdateCaption() {
    setWindowTitle(m_services.Gps.Caption(LangText(m_kind.Caption)));
}

bool CLiveLineScreen::CanStartOrStop() const {
    return IsAcquiring() || IsHolding() ||
           (m_acquisition.CanStart() && HearsInstrument() &&
            (m_parameters.IsTimeBased() || m_encoder.count() > 0));
}

QString CLiveLineScreen::WhatIsMissing() const {
    if (!CanSetUp())
        return {};
    if (!m_parameters.IsTimeBased() && m_acquisition.LacksEncoder())
        return LangText(Text::NoEncoderShort);
    return Instrument() && Instrument()->HeardFor() ? QString() : LangText(Text::NoData);
}

bool CLiveLineScreen::IsHolding() const {
    return m_kind.HoldsScan && IsAtRest() && HasScanData();
}

void CLiveLineScreen::EnableControls() {
    const bool idle = CanSetUp(), acquiring = IsAcquiring();
    const FocusGuard focus(*this);
    for (CParamControl* control : KeyedControls())
        control->setEnabled(idle);
    for (const int id : {IdEncoderLabel, IdEncoder, IdTimeBased})
        EnableControl(id, idle);
    EnableControl(IdStartStop, CanStartOrStop());
    EnableControl(IdBack, !acquiring);
    EnableControl(IdGps, m_services.Gps.HasFix() && !acquiring);
    m_menu.EnableItem(CmdSave, CanSave());
    m_menu.EnableItem(CmdOpen, CanOpen());
    m_menu.EnableItem(CmdClose, !acquiring);

    auto& button = Control<CSmallButton>(IdStartStop);
    button.setText(LangText(acquiring ? Text::Stop : IsHolding() ? Text::Clear : Text::Start));
    button.SetIcon(PictureIcon(acquiring     ? PictureId::Stop
                               : IsHolding() ? PictureId::Clear
                                             : PictureId::Start),
                   24, 24);
    ShowReadouts();
}

static QString ScannedLengthText(float position, bool imperial) {
    const bool zero = std::abs(position) < (imperial ? 0.005F : 0.5F); // which has no sign
    return QStringLiteral("L = %1 %2")
        .arg(QString::number(zero ? 0 : position, 'f', imperial ? 2 : 0), LengthUnitText(imperial));
}

void CLiveLineScreen::ShowReadouts() {
    QString text;
    if (const std::optional<float> seconds = m_acquisition.Countdown())
        text = TrimmedNumber(*seconds, 1) + u' ' + LangText(Text::Second);
    else if (IsAcquiring())
        text = ScannedLengthText(m_acquisition.Position(), m_acquisition.Setup.Imperial);
    else
        text = WhatIsMissing();
    SetText(IdLength, text);
}
