#include "devtools/gallery/gallery.h"
#include "devtools/gallery/trace_samples.h"
#include "foundation/current.h"
#include "model/channel/channel_list.h"
#include "setup/pulser/button_states.h"
#include "setup/pulser/pulrec_dlg.h"

namespace {

/// The instrument's channel, frozen on the steel block.
struct FrozenInstrument {
    FrozenInstrument(DisplayMode display, bool withDac) {
        Channels.Allocate(1, ChannelKind::Live);
        BlockChannel block;
        block.Channel.SetChoice(display);
        block.Channel.SetChoice(ReadoutKind::SoundPathA);
        block.Channel.UpdateFftLimits();
        block.Measure();
        if (withDac) {
            block.Channel.SetChoice(DacMode::Recording);
            block.Channel.ChangeParamValue(Param::DBMM, 0.2F);
            block.Channel.SetChoice(DacMode::Curve);
            block.Channel.SetDacCurveOffset(1, -6);
        }
        GetActivePulrec().CopyFrom(block.Channel);
        GetActivePulrec().SetFreezeMode(FreezeMode::Frozen);
    }
    ChannelsSettingsManager Channels;
    Provide<ChannelsSettingsManager> Provided{Channels};
};

/// The pulser/receiver screen after these buttons were pressed.
class PulserSample : private FrozenInstrument, public CPulrecDlg {
public:
    explicit PulserSample(std::vector<PulserButton> presses = {},
                          DisplayMode display = DisplayMode::FullWave, bool withDac = false)
        : FrozenInstrument(display, withDac), m_presses(std::move(presses)) {}

protected:
    void OnAfterInitDialog() override {
        for (const PulserButton button : m_presses)
            OnCommand(int(button));
    }

private:
    std::vector<PulserButton> m_presses;
};

QWidget* PulserOfMotorScan() {
    auto* screen = new PulserSample;
    screen->SetUp({.Code = ScreenCode::MotorXYChannel});
    return screen;
}

QWidget* PulserWithSliders() {
    std::vector presses(CPulrec::DacPage, PulserButton::NextPage);
    presses.push_back(PulserButton::Curve2);
    return new PulserSample(presses, DisplayMode::FullWave, true);
}

} // namespace

static const GalleryTable pulserSamples{
    {"pulser", [] { return new PulserSample; }},
    {"pulser-curves", PulserWithSliders},
    {"pulser-dgs", [] { return new PulserSample({PulserButton::Dgs}); }},
    {"pulser-motor", PulserOfMotorScan},
    {"pulser-spectrum", [] { return new PulserSample({}, DisplayMode::Spectrum); }},
    {"pulser-tools",
     [] {
         return new PulserSample({PulserButton::StandardLevel, PulserButton::Api});
     }},
};
