#include "foundation/text.h"
#include "model/channel/channel_fields.h"
#include "model/channel/dgs_data.h"

#include <algorithm>
#include <cmath>

namespace {

/// What the mode switches off, unless it is switched on again within it: the diagram compares
/// echoes at one gain, behind the probe's own delay.
constexpr Param SwitchedOff[] = {Param::aSwitch, Param::bSwitch, Param::IEActive};
/// The diagram's curve is good for these only.
constexpr Param DecidedByProbe[] = {Param::Gain,       Param::Range,      Param::DisplayDelay,
                                    Param::ProbeDelay, Param::USVelocity, Param::Angle};
constexpr Param OfCurve[] = {Param::DACMode, Param::DACPoints, Param::DacCurve, Param::Curve1,
                             Param::Curve2,  Param::Curve3,    Param::DBMM,     Param::APIK};

/// Its curves become the channel's own, at the gain that is set now.
void TakeCurves(CPulrec& channel) {
    for (int i = 0; i < 3; ++i) {
        auto& points = channel.Curves.DacPoints[size_t(i)];
        std::ranges::copy(channel.DgsData().Curve(i), points.begin());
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
    for (const auto& [param, value] : {std::pair(Param::DACPoints, float(dgs.PointCount())),
                                       {Param::Range, probe->Range},
                                       {Param::Angle, probe->Angle},
                                       {Param::USVelocity, probe->SoundVelocity},
                                       {Param::DisplayDelay, delay},
                                       {Param::ProbeDelay, delay}})
        channel.At(param).ForceValue(value);
    channel.Settle();
    channel.UpdateCurvature();
    channel.Curves.Anchor = {.Surface = delay, .MadeWithoutGate = false};
    for (const Param param : {Param::USVelocity, Param::Range, Param::DisplayDelay})
        channel.MarkParamChanged(param);
    channel.UpdateGates(CPulrec::AllGates);
    TakeCurves(channel);
}

} // namespace

void CPulrec::RecomputeDgsCurves() {
    if (!m_dgsData->IsLoaded())
        return;
    m_dgsData->ComputeCurves();
    ApplyProbe(*this);
}

void CPulrec::EnterDgsMode() {
    Unfreeze();
    if (!DgsApplied) {
        const auto before = std::make_shared<CPulrec>();
        before->CopyFrom(*this);
        if (FollowsInterfaceEcho() && (m_savedInModes & SavedBehindEcho))
            KeepDelaysOfEcho(
                *before,
                GetParamFloat(Param::ProbeDelay)); // whose A-scan won't be there when the mode ends
        m_beforeDgs = before;
    }
    DgsPanelOpen = true;
    RestGateView(); // the probe decides the range
    if (DgsApplied) {
        m_dgsData->ComputeCurves(); // how many points they have; the curve stays where it is
        return Settle();
    }
    GateView.RestingGate = ViewedGate::None;
    for (const Param param :
         SwitchedOff) { // nor does the interface gate wait for another instrument
        At(param).TakeOwnValue(0);
        MarkParamChanged(param);
    }
    At(Param::IEActive).Uncover(CPulrecParam::Layer::Mode);
    At(Param::DGSGain).SetValue(GetParamFloat(Param::Gain));
    for (const Param param : {Param::DBMM, Param::APIK})
        At(param).SetValue(0);
    // Echoes are compared with the curve at one gain, and no earlier curve moves either.
    AGainOn = BGainOn = Curves.DACLock = false;
    Curves.DacOffset = 0;
    if (GetDacMode() == DacMode::Tcg)
        SetChoice(DacMode::Off);
    Settle();
    UpdateGates(AllGates);
    RecomputeDgsCurves();
}

bool CPulrec::SetGainFromDgs(bool withProbeOffset) {
    if (!m_dgsData->IsLoaded())
        return false;
    const float sum = m_dgsData->GetDgsGain(withProbeOffset) + GetParamFloat(Param::Gain);
    const float gain = std::trunc(sum * 2) / 2; // the receiver's steps
    if (!(gain >= -30 && gain <= 110))
        return false;
    At(Param::Gain).SetValue(gain);
    Settle();
    return true;
}

void CPulrec::BeginDgsModify() {
    DgsApplied = false;
    GateView.RestingGate = ViewedGate::None;
    TellPageView(0, 1); // the gain
    At(Param::Gain).SetValue(GetParamFloat(Param::DGSGain));
    Settle();
    TakeCurves(*this);
}

void CPulrec::CloseDgsPanel() {
    DgsPanelOpen = false; // a curve that is loaded is drawn again
    if (DgsApplied) {
        SetParamValue(Param::DACPoints, float(m_dgsData->PointCount()));
        for (auto& points : Curves.DacPoints)
            UpdateDacPointSamples(points);
        SetChoice(DacMode::Dgs);
        RebuildDacTable();
        TellPageView(0, 1);
    } else if (const auto settings = SettingsWithoutDgs()) {
        EnterSettings(*settings);
    }
    Settle();
    if (DgsApplied)
        ResumeGateView();
}

std::unique_ptr<CPulrec> CPulrec::SettingsWithoutDgs() const {
    if (!m_beforeDgs)
        return {};
    auto settings = std::make_unique<CPulrec>();
    settings->CopyFrom(*this);
    settings->EndDgs();
    const auto bringBack = [&](std::span<const Param> params) {
        for (const Param param : params)
            settings->At(param).CopyFrom(m_beforeDgs->At(param));
    };
    bringBack(DecidedByProbe);
    bringBack(OfCurve);
    settings->Curves = m_beforeDgs->Curves;
    settings->Curves.DacThreshold = Curves.DacThreshold;
    settings->GateView = {};
    settings->SetGateAView(m_beforeDgs->GateView.ShowsA()); // which may lie elsewhere now
    settings->SetGateBView(m_beforeDgs->GateView.ShowsB());
    settings->m_savedInModes = m_beforeDgs->m_savedInModes;
    settings->m_surface = m_beforeDgs->m_surface;
    settings->Freeze = FreezeMode::Live; // other settings have other A-scans
    return settings;
}

/// Gives what is on again.
std::vector<Param> CPulrec::EndDgs() {
    const auto before = std::exchange(m_beforeDgs, {});
    DgsApplied = DgsPanelOpen = false;
    std::vector<Param> back;
    for (const Param param : SwitchedOff)
        if (At(param).OwnValue() == 0 && before->At(param).OwnValue() != 0)
            back.push_back(param);
    AGainOn = before->AGainOn;
    BGainOn = before->BGainOn;
    if (AGainOn)
        back.push_back(Param::AGain);
    if (BGainOn)
        back.push_back(Param::BGain);
    for (const Param param : back)
        At(param).CopyFrom(before->At(param));
    return back;
}

/// As any set-up that was left.
void CPulrec::EnterSettings(const CPulrec& settings) {
    m_dgsData->SaveToRegistry(ContextName); // what was set in the panel is there the next time
    SettingsStore memory;
    CRegistry key(memory, ContextName);
    settings.SaveTo(key);
    LoadFrom(key);
}

void CPulrec::LeaveDgsMode() {
    if (!DgsApplied || !m_beforeDgs)
        return;
    const auto before = m_beforeDgs;
    CPulrec settings;
    settings.CopyFrom(*this);
    std::vector<Param> back = settings.EndDgs();
    settings.SetChoice(DacMode::Curve);
    // The curve, an ordinary one now, can follow the interface echo as the one before did.
    CPulrecParam& gate = settings.At(Param::IEActive);
    if (!CurrentInstrument().IEAvailable || Freeze == FreezeMode::Frozen) {
        gate.Cover(0, CPulrecParam::Layer::Mode);
        std::erase(back, Param::IEActive);
    } else if (gate.OwnValue() != 0) {
        settings.GateView = {};
        if (!(before->m_savedInModes & SavedBehindEcho)) // else those of before aren't known
            for (const Param delay : {Param::DisplayDelay, Param::ProbeDelay})
                settings.At(delay).TakeOwnValue(before->At(delay).OwnValue());
    }
    settings.m_savedInModes &= ~SavedBehindEcho; // the delays are the probe's now
    EnterSettings(settings);

    std::vector<Param> changed;
    for (const Param param : DecidedByProbe)
        if (!At(param).IsCovered() && before->At(param).OwnValue() != GetParamFloat(param))
            changed.push_back(param);
    changed.insert(changed.end(), back.begin(), back.end());
    if (!changed.empty())
        Send(m_ownerWindow, {MessageId::LeftByMode, int(Text::DgsHasEnded), changed});
}
