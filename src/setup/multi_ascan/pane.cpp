#include "setup/multi_ascan/pane.h"

#include "foundation/language.h"
#include "model/channel/strip_type.h"
#include "model/multi_ascan.h"
#include "setup/instrument_dialog.h"
#include "ui/pictures.h"
#include "ui/theme.h"
#include "ui/zoom.h"
#include "ui/zoom_label.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScopedValueRollback>

namespace {

constexpr Param ParameterMenu[] = {Param::Gain, Param::DisplayDelay, Param::Range, Param::Display};
constexpr Param MeasurementMenu[] = {Param::MeasValue, Param::aSwitch, Param::aStart, Param::aWidth,
                                     Param::aThreshold};

/// Where things lie in a pane of this size; in another one they grow.
struct PaneDesign {
    QSize Size;
    QRect AScan, Caption, FirstControl;
};
constexpr PaneDesign LowPane{{386, 238}, {5, 5, 172, 175}, {5, 180, 172, 20}, {177, 5, 204, 39}};
constexpr PaneDesign TallPane{{386, 482}, {5, 5, 376, 220}, {5, 225, 376, 24}, {5, 249, 376, 39}};

} // namespace

CCTL_MASinglePRAScan::CCTL_MASinglePRAScan(QWidget* parent, CChannelSettingsEntry& view,
                                           const CPulrec& wideChannel)
    : QWidget(parent), m_view(view), m_wideChannel(wideChannel),
      m_cut(view.Settings->GetDisplayWindow()) {
    Channel().SpectrumAllowed = Channel().LogDisplayAllowed = false;
    CreateChildren();
    SetMenuMode(false);
    Channel().SetOwnerWindow(this);
    Refresh();
}

CCTL_MASinglePRAScan::~CCTL_MASinglePRAScan() {
    Channel().SetOwnerWindow({});
}

void CCTL_MASinglePRAScan::CreateChildren() {
    for (const auto& [control, id] : {std::pair<QWidget*, int>{&m_settings, IdSettings},
                                      {&m_ascan, IdAScan},
                                      {&m_caption, IdCaption},
                                      {&m_measurements, IdMeasurements},
                                      {&m_scanType, IdScanType}}) {
        SetControlId(control, id);
        control->setFocusPolicy(Qt::NoFocus);
    }
    m_ascan.ExtendOnDoubleClick = false;
    m_ascan.EmptyText = Text::NoAScanHere;
    m_ascan.AttachPulrec(&Channel());
    for (int i = 0; CParamControl & control : m_controls) {
        control.setParent(this);
        SetControlId(&control, IdFirstParam + i++);
        control.SetChannel(&Channel());
        control.SetTopLine(true);
    }
    QPalette colors = m_caption.palette();
    colors.setColor(QPalette::Window, QColor(0, 0, 128));
    colors.setColor(QPalette::WindowText, ThemeColor(ThemePanelText));
    m_caption.setPalette(colors);
    m_caption.setAutoFillBackground(true);
    m_caption.setAlignment(Qt::AlignCenter);
    m_name.setAlignment(Qt::AlignCenter);
    for (QWidget* control :
         std::initializer_list<QWidget*>{&m_caption, &m_name, &m_scanType, &m_measurements})
        control->setFont(UiFont(9));
    m_settings.SetIcon(PictureIcon(PictureId::Settings), 20, 20);

    connect(&m_ascan, &CCTL_AScan::Clicked, this, &CCTL_MASinglePRAScan::Activated);
    connect(&m_ascan, &CCTL_AScan::GateMoved, this, &CCTL_MASinglePRAScan::Activated);
    connect(&m_ascan, &CCTL_AScanZ8M1::DoubleClicked, this, &CCTL_MASinglePRAScan::ZoomAsked);
    connect(&m_selection, &ParamSelection::Chosen, this, &CCTL_MASinglePRAScan::Activated);
    connect(&m_measurements, &QCheckBox::clicked, this, [this](bool on) {
        SetMenuMode(on);
        emit Activated();
    });
    connect(&m_scanType, &QComboBox::activated, this, [this] {
        m_view.WantStrip(m_scanType.currentData().toInt(), true);
        emit Activated();
    });
    connect(&m_settings, &CHoldButton::Command, this, [this] {
        emit Activated();
        CInstrumentDlg(window(), Channel()).DoModal();
    });
}

// --- Its choices

void CCTL_MASinglePRAScan::SetChoices(const PaneChoices& choices) {
    SetMenuMode(choices.Measurements);
    m_view.WantStrip(choices.ScanType, true);
    FillScanTypeCombo();
}

void CCTL_MASinglePRAScan::SetMenuMode(bool measurements) {
    CPulrec& channel = Channel();
    const auto params = measurements ? std::span<const Param>(MeasurementMenu) : ParameterMenu;
    std::vector<CParamControl*> shown;
    for (size_t i = 0; i < m_controls.size(); ++i) {
        m_controls[i].setVisible(i < params.size());
        if (i < params.size())
            shown.emplace_back(&m_controls[i])->Bind(channel.At(params[i]));
    }
    m_selection.SetControls(std::move(shown));
    m_measurements.setChecked(measurements);
}

void CCTL_MASinglePRAScan::FillScanTypeCombo() {
    const CPulrec& channel = Channel();
    const auto offer = [this](StripType type) {
        m_scanType.addItem(LangText(StripTypeName(type)), int(type));
    };
    m_scanType.clear();
    offer(StripType::Map);
    if (channel.GetParamInt(Param::aSwitch) != 0 && channel.IsGateInRange(0))
        offer(StripType::Pe);
    if (channel.GetDisplayMode() == DisplayMode::RF)
        offer(StripType::Tofd);
    const int wanted = m_view.WantedStrip();
    const int place = m_scanType.findData(wanted);
    m_scanType.setCurrentIndex(std::max(place, 0));
    m_view.WantStrip(wanted, place >= 0);
}

// --- Its channel

intptr_t CCTL_MASinglePRAScan::OnMessage(const Message& message) {
    if (message.id == MessageId::ParamValue)
        Refresh();
    return 0;
}

/// Also peaks that were held belong to the window in which they were seen.
void CCTL_MASinglePRAScan::FollowWindow() {
    CPulrec& channel = Channel();
    KeepWindowInside(channel, m_wideChannel);
    if (std::exchange(m_cut, channel.GetDisplayWindow()) != channel.GetDisplayWindow())
        CutAnew(m_wideChannel, channel, m_wideChannel.CurrentAScan().Traces());
}

void CCTL_MASinglePRAScan::Refresh() {
    if (m_refreshing) // moving a window tells of it again
        return;
    const QScopedValueRollback refreshing(m_refreshing, true);
    FollowWindow();
    CPulrec& channel = Channel();
    channel.CurrentAScan().Invalidate();
    channel.EvaluateGates(channel.CurrentAScan());

    FillScanTypeCombo();
    m_name.setText(QStringLiteral("%1 %2").arg(LangText(Text::View)).arg(m_view.Channel));
    m_measurements.setText(LangText(Text::Measurements));
    m_settings.setToolTip(LangText(Text::InstrumentSettings));
    m_ascan.setUpdatesEnabled(false); // one picture, with the new gates and the new trace
    m_ascan.UpdateAll();
    ShowAScan();
    m_ascan.setUpdatesEnabled(true);
    emit Changed();
}

void CCTL_MASinglePRAScan::ShowAScan() {
    const CPulrec& channel = Channel();
    const CAScan& scan = channel.CurrentAScan();
    const QString title =
        LangText(Text::Measure) + u' ' + channel.At(Param::MeasValue).GetValueText();
    QString readout;
    if (channel.GetReadoutKind() != ReadoutKind::Off)
        readout = channel.FormatReadout(scan).value_or(Readout{-1, LangText(Text::NoReading)}).Text;
    m_caption.setText(readout.isEmpty() ? title : title + QLatin1String(" = ") + readout);
    if (CZoomLabel* label = m_ascan.ZoomLabel()) {
        label->ValueText = readout;
        label->SetTitle(channel.At(Param::MeasValue).GetValueText());
        label->SetReadouts(channel.ReadoutTexts());
    }
    m_ascan.ShowAScan(scan);
}

// --- Touch and keys

void CCTL_MASinglePRAScan::SetActive(bool on) {
    m_selection.Select(on ? std::max(m_selection.Selected(), 0) : ParamSelection::NoControl);
    update();
}

void CCTL_MASinglePRAScan::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton)
        emit Activated();
}

void CCTL_MASinglePRAScan::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Up || key == InstrumentKey::Down)
        Channel().StepGain(key == InstrumentKey::Up);
    else if (!IsZoomed())
        m_selection.OnKey(key);
    else if (key == InstrumentKey::Left)
        Channel().StepParamDown(Param::MeasValue);
    else if (key == InstrumentKey::Right)
        Channel().StepParamUp(Param::MeasValue);
}

void CCTL_MASinglePRAScan::OnArrowReleased() {
    if (CParamControl* control = m_selection.SelectedControl())
        control->EndRepeat();
}

// --- Look

void CCTL_MASinglePRAScan::SetTall(bool on) {
    m_tall = on;
    Layout();
}

void CCTL_MASinglePRAScan::ZoomInto(QWidget* area) {
    m_ascan.setParent(area ? area : this);
    if (area)
        m_ascan.setGeometry(area->rect());
    else
        Layout();
    m_ascan.ShowZoomLabel(area);
    Refresh();
    m_ascan.show();
}

void CCTL_MASinglePRAScan::Layout() {
    const PaneDesign& design = m_tall ? TallPane : LowPane;
    ZoomControls(*this, design.Size);
    if (!IsZoomed())
        PlaceZoomed(m_ascan, design.AScan);
    PlaceZoomed(m_caption, design.Caption);
    for (int i = 0; CParamControl & control : m_controls)
        PlaceZoomed(control, design.FirstControl.translated(0, i++ * design.FirstControl.height()));
    constexpr int Height = 28;
    const int top = design.Size.height() - 5 - Height;
    PlaceZoomed(m_settings, {5, top, 32, Height});
    PlaceZoomed(m_name, {37, top, 82, Height});
    PlaceZoomed(m_scanType, {119, top, 90, Height});
    PlaceZoomed(m_measurements, {224, top, 157, Height});
}

void CCTL_MASinglePRAScan::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const int thickness = m_selection.SelectedControl() ? 3 : 1;
    painter.fillRect(rect(), ThemeColor(ThemeText));
    painter.fillRect(rect().adjusted(thickness, thickness, -thickness, -thickness),
                     ThemeColor(ThemeBackground));
}
