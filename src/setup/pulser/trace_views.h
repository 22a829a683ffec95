#pragma once

#include "ascan/ascan_markings.h"
#include "ascan/ctl_ascan_z8m1.h"
#include "ascan/fft_menu.h"
#include "ascan/float_ascan.h"
#include "setup/channel_files.h"
#include "setup/pulser/button_states.h"

#include <memory>

/// The pictures of the channel's current A-scan on the pulser/receiver screen: the A-scan with its
/// scale, the second one below it, the spectrum's menu, and the view over the whole window.
class TraceViews : public QObject {
    Q_OBJECT
public:
    TraceViews(CBaseDialog& screen, CPulrec& channel, ScreenState& state);

    /// Gates, curves and trace, after any change.
    void Refresh();
    /// The trace alone, when nothing else is new.
    void ShowAScan();

    /// After the screen has got another size.
    void Place();
    void SetFullScreen(bool on);
    void ToggleSpectrumMode();
    void EndLookingAround() { m_main.EndLookingAround(); }
    /// In place of the A-scan while it lasts.
    void ShowPulserAlarm(const QString& message);
    /// The spectrum's markers from the channel, after a load; and into it, before it is stored.
    void LoadMarkers() { m_fftMenu.LoadMarkers(m_channel); }
    void SaveMarkers(CPulrec& channel) const { m_fftMenu.SaveMarkers(channel); }
    ChannelViews Views() { return {&m_main, &m_reference, &m_markings, &m_fftMenu}; }

signals:
    void DoubleClicked();

private:
    void RefreshMain();
    void RefreshReference();
    void ShowMainTrace();
    void ShowLargeReadouts();

    CBaseDialog& m_screen;
    CPulrec& m_channel;
    ScreenState& m_state;
    CFFTMenu m_fftMenu;
    CCTL_AScanZ8M1 m_main;
    CCTL_AScanMarkings m_markings;
    CCTL_AScanZ8M1 m_reference;
    std::unique_ptr<DLG_FloatAScan> m_floating; ///< the RF trace beside a full-screen spectrum
};
