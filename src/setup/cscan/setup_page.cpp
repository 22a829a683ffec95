#include "setup/cscan/setup_page.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "foundation/value_texts.h"
#include "link/instrument_connection.h"
#include "model/channel/pulrec.h"
#include "model/cscan_store.h"
#include "setup/devices/screen_devices.h"
#include "ui/param_control.h"
#include "ui/pictures.h"
#include "ui/screen_tools.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QScreen>

CSetupPage::CSetupPage(const QString& caption, const QSize& client)
    : CDialogNC({}), m_channel(GetActivePulrec()), m_unit(m_channel.MetricUnit),
      m_factor(UnitFactor(m_unit)) {
    setWindowTitle(caption);
    ResizeClient(client);
    SetResizable(false);
}

void CSetupPage::OnBeforeInitDialog() {
    m_listening.emplace(this, std::vector{1});
    m_selection.SetControls(m_selectable);
    for (int i = m_functionKeys; i < std::ssize(m_selectable); ++i)
        m_selectable[size_t(i)]->SetKeyIndex(CParamControl::UnnumberedKey, i);
    m_selection.Select(0);
    TakeKeys({.ArrowsOnPress = true, .ArrowCapture = true});
    PressF8OnTrigger(*this);
    connect(&m_silence, &SilenceWatch::Silent, this, [this] { OnDataPacket({}); });
    m_tick.callOnTimeout(this, [this, heard = HearsInstrument()]() mutable {
        if (const bool before = std::exchange(heard, HearsInstrument()); heard != before)
            Refresh();
    });
    m_tick.start(100);
    if (const CInstrumentConnection* connection = InstrumentConnection())
        connect(connection, &CInstrumentConnection::ConnectionLost, this,
                [this] { m_popup.reset(); }); // the navigation tells why
    setFocus();
}

void CSetupPage::OnAfterInitDialog() {
    Refresh();
    setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    setGeometry(screen()->availableGeometry()); // without a window manager it stays so
    FillDisplay(*this);
}

// --- What it hears

intptr_t CSetupPage::OnMessage(const Message& message) {
    if (message.id != MessageId::AScanData)
        return CDialogNC::OnMessage(message);
    m_silence.Restart();
    if (const auto* record = message.Data<const CLinkDataRecord*>();
        record && *record && !(*record)->cut)
        OnDataPacket(**record);
    return 0;
}

void CSetupPage::Refresh() {
    const FocusGuard focus(*this); // buttons close by themselves when the probe isn't heard
    ShowState();
}

void CSetupPage::OnCommand(int id) {
    if (!isEnabled()) // it is being left
        return;
    if (id == Back || id == IDCANCEL)
        OnBack();
    else if (id == Next)
        OnNext();
    else
        OnButton(id);
    Refresh();
}

void CSetupPage::OnKey(InstrumentKey key) {
    const int selected = m_selection.Selected();
    switch (key) {
    case InstrumentKey::Escape:
        return OnCommand(Back);
    case InstrumentKey::F8:
    case InstrumentKey::Enter:
        return AfterKey(*this, [this] {
            if (const QWidget* next = FindControl(Next); !next || next->isEnabled())
                OnCommand(Next);
        });
    case InstrumentKey::Up:
        return m_selection.Select(std::max(selected - 1, 0));
    case InstrumentKey::Down:
        return m_selection.Select(std::min(selected + 1, int(m_selectable.size()) - 1));
    default:
        if (int(key) <= m_functionKeys || key >= InstrumentKey::Left)
            m_selection.OnKey(key);
    }
}

void CSetupPage::Leave(int result) {
    m_popup.reset();
    setEnabled(false);
    LeaveScreen(this, result);
}

// --- Parameters

CParamControl& CSetupPage::AddParam(const PageParam& row, const QRect& place, double value) {
    const PageParam::Scale& scale = InInches() ? row.Inch : row.Metric;
    CPulrecParamDesc desc;
    desc.LabelTextId = row.Label;
    desc.UnitTextId = InInches() ? row.InchUnit : row.MetricUnit;
    desc.Min = scale.Min;
    desc.Max = scale.Max;
    desc.Value = std::clamp(float(value), scale.Min, scale.Max);
    desc.Steps = scale.Steps;
    desc.StepIndex = row.StartStep;
    desc.Decimals = scale.Decimals;
    // Every place follows from the base, and the index is how far apart the lines may be.
    desc.IsMeasure = row.Label == Text::Base || row.Label == Text::ScanIndex;
    m_params[row.Id].Setup(desc);

    auto* control = new CParamControl;
    AddControl(control, row.Id);
    control->setGeometry(place);
    control->SetTopLine(true);
    if (scale.Steps.empty())
        control->RemoveButtons();
    else
        m_selectable.push_back(control);
    control->Bind(m_params[row.Id]);
    connect(control, &CParamControl::ValueChanged, this, [this, id = row.Id] {
        if (m_quiet)
            return;
        OnParamChanged(id);
        Refresh();
    });
    return *control;
}

/// A new limit moves a value, which tells of it in turn.
void CSetupPage::Quietly(const std::function<void()>& change) {
    const QScopedValueRollback quiet(m_quiet, true);
    change();
}

double CSetupPage::ValueOf(int id) const {
    // A hundred steps of 0.1 in single precision do not add up to 10.
    const CPulrecParam& param = m_params.at(id);
    const auto value = double(param.GetValue());
    const bool atLimit = param.GetValue() == param.Min() || param.GetValue() == param.Max();
    return atLimit ? value : RoundToDecimals(value, InInches() ? 4 : 2);
}

void CSetupPage::ShowValue(int id, double value) {
    Quietly([&] { m_params.at(id).ForceValue(float(value)); });
}

void CSetupPage::SetMin(int id, double min) {
    Quietly([&] { m_params.at(id).SetMin(float(min)); });
}

void CSetupPage::SetMax(int id, double max) {
    Quietly([&] { m_params.at(id).SetMax(float(max)); });
}

void CSetupPage::EnableParam(int id, bool on) {
    if (CPulrecParam& param = m_params.at(id); param.IsEnabled() != on)
        param.Enable(on);
}

// --- Other controls

template <class Widget>
static Widget& PutOnPage(CBaseDialog& page, int id, const QString& text, const QRect& place) {
    auto* control = new Widget;
    page.AddControl(control, id);
    SetControlText(control, text);
    control->setGeometry(place);
    control->setFont(UiFont(9));
    return *control;
}

CSmallButton& CSetupPage::AddButton(int id, Text text, const QRect& place) {
    auto& button = PutOnPage<CSmallButton>(*this, id, LangText(text), place);
    button.SetCornerSize(4);
    button.SetFontSize(9);
    return button;
}

void CSetupPage::AddBackAndNext() {
    const QRect place((ClientRect().width() - 210) / 2, ClientRect().height() - 45, 70, RowHeight);
    AddButton(Back, Text::Back, place).SetIcon(PictureIcon(PictureId::Back), 16, 16);
    AddButton(Next, Text::Next, place.translated(140, 0));
    ShowNextIcon(false);
}

void CSetupPage::ShowNextIcon(bool warning) {
    Control<CSmallButton>(Next).SetIcon(
        PictureIcon(warning ? PictureId::NextWarning : PictureId::Next), 16, 16);
}

void CSetupPage::AddGroup(int id, const QString& title, const QRect& place) {
    PutOnPage<QGroupBox>(*this, id, title, place);
}

void CSetupPage::AddGroup(int id, Text title, const QRect& place) {
    AddGroup(id, LangText(title), place);
}

void CSetupPage::AddCheck(int id, Text text, const QRect& place, bool checked) {
    PutOnPage<QCheckBox>(*this, id, LangText(text), place).setChecked(checked);
}

void CSetupPage::AddChoices(std::initializer_list<Choice> choices, QRect place, int chosen,
                            int pitch) {
    auto* group = new QButtonGroup(this);
    for (int index = 0; const auto& [id, label] : choices) {
        auto& radio = PutOnPage<QRadioButton>(*this, id, LangText(label), place);
        group->addButton(&radio);
        radio.setChecked(index++ == chosen);
        place.translate(0, pitch);
    }
}

bool CSetupPage::IsChecked(int id) const {
    return Control<QAbstractButton>(id).isChecked();
}

QLabel& CSetupPage::AddLabel(int id, const QString& text, const QRect& place,
                             Qt::Alignment alignment) {
    auto& label = PutOnPage<QLabel>(*this, id, text, place);
    label.setAlignment(alignment | Qt::AlignVCenter);
    return label;
}

static void SetLabelColor(QLabel& label, QPalette::ColorRole role, const QColor& color) {
    QPalette colors = label.palette();
    colors.setColor(role, color);
    label.setPalette(colors);
}

QLabel& CSetupPage::AddReadout(int id, const QRect& place, double points) {
    QLabel& label = AddLabel(id, {}, place);
    label.setFont(UiFont(points));
    label.setAutoFillBackground(true);
    SetLabelColor(label, QPalette::WindowText, ThemeColor(ThemePanelText));
    SetReadoutColor(id, ThemePanel);
    return label;
}

void CSetupPage::SetReadoutColor(int id, int themeColor) {
    SetLabelColor(Control<QLabel>(id), QPalette::Window, ThemeColor(themeColor));
}

void CSetupPage::AddPicture(int id, PictureId drawing, const QPoint& corner) {
    const QPixmap picture = PicturePixmap(drawing);
    AddLabel(id, {}, {corner, picture.deviceIndependentSize().toSize()}).setPixmap(picture);
}

void CSetupPage::AddBaseCaption(int pictureId) {
    const QRect place = FindControl(pictureId)->geometry().adjusted(20, 130, -20, -2);
    SetLabelColor(AddLabel(1276, LangText(Text::Base), place), QPalette::WindowText, Qt::black);
}

void CSetupPage::AddAirWarning() {
    constexpr int Height = 38;
    if (LoadPositionCalc().IsCalibrated())
        return;
    const QRect page = ClientRect();
    SetResizable(true);
    ResizeClient({page.width(), page.height() + Height});
    SetResizable(false);
    const QString way =
        QStringList{LangText(Text::Settings), LangText(Text::Encoders), LangText(Text::XyEncoder)}
            .join(QStringLiteral(" > "));
    QLabel& label = AddReadout(AirWarning, {0, page.height(), page.width(), Height}, 9);
    label.setText(LangText(Text::AirNeverCalibrated).arg(way));
    label.setWordWrap(true);
}

// --- Popups

void CSetupPage::ShowPopup(Text caption, Text text) {
    ShowPopup(caption, LangText(text));
}

void CSetupPage::ShowPopup(Text caption, const QString& text) {
    m_popup = std::make_unique<CDLG_MessageBox>(this);
    m_popup->SetContent({.Caption = LangText(caption),
                         .Text = text,
                         .Button1 = LangText(Text::Close),
                         .Button1Keys = {InstrumentKey::Enter, InstrumentKey::Escape}});
    m_popup->SetPlacement([this] {
        QRect place({}, QSize(300, 160) * ZoomOf(*Client()));
        place.moveCenter(frameGeometry().center());
        return place;
    });
    m_popup->CreateWhenFree();
}

void CSetupPage::ShowProbePopup(bool found) {
    ShowPopup(Text::ProbeSignal, found ? Text::ProbeSignalFound : Text::ProbeSignalLost);
}

// --- The channel

QString CSetupPage::UnitText() const {
    return LengthUnitText(InInches());
}

void CSetupPage::AddNormalizeCheck(int id, const QRect& place, bool chosen, bool floorMap) {
    const bool can = CanNormalizeToDac(m_channel, floorMap);
    AddCheck(id, Text::NormalizeToDacMode, place, chosen && can);
    EnableControl(id, can);
}

bool CSetupPage::Normalizes(int id, bool chosen) const {
    return FindControl(id)->isEnabled() ? IsChecked(id) : chosen;
}
