#include "foundation/round.h"
#include "model/channel/channel_fields.h"
#include "model/channel/pulrec.h"
#include "model/preferences.h"
#include "model/template_data.h"

#include <algorithm>

using enum Param;

/// Which parameters stand on the pages.
static constexpr Param Pages[CPulrec::PageCount][CPulrec::PageSlots] = {
    {Gain, Range, USVelocity, DisplayDelay, Reject},
    {PulseShape, PulserMode, PulseWidth, Damping, PRF},
    {Filter, LowCut, HighCut, Display, Reject},
    {Gain, aSwitch, aStart, aWidth, aThreshold},
    {Gain, bSwitch, bStart, bWidth, bThreshold},
    {Gain, Range, AlarmSwitchA, AlarmLogicA, SetupGate},
    {Gain, DACMode, aStart, DACPoints, None},
    {Gain, MeasValue, MeasMode, ProbeDelay, Angle},
    {Gain, LowFFT, HighFFT, Display, None},
    {Gain, Display, Reject, None, None},
};

float CPulrec::GetParamFloat(Param param) const {
    return IsParam(param) ? At(param).GetValue() : -1;
}

int CPulrec::GetParamInt(Param param) const {
    return param == FreezeState ? int(Freeze) : RoundToInt(double(GetParamFloat(param)));
}

void CPulrec::SetParamValue(Param param, float value) {
    if (!IsParam(param))
        return;
    CPulrecParam& p = At(param);
    const bool wasEnabled = p.IsEnabled();
    if (!wasEnabled)
        p.Enable(true);
    p.SetValue(value);
    if (!wasEnabled)
        p.Enable(false);
}

void CPulrec::MarkParamChanged(Param param) {
    if (IsParam(param) && param != Tuning) // nobody waits for a change of the tuning
        m_changed.set(size_t(param));
}

bool CPulrec::IsAnyParamChanged(std::initializer_list<Param> params) const {
    return std::ranges::any_of(
        params, [&](Param param) { return IsParam(param) && m_changed.test(size_t(param)); });
}

void CPulrec::SetOwnerWindow(const TargetRef& owner) {
    m_ownerWindow = owner;
    if (!owner)
        return;
    for (const Param param : {PulserMode, AlarmSwitchA, Display, MeasValue, AlarmSwitchB, DACMode})
        MarkParamChanged(param);
    ApplyParamChanges();
}

Param CPulrec::PageParam(int page, int slot) const {
    if (page < 0 || page >= PageCount || slot < 0 || slot >= PageSlots)
        return None;
    const Param param = Pages[page][slot];
    const bool ofGateB = GetParamInt(SetupGate) != 0;
    if (param == AlarmSwitchA && ofGateB)
        return AlarmSwitchB;
    if (param == AlarmLogicA && ofGateB)
        return AlarmLogicB;
    return param;
}

void CPulrec::TellPageView(int firstSlot, int endSlot) const {
    if (PageView)
        PageView->ShowSlots(firstSlot, endSlot);
}

void CPulrec::SelectPage(int page) {
    if (GetDisplayMode() == DisplayMode::Spectrum && page != SpectrumPage)
        return;
    m_currentPage = page >= 0 && page < PageCount ? page : -1;
    TellPageView(0, PageSlots);
}

void CPulrec::UpdateAlarmPage() {
    if (m_currentPage == AlarmPage)
        TellPageView(2, 4);
}

void CPulrec::SetTemplateMode(bool on) {
    if (on == TemplateMode)
        return;
    TemplateMode = on;
    if (!on)
        TemplateData.reset();
    Send(m_ownerWindow, {MessageId::TemplateMode, on});
}

bool CPulrec::IsEnabledOnRecordedChannel(Param param) const {
    switch (param) {
    case aStart:
    case aSwitch:
    case aWidth:
    case aThreshold:
    case bThreshold:
    case bStart:
    case bSwitch:
    case bWidth:
    case MeasValue:
    case MeasMode:
        return true;
    case HighFFT:
    case LowFFT:
        return GetDisplayMode() == DisplayMode::Spectrum;
    case Gain:
    case Reject:
    case Display:
    case Curve1:
    case Curve2:
    case Curve3:
    case BGain:
    case AGain:
        return !TemplateMode;
    case Range:
    case DisplayDelay:
        return InWideWindow;
    case DACMode:
        return Curves.DacTcgSwitchOnly;
    default:
        return false;
    }
}

CutLimits CutsOfInstrument() {
    return CurrentInstrument().IsType9() ? CutLimits{0, 10, 0.01F} : CutLimits{0.1F, 20, 0.1F};
}

int LongestPulse() {
    return CurrentInstrument().IsType9() ? 1991 : 191;
}

float NearestOfInstrument(Param param, float value) {
    const CutLimits cuts = CutsOfInstrument();
    switch (param) {
    case PulseWidth:
        return std::min(value, float(LongestPulse()));
    case LowCut: // 0 cuts nothing
        return value == 0 ? 0 : std::clamp(value, cuts.Lowest, cuts.Highest - cuts.Step);
    case HighCut:
        return std::clamp(value, cuts.Lowest + cuts.Step, cuts.Highest);
    case IEActive:
        return CurrentInstrument().IEAvailable ? value : 0;
    default:
        return value;
    }
}

void TellInstrumentLimits(const CPulrec& channel) {
    if (const std::vector<Param> limited = channel.LimitedByInstrument(); !limited.empty())
        Send(channel.OwnerWindow(), {MessageId::LimitedByInstrument, 0, limited});
}

std::vector<Param> CPulrec::LimitedByInstrument() const {
    std::vector<Param> limited;
    if (Recorded || ShowsAScanOfFile(*this)) // the instrument takes over later, or never
        return limited;
    for (const auto& [param, used] :
         {std::pair(PulseWidth, PulseShape), {LowCut, Filter}, {HighCut, Filter}})
        if (const float set = At(param).OwnValue();
            GetParamInt(used) != 0 && NearestOfInstrument(param, set) != set)
            limited.push_back(param);
    if (At(PulseShape).OwnValue() > At(PulseShape).Max() && GetParamInt(PulseWidth) != SpikePulse)
        limited.push_back(PulseShape);
    if (At(IEActive).IsCovered() && !CurrentInstrument().IEAvailable)
        limited.push_back(IEActive);
    return limited;
}

void CPulrec::ResetPulseSettings() {
    SetParamValue(PRF, 200);
    SetParamValue(PulseWidth, 1);
    SetParamValue(PulseShape, 0);
    Settle();
}

void CPulrec::SendLowCut() {
    const float least = CurrentInstrument().IsType9() ? 0 : 0.01F; // others know no 0
    SendValue(LowCut, std::max(GetParamFloat(LowCut), least));
}

void CPulrec::SendHighCut() {
    SendValue(HighCut, GetParamFloat(HighCut));
}

void CPulrec::SetPRFEnabled(bool enabled) {
    PrfEnabled = enabled;
    if (MaySend())
        Instrument()->SendPRFLock(ChannelNumber, !enabled);
    Settle();
}

void CPulrec::SetInstrumentFlag4118(bool normalise) {
    Spectrum.FFTLogNormalize = normalise;
    if (MaySend())
        Instrument()->SendCommand4118(normalise);
    if (Freeze == FreezeMode::Frozen && GetDisplayMode() == DisplayMode::Spectrum)
        RecomputeSpectrum();
}

int CPulrec::GetTOFAccuracy() const {
    return Recorded ? ExtraTOFAccuracy : GetAppPreferences().ExtraTOFAccuracy;
}

void CPulrec::ApplyAppSettings() {
    const CAppPreferences& preferences = GetAppPreferences();
    AScanLogic = preferences.AScanLogic;
    ExtraTOFAccuracy = preferences.ExtraTOFAccuracy;
    if (preferences.FFTLogDB >= -100 && preferences.FFTLogDB <= -1)
        Spectrum.FFTLogDB = preferences.FFTLogDB;
    // The values belong to their unit: in another one the channel starts at its defaults.
    if (MetricUnit != preferences.MeasUnit && !Recorded) {
        LeaveFreeze(); // the instrument, too, goes on
        DefineParams();
    }
}
