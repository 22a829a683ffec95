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

/// With its curve as any other, the gates are on again that DGS mode had switched off, and can have
/// gains of their own. Tells which have.
std::vector<Param> BringBackGates(CPulrec& channel, const CPulrec& before) {
    std::vector<Param> back;
    const auto bring = [&](Param param) {
        channel.ChangeParamValue(param, before.At(param).OwnValue());
        back.push_back(param);
    };
    for (const Param gate : {Param::aSwitch, Param::bSwitch})
        if (before.At(gate).OwnValue() != 0 && channel.At(gate).OwnValue() == 0)
            bring(gate);
    if (before.AGainOn)
        bring(Param::AGain);
    if (before.BGainOn)
        bring(Param::BGain);
    return back;
}

/// What the diagram's probe leaves in place of what was set before: the curve is good for this
/// probe only.
std::vector<Param> LeftByProbe(const CPulrec& channel, const CPulrec& before) {
    std::vector<Param> left;
    for (const Param param : {Param::Gain, Param::Range, Param::DisplayDelay, Param::ProbeDelay,
                              Param::USVelocity, Param::Angle})
        if (!channel.At(param).IsCovered() &&
            before.At(param).OwnValue() != channel.GetParamFloat(param))
            left.push_back(param);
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
    channel.Curves.Anchor = {.Surface = delay, .MadeWithoutGate = false};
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
    if (!DgsApplied) {
        const auto before = std::make_shared<CPulrec>();
        before->CopyFrom(*this);
        m_beforeDgs = before;
        m_pulserWasReset = false;
    }
    DgsPanelOpen = true;
    RestGateView(); // the probe decides the range
    SettleCurveOffsets(*this);
    if (DgsApplied) {
        m_dgsData->ComputeCurves(); // how many points they have; the curve stays where it is
    } else {
        GateView.RestingGate = 0;
        // The probe's own delay counts.
        At(Param::IEActive).Uncover(); // nor does it wait for another instrument
        SetParamValue(Param::IEActive, 0);
        MarkParamChanged(Param::IEActive);
        SettleDelays();
        At(Param::aSwitch).SetValue(0);
        At(Param::bSwitch).SetValue(0);
        SettleReadout(*this);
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
    GateView.RestingGate = 0;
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
        EnableAll(*this,
                  std::array{Param::Damping, Param::PulseWidth, Param::DACPoints, Param::Display},
                  false);
        EnableAll(*this, ProbeParams, false);
        TellPageView(0, 1);
    } else if (const auto before = std::exchange(m_beforeDgs, {})) {
        m_dgsData->SaveToRegistry(ContextName); // what was set in the panel is there the next time
        SettingsStore memory; // the channel enters the set-up as any that was left
        CRegistry key(memory, ContextName);
        before->SaveTo(key);
        LoadFrom(key);
        if (m_pulserWasReset)
            ResetPulseSettings();
    }
    SettleCurveOffsets(*this);
    SettleReadout(*this);
    UpdateParamLocks();
    if (DgsApplied)
        ResumeGateView();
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
    const auto before = std::exchange(m_beforeDgs, {});
    if (!before)
        return;
    // The curve, an ordinary one now, can follow the interface echo as the one before did.
    const bool hadGate = before->At(Param::IEActive).OwnValue() != 0;
    if (hadGate && CurrentInstrument().IEAvailable) {
        ChangeParamValue(Param::IEActive, 1);
        if (knowsDelays) // they wait behind the echo's, as before DGS
            for (const Param delay : {Param::DisplayDelay, Param::ProbeDelay})
                At(delay).TakeOwnValue(before->At(delay).OwnValue());
    } else if (hadGate) // for another instrument
        At(Param::IEActive).TakeOwnValue(1);
    const std::vector<Param> gates = BringBackGates(*this, *before);
    std::vector<Param> changed = LeftByProbe(*this, *before);
    changed.insert(changed.end(), gates.begin(), gates.end());
    if (GetParamInt(Param::IEActive) == 1) // at the diagram's gain, noise may pass it
        changed.push_back(Param::IEActive);
    if (!changed.empty())
        Send(m_ownerWindow, {MessageId::LeftByMode, int(Text::DgsHasEnded), changed});
}
