#pragma once

#include "app/motor_client_desk.h"
#include "app/navigation.h"
#include "foundation/external_settings.h"
#include "foundation/language.h"
#include "link/devices/alarm_output.h"
#include "link/devices/gps_receiver.h"
#include "link/devices/trigger_box.h"
#include "link/instrument_connection.h"
#include "link/instrument_startup.h"
#include "model/ascan_pool.h"
#include "model/channel/channel_list.h"
#include "model/preferences.h"
#include "platform/disk_reserve.h"
#include "platform/quit_signals.h"
#include "platform/settings_store.h"
#include "ui/display_loss.h"
#include "ui/key_target.h"
#include "ui/second_tap.h"
#include "ui/theme.h"
#include "ui/under_way.h"

/// The program's process-wide objects, in the order in which they are made; they go in the
/// reverse order. Each is provided to the code that needs it for as long as it lives.
class CApplication {
public:
    CApplication();

    /// From the first check to the last window; returns the exit code.
    int Run();

private:
    template <class T>
    struct Provided : T {
        using T::T;
        Provide<T> Provision{*this};
    };

    bool CheckInstallation();
    void TellAboutLostSettings();
    void TellAboutSavedWork();
    void AskAboutCrashReports();
    /// Ends Run as soon as no dialog is open any more.
    void End();
    /// At a signal, or when the session ends: what is not saved gets files of its own, of which the
    /// next start tells.
    void EndUnattended();
    /// The same when the process ends as soon as this returns.
    void EndWithoutDisplay();
    void SaveSettings();

    CZ8M1Settings m_external;
    Provide<CZ8M1Settings> m_externalProvision{m_external};
    Provided<SettingsStore> m_settings;
    DiskReserve m_room; ///< for the settings, which tell at the next start what was saved where
    Provided<ObjectPool> m_ascans; ///< reports what was not returned when all else is gone
    Provided<CAppPreferences> m_preferences;
    Provided<CLDBReader> m_texts;
    Provided<CUSBAlerter> m_alarmOutput;
    Provided<CTriggerBoxPoller> m_triggerBox;
    Provided<CGPSReceiver> m_gps{CGPSReceiver::Options{.Port = m_external.gpsPort}};
    CInstrumentConnection m_instrument;
    CInstrumentStartup m_startup{m_instrument};
    CMotorClient m_motor{{.Program = m_external.motorClientPath}};
    MotorClientDesk m_motorDesk{m_motor};
    Provided<CTheme> m_theme;
    KeyRouter m_keys;
    StopThroughMenus m_stops;
    SecondTapFilter m_taps;
    Provided<ChannelsSettingsManager> m_channels;
    CNavigation m_navigation;
    QuitSignals m_quitSignals{[this] { EndUnattended(); }};
    DisplayLoss m_displayLoss{[this] { EndWithoutDisplay(); }};
    bool m_signalled = false; ///< the system ends the program: nobody is there to answer a box
};
