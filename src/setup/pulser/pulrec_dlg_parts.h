#pragma once

#include "camera/live_camera.h"
#include "camera/stored_camera.h"
#include "link/active_screen.h"
#include "link/silence_watch.h"
#include "setup/devices/pulser_alarm.h"
#include "setup/devices/screen_devices.h"
#include "setup/measurement_tools.h"
#include "setup/pulser/api_tools.h"
#include "setup/pulser/button_panel.h"
#include "setup/pulser/curve_tools.h"
#include "setup/pulser/dgs_panel.h"
#include "setup/pulser/live_data.h"
#include "setup/pulser/module_label.h"
#include "setup/pulser/motor_tools.h"
#include "setup/pulser/parameter_pages.h"
#include "setup/pulser/prompts.h"
#include "setup/pulser/pulrec_dlg.h"
#include "setup/pulser/pulser_popups.h"
#include "setup/pulser/trace_views.h"
#include "setup/pulser/value_notice.h"

/// What the screen is made of, for its own source files. The parts are made when the channel is
/// known, and let go of it when they end.
struct CPulrecDlg::Parts {
    CPulrecDlg& Screen;
    CPulrec& Channel;
    ScreenState State;

    TraceViews Traces{Screen, Channel, State};
    ParameterPages Pages{Screen, Channel, State};
    CurveTools Curves{Screen, Channel, State};
    ApiTools Api{Screen, Channel, State};
    MotorTools Motor{Screen, Channel, State};
    DgsPanel Dgs{Screen, Channel, State};
    ButtonPanel Buttons{Screen, Channel, State};
    MeasurePanel Measure{};
    ModuleLabel Module{};
    PulserPopups Popups{Screen, Channel, State};
    Prompts Prompt{Screen, Channel, Curves};
    ValueNotice Notice{}; ///< is told when the channel has done its work
    MeasurementTools Tools{};
    LiveData Data{Channel};
    AScanWait KeepAScan{};
    std::optional<ActiveScreenScope> Listening{};
    std::optional<ScreenGps> Gps{};
    SilenceWatch Silence{};
    LiveCamera Lens{&Screen};
    StoredCamera Pictures{&Screen};  ///< of a file
    CameraFrameSet OpenedPictures{}; ///< of a file whose settings this channel has taken over

    FreezeMode KnownFreeze = Channel.Freeze;
    QString KnownCaption{};
    std::pair<int, DisplayMode> Background{}; ///< what OnPaint depends on
    PulserAlarm Alarm = {};

    ScannerStatus Scanner() const {
        return {Data.HasProbeSignal(), State.Motor.Present, State.Motor.Connected};
    }
    CCameraManager& Camera() {
        return State.IsLive() ? static_cast<CCameraManager&>(Lens) : Pictures;
    }
    /// Whose A-scans change by themselves.
    std::vector<LiveData*> Live() {
        return State.IsLive() ? std::vector{&Data} : std::vector<LiveData*>();
    }
    /// What goes into a file or a report.
    ChannelViews Views() {
        ChannelViews views = Traces.Views();
        views.Camera = &Camera();
        views.OpenedPictures = &OpenedPictures;
        return views;
    }
};
