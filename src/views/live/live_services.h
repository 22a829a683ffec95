#pragma once

#include "camera/live_camera.h"
#include "setup/devices/pulser_alarm.h"
#include "setup/devices/screen_devices.h"
#include "ui/message_box.h"
#include "ui/progress.h"

#include <functional>

/// What every live screen has around its scan: camera, GPS, trigger box, the pulser's alarm and the
/// status box. Nothing here runs a loop inside a message of the instrument.
class LiveServices {
public:
    explicit LiveServices(CBaseDialog& screen);

    LiveCamera Camera;
    ScreenGps Gps;
    PulserAlarm Alarm;

    /// F10+F1 is the camera, F10+F2 the GPS position. False for other keys.
    bool OnF10Key(InstrumentKey key);
    void ShowGpsData();

    /// A box that stays open while the screen goes on working, in place of the one before it. It
    /// waits for the screen's dialogs to end: it would take their keys, and could not be answered.
    /// The function keys and the trigger box work the screen all the same.
    void ShowStatusMessage(const QString& caption, const QString& text);
    void CloseStatusMessage() { m_status.reset(); }
    /// In the same box, below what nobody has read yet. The next record takes that back, or says
    /// what a scan lacks by it.
    void TellSilence(const QString& caption, bool inScan);
    /// In the same box, once in a scan: it lacks places of which data came too late.
    void TellGap(const QString& caption);
    void OnRecord();
    /// An empty scan lacks nothing.
    void OnScanCleared();

    /// A bar from 0 to 1 while the operator has to wait, and the window takes no input. When it
    /// takes long, he may leave the screen.
    void ShowWaiting(std::optional<double> part);

private:
    void ShowWhatIsSo();

    CBaseDialog& m_screen;
    std::unique_ptr<CDLG_MessageBox> m_status;
    QStringList m_told; ///< there once a silence has ended
    bool m_silent = false;
    std::unique_ptr<CProgressDlg> m_progress;
};
