#include "setup/pulser/dgs_panel.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "model/channel/dgs_data.h"
#include "model/preferences.h"
#include "setup/pulser/button_states.h"
#include "setup/pulser/pulser_layout.h"
#include "ui/message_box.h"
#include "ui/pictures.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QEvent>
#include <QPainter>
#include <QTextDocument>

#include <cmath>

BlockCorrection BlockCorrectionOf(float range, float correctionDb) {
    const QString number = std::abs(correctionDb) < 0.09F ? QStringLiteral("0")
                           : correctionDb > 0             ? u'+' + TrimmedNumber(correctionDb, 1)
                                                          : TrimmedNumber(correctionDb, 1);
    const QString value = number + u' ' + LangText(Text::Decibel);
    return range < 200   ? BlockCorrection{PictureId::DgsBlockK2, "K2", "K2", value}
           : range < 300 ? BlockCorrection{PictureId::DgsBlockK1Hole, "K1", "K1(1,5)", value}
                         : BlockCorrection{PictureId::DgsBlockK1, "K1", "K1", value};
}

/// The drawing with a line of rich text below it.
static QPixmap GainButtonFace(PictureId picture, const QString& caption, const QWidget& button) {
    constexpr QSize Face(204, 222), Drawing(193, 182);
    const double detail = ZoomOf(button) * button.devicePixelRatioF(); // the button grows
    QPixmap face(Face * detail);
    face.setDevicePixelRatio(detail);
    face.fill(Qt::transparent);
    QPainter painter(&face);
    painter.drawPixmap({QPoint((Face.width() - Drawing.width()) / 2, 0), Drawing},
                       PicturePixmap(picture, Drawing));
    QTextDocument text;
    text.setDefaultFont(UiFont(11));
    text.setTextWidth(Face.width());
    text.setHtml(QString("<center style='color:%1'>%2</center>")
                     .arg(ThemeColor(ThemeLargeButtonText).name(), caption));
    painter.translate(0, Drawing.height());
    text.drawContents(&painter);
    return face;
}

DgsPanel::DgsPanel(CBaseDialog& screen, CPulrec& channel, ScreenState& state)
    : m_screen(screen), m_channel(channel), m_state(state) {
    using PulserLayout::Slots, PulserLayout::SlotHeight;
    const QRect area = PulserLayout::DgsPanel;
    const QRect buttons(area.topLeft(), QPoint(Slots.left() - 6, PulserLayout::DgsRow.top() - 6));
    screen.AddControl(&m_blockGain, int(PulserButton::DgsBlockGain));
    screen.AddControl(&m_backWallGain, int(PulserButton::DgsBackWallGain));
    m_blockGain.setGeometry(PulserLayout::Cell(buttons, 0, 2));
    m_backWallGain.setGeometry(PulserLayout::Cell(buttons, 1, 2));

    const auto addChoice = [&](Choice& choice, int id, int top, auto onSelected) {
        constexpr int LabelWidth = 160, Height = 38;
        screen.AddControl(&choice.List, id);
        screen.AddControl(&choice.Label, id + 1);
        choice.Label.setGeometry(Slots.x(), top, LabelWidth, Height);
        choice.List.setGeometry(Slots.x() + LabelWidth, top, Slots.width() - LabelWidth, Height);
        choice.List.setFont(UiFont(11, QFont::Normal));
        choice.List.setMaxVisibleItems(14);
        choice.List.installEventFilter(this);
        choice.Label.installEventFilter(this);
        connect(&choice.List, &QComboBox::activated, this, onSelected);
    };
    addChoice(m_probe, 1041, area.top(), &DgsPanel::OnProbeSelected);
    addChoice(m_diameter, 1043, area.top() + 43, &DgsPanel::OnDiameterSelected);

    constexpr std::pair<int, Param> Params[] = {{1052, Param::DGSGain},
                                                {1038, Param::TransLoss},
                                                {1039, Param::MatAtten},
                                                {1040, Param::RefAtten}};
    std::vector<CParamControl*> controls;
    for (int i = 0; i < int(m_params.size()); ++i) {
        CParamControl& control = m_params[size_t(i)];
        const auto [id, param] = Params[i];
        screen.AddControl(&control, id);
        control.setGeometry(Slots.x(), buttons.bottom() + 1 - (4 - i) * SlotHeight, Slots.width(),
                            SlotHeight);
        control.SetTopLine(i == 0);
        control.SetChannel(&channel);
        control.Bind(channel.At(param));
        connect(&control, &CParamControl::Clicked, this, &DgsPanel::Changed);
        controls.push_back(&control);
    }
    m_selection.SetControls(controls);
}

// --- Its stages

/// The gain that the diagram gave stands in the place of the one that the operator sets.
void DgsPanel::ShowGain(Param gain) {
    m_params[0].SetParam(&m_channel.At(gain));
}

void DgsPanel::Open() {
    m_state.ApiMode = false;
    m_channel.SetTemplateMode(false);
    m_channel.EnterDgsMode();
    if (m_channel.DgsApplied) {
        m_state.Dgs = DgsStage::Applied;
        ShowGain(Param::Gain);
    } else {
        Edit();
    }
    FillLists();
}

void DgsPanel::Edit() {
    m_state.Dgs = DgsStage::Editing;
    m_selection.Select(0);
}

void DgsPanel::SetGain(bool fromBlock) {
    if (!m_channel.SetGainFromDgs(fromBlock)) {
        ModalMessageBox(&m_screen, LangText(Text::GainOutOfRange));
        return;
    }
    m_state.Dgs = DgsStage::Computed;
    ShowGain(Param::Gain);
}

/// As the set-up is if the panel is closed now. Should the screen end among the changes, it is
/// there again.
static void StoreApplied(const CPulrec& channel) {
    CPulrec applied;
    applied.CopyFrom(channel);
    applied.CloseDgsPanel();
    applied.SaveToRegistry(channel.ContextName);
}

void DgsPanel::Modify() {
    if (m_channel.DgsApplied)
        StoreApplied(m_channel);
    m_modifies |= m_channel.DgsApplied;
    m_channel.BeginDgsModify();
    ShowGain(Param::DGSGain);
    Edit();
}

void DgsPanel::Apply() {
    m_modifies = false;
    m_channel.DgsApplied = true;
    m_channel.DgsData().SaveToRegistry(m_channel.ContextName);
    m_state.Dgs = DgsStage::Applied;
}

bool DgsPanel::MayClose() const {
    const bool computed = m_channel.DgsPanelOpen && m_state.Dgs == DgsStage::Computed;
    return !(m_modifies || computed) || Agrees(&m_screen, Text::EndDgsQuestion);
}

void DgsPanel::Close() {
    m_modifies = false;
    if (!m_channel.DgsPanelOpen)
        return;
    m_channel.CloseDgsPanel();
    ShowGain(Param::DGSGain);
}

void DgsPanel::Leave() {
    if (m_channel.DgsPanelOpen && m_state.Dgs == DgsStage::Computed)
        Apply();
    if (!std::exchange(m_modifies, false) || !m_channel.DgsPanelOpen)
        return Close();
    m_channel.DgsPanelOpen = false;
    m_channel.LoadFromRegistry(m_channel.ContextName);
}

// --- Probe and reflector

void DgsPanel::OnProbeSelected(int index) {
    m_channel.DgsData().SelectProbe(index);
    m_channel.RecomputeDgsCurves();
    FillLists();
    emit Changed();
}

void DgsPanel::OnDiameterSelected(int index) {
    m_channel.DgsData().SelectDiameter(index);
    m_channel.RecomputeDgsCurves();
    emit Changed();
}

void DgsPanel::FillLists() {
    const CDGSData& dgs = m_channel.DgsData();
    const auto fill = [](Choice& choice, Text label, const QStringList& items, int selected) {
        choice.Label.setText(LangText(label));
        choice.List.clear();
        choice.List.addItems(items);
        choice.List.setCurrentIndex(selected);
    };
    fill(m_probe, Text::Probe, dgs.ProbeNames(), dgs.ProbeIndex());
    fill(m_diameter, Text::ReflectorDiameter, dgs.DiameterTexts(), dgs.DiameterIndex());
    DrawGainButtons();
}

void DgsPanel::DrawGainButtons() {
    const DgsProbe* probe = m_channel.DgsData().SelectedProbe();
    const auto [picture, block, index, value] =
        BlockCorrectionOf(m_channel.GetParamFloat(Param::Range), probe ? probe->GainOffset : 0);
    m_blockGain.SetImage(GainButtonFace(
        picture, QString("%1 ΔV<sub>%2</sub>=%3").arg(block, index, value), m_blockGain));
    m_backWallGain.SetImage(GainButtonFace(
        PictureId::DgsBackWall, LangText(Text::BackWall).toHtmlEscaped(), m_backWallGain));
    m_blockGain.setAccessibleName(QStringLiteral("%1 ΔV%2=%3").arg(block, index, value));
    m_backWallGain.setAccessibleName(LangText(Text::BackWall));
}

// --- Keys

/// A list that is touched, or reached with Tab, takes the arrows from the parameters.
bool DgsPanel::eventFilter(QObject* watched, QEvent* event) {
    const bool tabbed = event->type() == QEvent::FocusIn &&
                        static_cast<QFocusEvent*>(event)->reason() <= Qt::BacktabFocusReason &&
                        !m_probe.List.isHidden();
    if ((tabbed || event->type() == QEvent::MouseButtonPress) && m_state.Dgs == DgsStage::Editing) {
        const bool probe = watched == &m_probe.List || watched == &m_probe.Label;
        m_listWithKeys = probe ? &m_probe.List : &m_diameter.List;
        m_selection.Select(-1);
        emit Changed();
    }
    return false;
}

void DgsPanel::OnKey(InstrumentKey key) {
    if (m_state.Dgs != DgsStage::Editing)
        return;
    const bool sideways = key == InstrumentKey::Left || key == InstrumentKey::Right;
    if (key == InstrumentKey::Up || key == InstrumentKey::Down) {
        const float step = GetAppPreferences().GetGainStep() * (key == InstrumentKey::Up ? 1 : -1);
        m_channel.ChangeParamValue(Param::DGSGain, m_channel.GetParamFloat(Param::DGSGain) + step);
        m_channel.OnGainChanged();
    } else if (sideways && m_selection.Selected() < 0 && m_listWithKeys) {
        const int index = m_listWithKeys->currentIndex() + (key == InstrumentKey::Right ? 1 : -1);
        if (index < 0 || index >= m_listWithKeys->count())
            return;
        m_listWithKeys->setCurrentIndex(index);
        emit m_listWithKeys->activated(index);
    } else {
        m_selection.OnKey(key);
    }
}

void DgsPanel::Refresh() {
    const auto [open, editing, latched] = StateOf(PulserButton::DgsBlockGain, m_channel, m_state);
    const auto show = [open = open, editing = editing](QWidget& control) {
        control.setVisible(open);
        control.setEnabled(editing);
    };
    show(m_blockGain);
    show(m_backWallGain);
    for (Choice* choice : {&m_probe, &m_diameter}) {
        const bool hasKeys =
            editing && m_selection.Selected() < 0 && m_listWithKeys == &choice->List;
        choice->Label.setFont(
            UiFont(11 * ZoomOf(choice->Label), hasKeys ? QFont::Bold : QFont::Normal));
        show(choice->Label);
        show(choice->List);
    }
    for (int i = 0; i < int(m_params.size()); ++i) {
        show(m_params[size_t(i)]);
        m_params[size_t(i)].SetSelected(editing && i == m_selection.Selected());
    }
}
