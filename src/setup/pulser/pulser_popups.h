#pragma once

#include "setup/pulser/screen_state.h"

#include <memory>

/// The one popup that may be open over the pulser/receiver screen. While DAC points are recorded,
/// that of gate A's gain comes and goes by itself.
class PulserPopups : public QObject {
    Q_OBJECT
public:
    PulserPopups(CBaseDialog& screen, CPulrec& channel, ScreenState& state)
        : m_screen(screen), m_channel(channel), m_state(state) {}
    ~PulserPopups() override { m_channel.IEGateDisplayed = false; }

    void Open(CParamPopup::Kind kind);
    void Refresh();

    /// Whatever lies over the popup and its screen.
    std::function<bool(InstrumentKey key)> TakesFirst;

signals:
    void Changed();
    /// A key that the popup leaves to the screen.
    void Key(InstrumentKey key);

private:
    void Forget();

    CBaseDialog& m_screen;
    CPulrec& m_channel;
    ScreenState& m_state;
    std::unique_ptr<CParamPopup> m_popup; ///< outlives ScreenState::Popup until the next Refresh
};
