#include "setup/pulser/api_tools.h"

#include "foundation/language.h"
#include "setup/pulser/button_states.h"
#include "setup/pulser/pulser_layout.h"
#include "ui/base_dialog.h"

ApiTools::ApiTools(CBaseDialog& screen, CPulrec& channel, ScreenState& state)
    : m_channel(channel), m_state(state) {
    const QRect area = PulserLayout::ApiTools, results = area.adjusted(0, 45, 0, 0);
    screen.AddControl(&m_referenceSize, 1026);
    screen.AddControl(&m_factor, 1198);
    screen.AddControl(&m_size, 1197);
    m_referenceSize.setGeometry({area.topLeft(), QSize(area.width(), PulserLayout::SlotHeight)});
    m_factor.setGeometry(PulserLayout::Cell(results, 1, 4));
    m_size.setGeometry(PulserLayout::Cell(results, 3, 4));
    m_referenceSize.SetTopLine(true);
    m_referenceSize.SetKeyIndex(CParamControl::UnnumberedKey);
    m_referenceSize.SetChannel(&channel);
    m_referenceSize.Bind(channel.At(Param::APIDR));
    connect(&m_referenceSize, &CParamControl::Clicked, this, [this] {
        m_state.SizeHasKeys = true;
        emit Changed();
    });
}

void ApiTools::Define() {
    m_failed = !m_channel.DefineFromHalfAmplitudeWidth();
    m_size.setText({}); // it was worked out with the factor before
    ShowFactor();
}

void ApiTools::Evaluate() {
    const float size = m_channel.EvaluateHalfAmplitudeWidth();
    m_size.setText(size != -1 ? QString::asprintf("D = %.*f", m_channel.InInches() ? 3 : 2, size)
                              : LangText(Text::NoHalfWidth));
}

void ApiTools::ShowFactor() {
    const bool defined = m_channel.HasSizeFactor();
    m_wasDefined |= defined;
    m_factor.setText(m_failed  ? LangText(Text::NoHalfWidth)
                     : defined ? QString::asprintf("K = %.2f", m_channel.GetParamFloat(Param::APIK))
                     : m_wasDefined ? LangText(Text::DefineAgain)
                                    : QString());
    if (!defined)
        m_size.setText({});
}

void ApiTools::Refresh() {
    const bool shown = SideToolsOf(m_channel, m_state) == SideTools::Api;
    m_state.SizeHasKeys &= shown;
    m_referenceSize.SetSelected(m_state.SizeHasKeys);
    m_referenceSize.setVisible(shown);
    m_factor.setVisible(shown);
    m_size.setVisible(shown);
    ShowFactor();
}

bool ApiTools::OnKey(InstrumentKey key) {
    if (!m_state.SizeHasKeys)
        return false;
    if (key == InstrumentKey::Left)
        m_referenceSize.OnStepDown();
    else if (key == InstrumentKey::Right)
        m_referenceSize.OnStepUp();
    else if (key == InstrumentKey::Enter)
        m_referenceSize.RequestEdit();
    else
        return false;
    return true;
}
