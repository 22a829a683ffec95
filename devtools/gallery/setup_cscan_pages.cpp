#include "devtools/gallery/gallery.h"
#include "devtools/gallery/trace_samples.h"
#include "link/data_record.h"
#include "model/channel/channel_list.h"
#include "setup/cscan/airborne_velocity_page.h"
#include "setup/cscan/floor_map_page.h"
#include "setup/cscan/linear_encoder_page.h"
#include "setup/cscan/motor_settings_page.h"
#include "setup/cscan/motor_strategy_page.h"
#include "setup/cscan/probe_monitor_page.h"
#include "setup/cscan/settings_viewer.h"
#include "setup/cscan/xy_settings_page.h"
#include "support/recording_instrument.h"

namespace {

/// The instrument and its channel, on the steel block.
struct ChannelOfPages {
    ChannelOfPages() {
        Channels.Allocate(1, ChannelKind::Live);
        BlockChannel block;
        block.Measure();
        GetActivePulrec().CopyFrom(block.Channel);
    }
    RecordingInstrument Instrument;
    ChannelsSettingsManager Channels;
    Provide<ChannelsSettingsManager> Provided{Channels};
};

/// A page that has heard of probe and motor, and on which these were pressed.
template <class Page, int... Presses>
class PageSample : private ChannelOfPages, public Page {
public:
    static QWidget* Make() { return new PageSample; }

protected:
    void OnAfterInitDialog() override {
        Page::OnAfterInitDialog();
        (this->template Control<QAbstractButton>(Presses).click(), ...);
        CLinkDataRecord record;
        record.airborneStatus = record.motorStatus = 1;
        record.travelTimes = {1884, 1358, 2560, 2090};
        record.motorX = 120;
        record.motorY = 96.5;
        record.encoderInputMask = 3;
        this->OnMessage({MessageId::AScanData, 0, &std::as_const(record)});
    }
};

using StrategySample = CDLG_MotorXyScanningStrategy;

template <class Settings>
QWidget* SetupViewer() {
    return new CDLG_SettingsViewer(nullptr, Settings(), LengthUnit::Millimetres);
}

} // namespace

static const GalleryTable cscanSetupEntries{
    {"airborne-velocity", PageSample<CDLG_AirborneVelocity>::Make},
    {"xy-settings", PageSample<CDLG_XYSettings, CDLG_XYSettings::Curved>::Make},
    {"floor-map-settings",
     PageSample<CDLG_FloorMapSettings, CDLG_FloorMapSettings::Swiveling>::Make},
    {"probe-monitor", PageSample<CDLG_ProbeLocationMonitor>::Make},
    {"linear-encoder-settings", PageSample<CDLG_CXYEncoderLinearSettings>::Make},
    {"motor-settings", PageSample<CDLG_MotorXYSettings>::Make},
    {"motor-strategy",
     PageSample<StrategySample, StrategySample::UseEncoder, StrategySample::MultiEncoder>::Make},
    {"setup-viewer-xy", SetupViewer<CXYScanSettings>},
    {"setup-viewer-motor", SetupViewer<CMotorXYScanSettings>},
    {"setup-viewer-floor-map", SetupViewer<CFloorMapSettings>},
};
