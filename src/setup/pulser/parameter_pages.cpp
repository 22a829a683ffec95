#include "setup/pulser/parameter_pages.h"

#include "foundation/text.h"
#include "setup/pulser/pulser_layout.h"
#include "ui/base_dialog.h"
#include "ui/message_box.h"

ParameterPages::ParameterPages(CBaseDialog& screen, CPulrec& channel, ScreenState& state)
    : m_screen(screen), m_channel(channel), m_state(state) {
    constexpr int FirstSlotId = 1016, MenuId = 1024;
    using PulserLayout::Slots, PulserLayout::SlotHeight;
    std::vector<CParamControl*> controls;
    for (int i = 0; i < CPulrec::PageSlots; ++i) {
        CParamControl& slot = m_slots[size_t(i)];
        screen.AddControl(&slot, FirstSlotId + i);
        slot.setGeometry(Slots.x(), Slots.y() + i * SlotHeight, Slots.width(), SlotHeight);
        slot.SetTopLine(i == 0);
        slot.SetChannel(&channel);
        connect(&slot, &CParamControl::Clicked, this, &ParameterPages::OnSlotClicked);
        connect(&slot, &CParamControl::ValueChanged, this, &ParameterPages::Changed);
        controls.push_back(&slot);
    }
    m_selection.SetControls(controls);
    channel.PageView = this;
    TakeParametersBack();

    screen.AddControl(&m_menu, MenuId);
    m_menu.setGeometry(PulserLayout::PageMenu);
    m_menu.SetChannel(&channel);
    connect(&m_menu, &CMenuControl::PageSelected, this, [this] {
        m_state.SelectedCurve = -1;
        emit Changed();
    });
}

ParameterPages::~ParameterPages() {
    m_channel.PageView = nullptr;
}

void ParameterPages::ShowFirstPage() {
    m_selection.Select(0);
    if (m_channel.GetDisplayMode() != DisplayMode::Spectrum)
        return m_menu.SelectPage(CPulrec::BasicsPage);
    m_menu.SelectPage(CPulrec::ReceiverPage); // where the spectrum is left
    m_channel.SelectPage(CPulrec::SpectrumPage);
}

void ParameterPages::ShowNextPage() {
    m_menu.SelectPage((m_menu.SelectedPage() + 1) % CMenuControl::PageCount);
}

void ParameterPages::ShowSlots(int first, int end) {
    ShowPageSlots(m_channel, m_slots, first, end);
}

/// A parameter may move from one slot to another: all are let go before the first is followed.
void ShowPageSlots(CPulrec& channel, std::span<CParamControl> controls, int first, int end) {
    const auto shown = controls.subspan(size_t(first), size_t(end - first));
    for (const CParamControl& control : shown)
        if (CPulrecParam* before = control.GetParam())
            before->SetNotifyWindow({});
    int slot = first;
    for (CParamControl& control : shown) {
        const Param param = channel.PageParam(channel.CurrentPage(), slot++);
        if (param == Param::None)
            control.SetParam(nullptr);
        else
            control.Bind(channel.At(param));
    }
}

/// A double click on the DAC mode makes a DGS curve an ordinary one.
void ParameterPages::OnSlotClicked(int slot, bool doubleClick) {
    if (std::exchange(m_state.SizeHasKeys, false))
        emit Changed();
    if (!doubleClick || m_channel.PageParam(m_channel.CurrentPage(), slot) != Param::DACMode ||
        !m_state.IsLive() || !m_channel.DgsApplied ||
        !Agrees(&m_screen, Text::KeepDgsCurveQuestion))
        return;
    m_channel.Unfreeze();
    m_channel.LeaveDgsMode();
    emit Changed();
}

/// Each point of a curve has cost an echo on the block: one press takes one.
bool ParameterPages::OnKey(InstrumentKey key) {
    if (key <= InstrumentKey::F5 && std::exchange(m_state.SizeHasKeys, false))
        m_selection.Select(ParamSelection::NoControl); // or the key would change a step size
    const bool repeated = IsStep(key) && m_repeatedSteps > 0;
    m_repeatedSteps -= repeated;
    const CParamControl* selected = m_selection.SelectedControl();
    const CPulrecParam* param = selected ? selected->GetParam() : nullptr;
    return (repeated && param && param->Id() == Param::DACPoints) || m_selection.OnKey(key);
}

void ParameterPages::OnArrowReleased() {
    m_repeatedSteps = 0;
    for (CParamControl& slot : m_slots)
        slot.EndRepeat();
}

void ParameterPages::Refresh() {
    const bool spectrum = m_channel.GetDisplayMode() == DisplayMode::Spectrum;
    const bool onDacPage = m_channel.CurrentPage() == CPulrec::DacPage;
    const bool panel = m_channel.DgsPanelOpen;
    // The keys are elsewhere: in the panel, on a slider, or in a popup that doesn't leave them
    // here.
    const bool hasKeys = !panel && !m_state.SizeHasKeys &&
                         (!m_state.Popup || m_state.Popup == CParamPopup::Kind::DacPoints);
    m_menu.setVisible(!spectrum);
    m_menu.setEnabled(!panel);
    for (int i = 0; i < CPulrec::PageSlots; ++i) {
        CParamControl& slot = m_slots[size_t(i)];
        const bool isLast = i == CPulrec::PageSlots - 1; // the curves' buttons take its place
        slot.setVisible(!onDacPage || (!isLast && m_state.SelectedCurve < 0));
        if (slot.isEnabledTo(slot.parentWidget()) == panel) {
            slot.setEnabled(!panel);
            slot.SetKeyIndex(panel ? CParamControl::UnnumberedKey : i, i);
        }
        slot.SetSelected(hasKeys && i == m_selection.Selected());
    }
}
