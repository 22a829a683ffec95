#include "setup/two_channels/channel_panel.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "foundation/path_functions.h"
#include "foundation/value_texts.h"
#include "setup/tofd_base_dialog.h"
#include "setup/two_channels/channel_pair.h"
#include "setup/two_channels/offset_dialog.h"
#include "ui/gray_cover.h"
#include "ui/screen_tools.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QMouseEvent>

static constexpr Param PanelParams[] = {Param::Gain, Param::aSwitch, Param::aStart, Param::aWidth,
                                        Param::aThreshold};
static constexpr StripType PanelStrips[] = {StripType::Pe, StripType::Map, StripType::Tofd};

CCTL_ChannelSettings::CCTL_ChannelSettings(CChannelSettingsEntry& entry, const QSize& design)
    : m_entry(entry), m_design(design), m_data(*entry.Settings) {
    LayoutChildren();
    ConnectChildren();
    m_ascan.EmptyText = Text::NoAScan;
    m_ascan.ExtendOnDoubleClick = false;
    m_ascan.DisableIEGateDrag();
}

CCTL_ChannelSettings::~CCTL_ChannelSettings() {
    Channel().SetOwnerWindow({});
    if (m_entry.Active)
        Channel().LeaveFreeze();
}

void CCTL_ChannelSettings::LayoutChildren() {
    const auto put = [this](QWidget& control, int id, const QRect& place,
                            const QString& text = {}) {
        control.setParent(this);
        SetControlId(&control, id);
        control.setGeometry(place);
        control.setFont(UiFont(id == IdTitle ? 11 : 8.5));
        if (!text.isEmpty())
            SetControlText(&control, text);
    };
    const int width = m_design.width() - 10, paramWidth = (2 * width - 10) / 3;
    const int top = m_design.height() - 245, left = width - paramWidth - 5;
    put(m_title, IdTitle, {5, 5, width, 20},
        LangText(Text::Channel) + u' ' + QString::number(m_entry.Channel));
    put(m_ascan, IdAScan, {5, 30, width, top - 30});
    for (int i = 0; CParamControl & control : m_params) {
        put(control, IdFirstParam + i, {left + 10, top + 40 * i, paramWidth, 40});
        ++i;
    }
    put(m_stripTypes, IdStripTypes, {5, top + 5, left, 130}, LangText(Text::StripType));
    for (size_t i = 0; i < m_strips.size(); ++i)
        put(m_strips[i], IdPe + int(i), {15, top + 25 + 25 * int(i), left - 20, 20},
            LangText(StripTypeName(PanelStrips[i])));
    put(m_tofdBase, IdTofdBase, {15, top + 100, left - 20, 25}, LangText(Text::Settings));
    put(m_standardLevel, IdStandardLevel, {5, top + 140, left, 20}, LangText(Text::StandardLevel));
    put(m_offsetText, IdOffsetText, {5, top + 167, left, 20});
    put(m_offset, IdOffset, {5, top + 192, 110, 25}, LangText(Text::SetOffset));
    put(m_fileName, IdFileName, {5, m_design.height() - 25, width, 20});
    for (QLabel* label : {&m_title, &m_fileName}) {
        label->setAlignment(Qt::AlignCenter);
        label->setTextFormat(Qt::PlainText);
    }
}

void CCTL_ChannelSettings::ConnectChildren() {
    std::vector<CParamControl*> controls;
    for (CParamControl& control : m_params) {
        control.SetChannel(&Channel());
        controls.push_back(&control);
    }
    m_selection.SetControls(controls);
    connect(&m_selection, &ParamSelection::Chosen, this, [this](int index) {
        m_focused = index;
        emit Touched();
    });
    for (size_t i = 0; i < m_strips.size(); ++i)
        connect(&m_strips[i], &QRadioButton::clicked, this, [this, i] {
            m_entry.WantStrip(int(PanelStrips[i]), true);
            Refresh();
        });
    connect(&m_standardLevel, &QCheckBox::clicked, this, [this](bool on) {
        Channel().EnableStandardLevel(on);
        Refresh();
    });
    connect(&m_tofdBase, &CSmallButton::Command, this,
            [this] { Edit<CDLG_TOFDBaseParam>(m_entry.TofdBase); });
    connect(&m_offset, &CSmallButton::Command, this,
            [this] { Edit<CDLG_ChannelOffsetParam>(m_entry.Offset); });
    installEventFilter(this);
    for (QWidget* control : findChildren<QWidget*>())
        control->installEventFilter(this);

    for (QTimer* timer : {&m_nextRefresh, &m_nextPicture})
        timer->setSingleShot(true);
    m_nextRefresh.callOnTimeout(this, &CCTL_ChannelSettings::Refresh);
    m_nextPicture.callOnTimeout(this, &CCTL_ChannelSettings::ShowAScan);
    connect(&m_silence, &SilenceWatch::Silent, this, &CCTL_ChannelSettings::ForgetAScan);
}

void CCTL_ChannelSettings::resizeEvent(QResizeEvent*) {
    ZoomControls(*this, m_design);
}

// --- The channel

void CCTL_ChannelSettings::BindChannel(bool isReference) {
    setVisible(m_entry.Active);
    if (!m_entry.Active)
        return;
    if (isReference)
        m_entry.Offset = 0;
    m_offsetText.setVisible(!isReference);
    m_offset.setVisible(!isReference);
    m_fileName.setText(GetFileNameFromPath(m_entry.FilePath));
    m_ascan.AttachPulrec(&Channel());
    for (size_t i = 0; i < m_params.size(); ++i)
        m_params[i].Bind(Channel().At(PanelParams[i]));
    Channel().SetOwnerWindow(this);
    m_silence.Restart();
    Refresh();
}

/// A change comes in the middle of the channel's work, and many times for one step.
intptr_t CCTL_ChannelSettings::OnMessage(const Message& message) {
    if (message.id == MessageId::ParamValue)
        m_nextRefresh.start(0);
    else
        m_notice.Take(message, Channel());
    return 0;
}

void CCTL_ChannelSettings::Refresh() {
    m_nextRefresh.stop();
    if (!m_entry.Active)
        return;
    const CPulrec& channel = Channel();
    const FocusGuard focus(*window());
    const int wanted = m_entry.WantedStrip();
    m_entry.WantStrip(wanted, CanFeed(channel, StripType(wanted)));
    for (size_t i = 0; i < m_strips.size(); ++i) {
        m_strips[i].setEnabled(CanFeed(channel, PanelStrips[i]));
        m_strips[i].setChecked(m_entry.StripType == int(PanelStrips[i]));
    }
    m_tofdBase.setVisible(m_entry.StripType == int(StripType::Tofd));
    m_standardLevel.setEnabled(channel.CanUseStandardLevel());
    m_standardLevel.setChecked(channel.HasStandardLevel());

    m_offsetText.setText(QStringLiteral("%1: %2 %3")
                             .arg(LangText(Text::OffsetLabel),
                                  TrimmedNumber(double(m_entry.Offset), channel.InInches() ? 2 : 1),
                                  LengthUnitText(channel.InInches())));

    m_ascan.GainShown = m_standardLevel.isChecked();
    m_ascan.UpdateAll();
    ShowAScan();
}

template <class Dialog>
void CCTL_ChannelSettings::Edit(float& value) {
    Dialog dialog(m_entry.Channel, window());
    if (DoModalOverGrayCover(window(), dialog) == IDOK)
        value = dialog.Value();
    Refresh();
}

// --- The A-scan

void CCTL_ChannelSettings::OnDataPacket(const CLinkDataRecord& record) {
    if (!m_entry.Active || !m_data.Take(record))
        return;
    m_silence.Restart();
    if (!m_nextPicture.isActive())
        m_nextPicture.start(std::chrono::milliseconds(20));
}

void CCTL_ChannelSettings::ForgetAScan() {
    m_data.ForgetAScan();
    ShowAScan();
}

void CCTL_ChannelSettings::ShowAScan() {
    m_ascan.Presenter.UpdateGates(); // they follow the interface echo
    m_ascan.RefreshFromPulrec();
}

// --- Touch and keys

bool CCTL_ChannelSettings::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::MouseButtonPress &&
        static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton)
        emit Touched();
    return false;
}

void CCTL_ChannelSettings::SetActive(bool on) {
    m_selection.Select(on ? m_focused : ParamSelection::NoControl);
}

void CCTL_ChannelSettings::OnInstrumentKey(InstrumentKey key) {
    if (!m_entry.Active)
        return;
    if (key == InstrumentKey::F7) {
        m_focused = (m_focused + 1) % int(m_params.size());
        m_selection.Select(m_focused);
    } else if (key == InstrumentKey::Up || key == InstrumentKey::Down) {
        Channel().StepGain(key == InstrumentKey::Up);
    } else {
        m_selection.OnKey(key);
    }
}
