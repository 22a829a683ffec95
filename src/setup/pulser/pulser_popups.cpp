#include "setup/pulser/pulser_popups.h"

void PulserPopups::Open(CParamPopup::Kind kind) {
    m_popup.reset();
    Forget();
    m_channel.IEGateDisplayed = kind == CParamPopup::Kind::InterfaceEcho;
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
    m_channel.IEGateDisplayed = false;
}

void PulserPopups::Refresh() {
    using Kind = CParamPopup::Kind;
    const bool recordsPoints =
        m_state.IsLive() && m_channel.CanRecordDacPoint() && !m_state.FullScreen;
    const bool setsGateGain = m_state.Popup == Kind::GainA || m_state.Popup == Kind::GainB;
    if (recordsPoints ? setsGateGain : m_state.Popup == Kind::DacPoints)
        Forget();
    if (!m_state.Popup)
        m_popup.reset();
    if (recordsPoints && !m_state.Popup)
        Open(Kind::DacPoints);
    if (m_popup)
        m_popup->Refresh();
}
