#include "setup/pulser/button_states.h"

#include "model/channel/dgs_data.h"
#include "model/template_data.h"

bool IsGateViewed(const CPulrec& channel, int gate) {
    return gate == 0 ? channel.GateView.ShowsA() : channel.GateView.ShowsB();
}

namespace {

/// The questions that the rules of several buttons ask.
struct ButtonRules {
    const CPulrec& Channel;
    const ScreenState& Screen;

    const bool Live = Screen.IsLive();
    const bool Panel = Channel.DgsPanelOpen;
    const DisplayMode Shown = Channel.GetDisplayMode();
    const bool Spectrum = Shown == DisplayMode::Spectrum;
    const DacMode Dac = Channel.GetDacMode();
    const bool Recording = Dac == DacMode::Recording;
    const bool HasDbmm = Channel.HasDbmm();
    const bool FollowsEcho = Channel.FollowsInterfaceEcho();
    const bool Template = Channel.TemplateMode;

    bool OnPage(int page) const { return Channel.CurrentPage() == page; }
    bool IsOpen(CParamPopup::Kind popup) const { return Screen.Popup == popup; }
    int TemplateCurves() const {
        return Template && Channel.TemplateData ? int(Channel.TemplateData->Entries.size()) : 0;
    }

    /// A curve that is being recorded is no set-up yet.
    bool IsSettled() const { return !Live || !Recording; }

    bool CanUseDgs() const {
        return Live && Channel.DgsAllowed && !Channel.InInches() && Channel.DgsData().IsLoaded() &&
               Shown == DisplayMode::FullWave && Channel.GetParamInt(Param::PulserMode) == 0 &&
               !Recording;
    }
    bool CanSetInterfaceGate() const {
        const bool viewed = Channel.GateView.ShowsGate();
        return Live && CurrentInstrument().IEAvailable && !Channel.DgsApplied &&
               (viewed ? FollowsEcho : Shown != DisplayMode::Logarithmic);
    }
    bool CanSetDbmm() const {
        return Recording || (HasDbmm && (Dac == DacMode::Dgs || (!Live && Dac == DacMode::Curve)));
    }
    bool CanShowLogarithmic() const {
        return !Panel && OnPage(CPulrec::ReceiverPage) && IsLinearTrace(Shown);
    }
    bool CanUseStandardLevel() const {
        return Channel.CanUseStandardLevel() && Channel.CurrentAScan().Evaluated &&
               IsLinearTrace(Shown) && !Panel;
    }

    ButtonState Command(bool enabled) const { return {!Panel, enabled}; }
    ButtonState Tool(bool enabled, bool latched = false) const {
        return {!Panel && !Spectrum, enabled, latched};
    }
    ButtonState SpectrumTool(bool enabled, bool latched = false) const {
        return {!Panel && Spectrum, enabled, latched};
    }
    ButtonState DacTool(bool enabled, bool latched) const {
        return {!Panel && !Spectrum && OnPage(CPulrec::DacPage), enabled, latched};
    }

    ButtonState GateGain(int gateBit, bool on, CParamPopup::Kind popup) const {
        return Tool(Channel.CanUseGateGain(gateBit) && (Live || !Template) && !IsOpen(popup), on);
    }
    ButtonState GateView(int gate) const {
        constexpr float ShortestView = 1; // microseconds
        const bool on = Channel.GetParamInt(gate == 0 ? Param::aSwitch : Param::bSwitch) != 0;
        const float width = Channel.GetParamFloat(gate == 0 ? Param::aWidth : Param::bWidth);
        const bool possible =
            on && width * 2000 / Channel.GetParamFloat(Param::USVelocity) >= ShortestView &&
            (!FollowsEcho || Channel.IsGateInRange(gate));
        const bool viewed = IsGateViewed(Channel, gate);
        return Tool(Live && (possible || viewed), viewed); // a view can always be left
    }
    ButtonState Averaging(bool visible) const {
        return {visible && !Panel,
                Live && !Channel.CanRecordDacPoint() && !IsOpen(CParamPopup::Kind::Averaging),
                Channel.GetParamFloat(Param::Averaging) > 1};
    }
    ButtonState StandardLevel() const {
        const bool on = Channel.HasStandardLevel(); // some scans need it off, so that always works
        return Tool(Screen.Source != ChannelSource::Recording && !Template &&
                        (on || (CanUseStandardLevel() && !Recording)),
                    on);
    }
    ButtonState Curve(int curve) const {
        return DacTool(Shown != DisplayMode::RF && RatesAgainstCurve(Dac),
                       Screen.SelectedCurve == curve);
    }
    ButtonState Offset() const {
        const SideTools tools = SideToolsOf(Channel, Screen);
        if (tools == SideTools::Template)
            return {true, Screen.SelectedTemplate >= 0};
        return {tools == SideTools::DacOffset, true};
    }
    ButtonState MotorTool(bool enabled) const {
        return {SideToolsOf(Channel, Screen) == SideTools::Motor,
                enabled && Screen.Motor.Connected && Screen.Motor.Present};
    }
    ButtonState TemplateCurve(int curve) const {
        return {SideToolsOf(Channel, Screen) == SideTools::Template && curve < TemplateCurves(),
                true, Screen.SelectedTemplate == curve};
    }
};

} // namespace

static bool HasGpsPosition(const CPulrec& channel, const ScreenState& screen) {
    return screen.Source == ChannelSource::File ? channel.Gps.has_value() : screen.GpsFix;
}

ButtonState StateOf(PulserButton button, const CPulrec& channel, const ScreenState& screen) {
    using Popup = CParamPopup::Kind;
    const ButtonRules is{channel, screen};
    switch (button) {
    case PulserButton::Close:
        return is.Command(!screen.Motor.Waiting);
    case PulserButton::Print:
        return is.Command(true);
    case PulserButton::Freeze:
        return is.Command(is.Live);
    case PulserButton::NextPage:
        return is.Command(!is.Spectrum);
    case PulserButton::Dgs:
        return is.Command(is.CanUseDgs());
    case PulserButton::Save:
        return is.Command(is.IsSettled() && !screen.TemplateFile);
    case PulserButton::Open:
        return is.Command(is.Live && is.IsSettled());
    case PulserButton::Next:
        return is.Command(is.Live ? screen.HasData && is.IsSettled()
                                  : screen.Source == ChannelSource::Recording);

    case PulserButton::InterfaceGate:
        return is.Tool(is.OnPage(CPulrec::BasicsPage) && is.CanSetInterfaceGate() &&
                           !is.IsOpen(Popup::InterfaceEcho),
                       is.FollowsEcho);
    case PulserButton::FiringLevel:
        return is.Tool(is.OnPage(CPulrec::PulserPage) && !channel.DgsApplied &&
                       !channel.CanRecordDacPoint() && !is.IsOpen(Popup::FiringLevel));
    case PulserButton::PrfLock:
        return is.Tool(is.Live && is.OnPage(CPulrec::PulserPage) && !channel.DgsApplied,
                       !channel.PrfEnabled);
    case PulserButton::Reference:
        return is.Tool(is.CanShowLogarithmic(), screen.LogarithmicReference);
    case PulserButton::GainA:
        return is.GateGain(CPulrec::BitGateA, channel.HasGateGain(CPulrec::BitGateA), Popup::GainA);
    case PulserButton::GainB:
        return is.GateGain(CPulrec::BitGateB, channel.HasGateGain(CPulrec::BitGateB), Popup::GainB);
    case PulserButton::MeasurementTools:
        return is.Tool(is.OnPage(CPulrec::MeasurePage));
    case PulserButton::Dbmm:
        return is.Tool(is.OnPage(CPulrec::DacPage) && is.CanSetDbmm() && !is.IsOpen(Popup::Dbmm),
                       is.HasDbmm && is.Live);
    case PulserButton::ViewA:
        return is.GateView(0);
    case PulserButton::ViewB:
        return is.GateView(1);
    case PulserButton::Averaging:
        return is.Averaging(!is.Spectrum);
    case PulserButton::StandardLevel:
        return is.StandardLevel();
    case PulserButton::Api:
        return is.Tool(is.Live && !is.Template, screen.ApiMode);
    case PulserButton::Gps:
        return screen.Motorised ? ButtonState() : is.Tool(HasGpsPosition(channel, screen));

    case PulserButton::SpectrumMode:
        return is.SpectrumTool(!screen.TemplateFile, channel.Spectrum.FFTLogNormalize);
    case PulserButton::SpectrumAveraging:
        return is.Averaging(is.Spectrum);
    case PulserButton::SpectrumGps:
        return is.SpectrumTool(HasGpsPosition(channel, screen));

    case PulserButton::Curve1:
    case PulserButton::Curve2:
    case PulserButton::Curve3:
        return is.Curve(int(button) - int(PulserButton::Curve1));
    case PulserButton::DacLock:
        return is.DacTool(is.Live && is.Recording && !is.HasDbmm &&
                              channel.GetParamInt(Param::DACPoints) >= 2,
                          channel.Curves.DACLock && !is.HasDbmm);

    case PulserButton::OffsetUp:
    case PulserButton::OffsetDown:
        return is.Offset();
    case PulserButton::Template1:
    case PulserButton::Template2:
    case PulserButton::Template3:
        return is.TemplateCurve(int(button) - int(PulserButton::Template1));
    case PulserButton::OffsetZero:
        return {SideToolsOf(channel, screen) == SideTools::Template, screen.SelectedTemplate >= 0};

    case PulserButton::Define:
    case PulserButton::Evaluate:
        return {SideToolsOf(channel, screen) == SideTools::Api,
                channel.GetParamInt(Param::aSwitch) == 1 &&
                    channel.Freeze == FreezeMode::PeakHold &&
                    (button == PulserButton::Define || channel.HasSizeFactor())};

    case PulserButton::MarkZ:
    case PulserButton::GoToZ:
        return is.MotorTool(!screen.Motor.AwaitingZ);
    case PulserButton::GoToXY:
        return is.MotorTool(screen.Motor.FileOpened);

    case PulserButton::DgsBlockGain:
    case PulserButton::DgsBackWallGain:
        return {is.Panel, screen.Dgs == DgsStage::Editing};
    case PulserButton::DgsModify:
        return {is.Panel, screen.Dgs != DgsStage::Editing};
    case PulserButton::DgsApply:
        return {is.Panel, screen.Dgs == DgsStage::Computed};
    case PulserButton::DgsClose:
        return {is.Panel, true};
    }
    return {};
}

ReferenceView ReferenceViewOf(const CPulrec& channel, const ScreenState& screen) {
    const ButtonRules is{channel, screen};
    if (screen.FullScreen)
        return ReferenceView::Hidden;
    if (is.Spectrum)
        return ReferenceView::RF;
    if (screen.LogarithmicReference && is.CanShowLogarithmic())
        return ReferenceView::Logarithmic;
    return channel.HasStandardLevel() && is.CanUseStandardLevel() ? ReferenceView::StandardLevel
                                                                  : ReferenceView::Hidden;
}

SideTools SideToolsOf(const CPulrec& channel, const ScreenState& screen) {
    const ButtonRules is{channel, screen};
    if (is.Panel || !is.Live)
        return SideTools::None;
    if (is.Recording && is.HasDbmm && !is.Spectrum)
        return SideTools::DacOffset;
    if (is.Template)
        return is.TemplateCurves() > 0 ? SideTools::Template : SideTools::None;
    if (screen.ApiMode && !is.Spectrum)
        return SideTools::Api;
    return screen.Motorised ? SideTools::Motor : SideTools::None;
}
