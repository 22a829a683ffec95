#include "foundation/text.h"
#include "model/channel/channel_fields.h"
#include "model/channel/dgs_data.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cmath>

namespace {

/// What the operator sets in the DGS panel.
constexpr std::array DgsParams{Param::DGSGain, Param::TransLoss, Param::MatAtten, Param::RefAtten};
/// What the probe table decides while its curves are in force.
constexpr Param ProbeParams[] = {Param::DisplayDelay, Param::ProbeDelay, Param::USVelocity,
                                 Param::Filter,       Param::Frequency,  Param::Tuning,
                                 Param::PulserMode,   Param::Angle};

void EnableAll(CPulrec& channel, std::span<const Param> params, bool on) {
    for (const Param param : params)
        channel.At(param).Enable(on);
}

/// Where the settings wait that were in force before DGS mode.
QString SavedContext(const CPulrec& channel) {
    return channel.ContextName + BeforeDgs;
}

bool HadInterfaceGate(const CPulrec& channel) {
    float on = 0;
    ChannelKey(SavedContext(channel)).ReadFloat(channel.At(Param::IEActive).Key(), on);
    return on != 0;
}

void BringBackDelays(CPulrec& channel) {
    const CRegistry key = ChannelKey(SavedContext(channel));
    for (const Param delay : {Param::DisplayDelay, Param::ProbeDelay}) {
        float set = 0;
        if (key.ReadFloat(channel.At(delay).Key(), set) == RegistryResult::Ok)
            channel.At(delay).TakeOwnValue(set);
    }
}

/// With its curve as any other, the gates are on again that DGS mode had switched off, and can have
/// gains of their own. Tells which have.
std::vector<Param> BringBackGates(CPulrec& channel) {
    const CRegistry key = ChannelKey(SavedContext(channel));
    std::vector<Param> back;
    const auto bring = [&](Param param) {
        float before = 0;
        if (key.ReadFloat(channel.At(param).Key(), before) != RegistryResult::Ok)
            return;
        channel.ChangeParamValue(param, before);
        back.push_back(param);
    };
    for (const Param gate : {Param::aSwitch, Param::bSwitch}) {
        float wasOn = 0;
        key.ReadFloat(channel.At(gate).Key(), wasOn);
        if (wasOn != 0 && channel.At(gate).OwnValue() == 0)
            bring(gate);
    }
    for (const auto& [gain, switchName] :
         {std::pair(Param::AGain, "AGainOn"), {Param::BGain, "BGainOn"}}) {
        int32_t wasOn = 0;
        key.ReadInt(QLatin1String(switchName), wasOn);
        if (wasOn)
            bring(gain);
    }
    return back;
}

/// What the diagram's probe leaves in place of what was set before: the curve is good for this
/// probe only.
std::vector<Param> LeftByProbe(const CPulrec& channel) {
    const CRegistry key = ChannelKey(SavedContext(channel));
    std::vector<Param> left;
    for (const Param param : {Param::Gain, Param::Range, Param::DisplayDelay, Param::ProbeDelay,
                              Param::USVelocity, Param::Angle}) {
        float before = 0;
        if (!channel.At(param).IsCovered() &&
            key.ReadFloat(channel.At(param).Key(), before) == RegistryResult::Ok &&
            before != channel.GetParamFloat(param))
            left.push_back(param);
    }
    return left;
}

/// Its curves become the channel's own, at the gain that is set now.
void TakeCurves(CPulrec& channel) {
    for (int i = 0; i < 3; ++i) {
        auto& points = channel.Curves.DacPoints[size_t(i)];
        std::ranges::copy(channel.DgsData().Curve(i), points.begin());
        for (DacPoint& point : points)
            point.Amplitude = float(point.Level) / FullOrdinate;
        channel.UpdateDacPointSamples(points);
    }
    channel.RebuildDacTable();
}

/// Sets the channel up for the probe.
void ApplyProbe(CPulrec& channel) {
    const CDGSData& dgs = channel.DgsData();
    const DgsProbe* probe = dgs.SelectedProbe();
    if (!probe)
        return;
    const float delay =
        probe->DelayVelocity > 0 ? probe->DelayPath * 2000 / probe->DelayVelocity : 0;
    channel.At(Param::DACPoints).SetValue(float(dgs.PointCount()));
    channel.At(Param::Range).SetValue(probe->Range);
    channel.At(Param::Angle).SetValue(probe->Angle);
    channel.UpdateCurvature();
    channel.At(Param::USVelocity).SetValue(probe->SoundVelocity);
    channel.At(Param::DisplayDelay).SetValue(delay);
    channel.At(Param::ProbeDelay).SetValue(delay);
    channel.Curves.Anchor = {};
    channel.Curves.Anchor.Echo = delay;
    channel.UpdateFftLimits();
    for (const Param param : {Param::USVelocity, Param::Range, Param::DisplayDelay})
        channel.MarkParamChanged(param);
    channel.UpdateGates(CPulrec::AllGates);
    TakeCurves(channel);
}

} // namespace

void CPulrec::OnDgsProbeChanged() {
    RecomputeDgsCurves();
}

bool CPulrec::RecomputeDgsCurves() {
    if (!m_dgsData->IsLoaded())
        return false;
    m_dgsData->ComputeCurves();
    ApplyProbe(*this);
    return true;
}

void CPulrec::EnterDgsMode() {
    Unfreeze();
    DgsPanelOpen = true;
    SettleCurveOffsets(*this);
    if (DgsApplied) {
        m_dgsData->ComputeCurves(); // how many points they have; the curve stays where it is
    } else {
        SaveToRegistry(SavedContext(*this));
        m_pulserWasReset = false;
        // The probe's own delay counts. The interface gate comes back with the settings.
        At(Param::IEActive).Uncover(); // nor does it wait for another instrument
        SetParamValue(Param::IEActive, 0);
        MarkParamChanged(Param::IEActive);
        SettleDelays();
        At(Param::aSwitch).SetValue(0);
        At(Param::bSwitch).SetValue(0);
        UpdateGates(AllGates);
        EnableAll(*this, DgsParams, true);
        At(Param::DACPoints).Enable(true);
        At(Param::DACPoints).SetMax(MaxDacPoints);
        At(Param::DGSGain).SetValue(GetParamFloat(Param::Gain));
        At(Param::DBMM).SetValue(0);
        At(Param::BGain).SetValue(0);
        // Echoes are compared with the curve at one gain, and no earlier curve moves either.
        AGainOn = BGainOn = Curves.DACLock = false;
        Curves.DacOffset = 0;
        if (GetDacMode() == DacMode::Tcg)
            SetChoice(DacMode::Off);
        OnDgsProbeChanged();
    }
    UpdateParamLocks();
}

bool CPulrec::SetGainFromDgs(bool withProbeOffset) {
    if (!m_dgsData->IsLoaded())
        return false;
    const float sum = m_dgsData->GetDgsGain(withProbeOffset) + GetParamFloat(Param::Gain);
    const float gain = std::trunc(sum * 2) / 2; // the receiver's steps
    if (!(gain >= -30 && gain <= 110))
        return false;
    At(Param::Gain).SetValue(gain);
    At(Param::Gain).Enable(false);
    At(Param::DacCurve).Enable(true);
    At(Param::DacCurve).SetValue(1);
    return true;
}

void CPulrec::BeginDgsModify() {
    DgsApplied = false;
    TellPageView(0, 1); // the gain
    At(Param::Gain).Enable(true);
    At(Param::Gain).SetValue(GetParamFloat(Param::DGSGain));
    EnableAll(*this, ProbeParams, true);
    At(Param::Display).Enable(true);
    At(Param::DACPoints).Enable(true);
    At(Param::DACPoints).SetMax(MaxDacPoints);
    TakeCurves(*this);
}

void CPulrec::CloseDgsPanel() {
    DgsPanelOpen = false; // a curve that is loaded is drawn again
    At(Param::Gain).Enable(true);
    if (DgsApplied) {
        SetParamValue(Param::DACPoints, float(m_dgsData->PointCount()));
        for (auto& points : Curves.DacPoints)
            UpdateDacPointSamples(points);
        SetChoice(DacMode::Dgs);
        At(Param::DACMode).Enable(false);
        At(Param::DacCurve).Enable(true);
        EnableAll(*this, std::array{Param::Damping, Param::PulseWidth, Param::DACPoints}, false);
        EnableAll(*this, ProbeParams, false);
        TellPageView(0, 1);
    } else {
        const QString context = ContextName;
        m_dgsData->SaveToRegistry(context); // what was set in the panel is there the next time
        LoadFromRegistry(SavedContext(*this));
        ContextName = context;
        m_dgsData->LoadFromRegistry(context);
        if (m_pulserWasReset)
            ResetPulseSettings();
    }
    SettleCurveOffsets(*this);
    UpdateParamLocks();
}

void CPulrec::LeaveDgsMode() {
    if (!DgsApplied)
        return;
    EnableAll(*this,
              std::array{Param::DACMode, Param::Display, Param::DisplayDelay, Param::ProbeDelay,
                         Param::USVelocity, Param::Gain, Param::Frequency, Param::Tuning,
                         Param::Angle},
              true);
    At(Param::DACMode).SetValue(ValueOf(DacMode::Curve));
    At(Param::DacCurve).SetMin(1);
    SettleCurveOffsets(*this);
    DgsApplied = false;
    const bool knowsDelays = !(m_savedInModes & SavedBehindEcho);
    m_savedInModes &= ~SavedBehindEcho; // the delays are the probe's now
    // The curve, an ordinary one now, can follow the interface echo as the one before did.
    const bool hadGate = !Recorded && HadInterfaceGate(*this);
    if (hadGate && CurrentInstrument().IEAvailable) {
        ChangeParamValue(Param::IEActive, 1);
        if (knowsDelays) // they wait behind the echo's, as before DGS
            BringBackDelays(*this);
    } else if (hadGate) // for another instrument
        At(Param::IEActive).TakeOwnValue(1);
    if (Recorded)
        return;
    const std::vector<Param> gates = BringBackGates(*this);
    std::vector<Param> changed = LeftByProbe(*this);
    changed.insert(changed.end(), gates.begin(), gates.end());
    if (!changed.empty())
        Send(m_ownerWindow, {MessageId::LeftByMode, int(Text::DgsHasEnded), changed});
}
