#include "setup/pulser/pulser_popups.h"

void PulserPopups::Prepare(CParamPopup::Kind kind) {
    using Kind = CParamPopup::Kind;
    const float gain = m_channel.GetParamFloat(Param::Gain);
    if (kind == Kind::GainA && !m_channel.AGainOn) {
        m_channel.SetParamValue(Param::AGain, gain);
    } else if (kind == Kind::GainB && !m_channel.BGainOn) {
        m_channel.SetParamValue(Param::BGain, gain);
    } else if (kind == Kind::Dbmm && m_channel.Curves.DacGateGainMode) {
        m_channel.SetDacGateGainMode(false); // the curve comes from the material, not from echoes
        m_channel.OnGainChanged();
    } else if (kind == Kind::InterfaceEcho) {
        m_channel.ClampIEGateToDisplay();
        m_channel.IEGateDisplayed = true;
        m_channel.UpdateGates(CPulrec::BitGateIE);
    }
}

void PulserPopups::Open(CParamPopup::Kind kind) {
    m_popup.reset();
    Forget();
    Prepare(kind);
    m_state.Popup = kind;
    m_popup = std::make_unique<CParamPopup>(&m_screen, m_channel, kind);
    m_popup->TakesFirst = TakesFirst;
    connect(m_popup.get(), &CParamPopup::KeyForOwner, this, &PulserPopups::Key);
    connect(m_popup.get(), &QDialog::finished, this, [this] {
        Forget();
        emit Changed();
    });
    m_popup->Create();
}

void PulserPopups::Forget() {
    m_state.Popup.reset();
    m_channel.IEGateDisplayed = m_forDacPoints = false;
}

void PulserPopups::Refresh() {
    const auto isDue = [this] {
        return m_state.IsLive() && m_channel.Curves.DacGateGainMode && !m_state.FullScreen;
    };
    if (m_forDacPoints && !isDue())
        Forget();
    if (m_popup && !m_state.Popup) {
        m_popup.reset();
        // Where no dB/mm was set after all, the points come from echoes again.
        if (m_state.IsLive() && m_channel.GetDacMode() == DacMode::Recording)
            m_channel.RecheckDacGateGain();
    }
    if (isDue() && (!m_state.Popup || m_state.Popup == CParamPopup::Kind::Dbmm)) {
        Open(CParamPopup::Kind::GainA);
        m_forDacPoints = true;
    }
    if (m_popup)
        m_popup->Refresh();
}
