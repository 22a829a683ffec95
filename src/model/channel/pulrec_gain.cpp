#include "foundation/round.h"
#include "model/channel/pulrec.h"
#include "model/preferences.h"
#include "signal/gain_table.h"
#include "signal/half_width.h"
#include "signal/trace_scale.h"

#include <cmath>

// --- Automatic gain: brings the echo in gate A to 85 % by a gain of the gate's own

void CPulrec::AutoGainGateA(bool on) {
    constexpr int Rounds = 10; // the last one gives up
    constexpr float Target = 0.85F;
    if (!on || AutoGainRounds + 1 >= Rounds) {
        AutoGainRounds = 0;
        At(Param::AGain).Uncover();
        OnGainChanged();
        SendGainZoneAUpdate();
    } else {
        ++AutoGainRounds;
        // Without an echo there is nothing to go by, and the gain stays.
        const float peak = GateAPeakAtGain();
        if (peak != 0 && !IsGateAPeakAtTarget()) {
            const float excess = CGainTable::ExcessGain(peak, Target);
            At(Param::AGain).Cover(GetParamFloat(Param::Gain) - excess);
        }
    }
    MarkParamChanged(Param::AGain);
    ApplyParamChanges();
}

/// The height of the current A-scan's echo without the gain of gate A.
float CPulrec::GateAPeakAtGain() const {
    CAScan scan = CurrentAScan();
    CAScanProcParams params;
    params.Fixed = PP_FIX_ZONE_A;
    scan.SetProcParams(params);
    EvaluateGates(scan);
    return scan.GateA.PeakAmp;
}

bool CPulrec::IsGateAPeakAtTarget() const {
    const float peak = CurrentAScan().GateA.PeakAmp;
    const float height = IsGateABelowZeroLine() ? -peak : peak;
    return height >= 0.8F && height <= 0.9F;
}

// --- Standard level

void CPulrec::CaptureStandardLevel() {
    CAScan scan = CurrentAScan();
    scan.ClearProcParams();
    EvaluateGates(scan);
    StandardLevel = std::abs(scan.GateA.PeakAmp);
}

void CPulrec::EnableStandardLevel(bool on) {
    StandardLevelOn = on;
    if (on && !Recorded)
        StandardLevel = float(GetAppPreferences().PeakCorrectionPercent) / 100;
    Settle();
}

bool CPulrec::CanUseStandardLevel() const {
    return GetParamInt(Param::aSwitch) == 1 && IsGateInRange(0) && StandardLevel > 0 &&
           GetDisplayMode() != DisplayMode::Spectrum && // where gates don't measure
           !GetGainZoneA().On;                          // which decides how high the echo is
}

bool CPulrec::HasStandardLevel() const {
    return StandardLevelOn && CanUseStandardLevel() && GetDacMode() != DacMode::Recording;
}

// --- Half-amplitude width of a peak-hold envelope

/// Lays gate A over the width for as long as the peaks are held; false when there is none.
bool CPulrec::SetGateAToHalfWidth() {
    const CAScan& scan = CurrentAScan();
    if (Freeze != FreezeMode::PeakHold || !scan.Processed)
        return false;
    BringGateABack(); // the next echo may be a higher one in it
    const DisplayWindow window = GetPieceWindow();
    const double start = window.PathOfTime(window.Delay);
    const auto sampleAt = [&](double path) {
        return RoundToInt((path - start) * (scan.SampleCount() - 1) / window.Range);
    };
    const double gate = GetParamFloat(Param::aStart);
    const auto width = FindHalfWidth(scan.Display(), sampleAt(gate),
                                     sampleAt(gate + GetParamFloat(Param::aWidth)));
    if (!width)
        return false;
    const int halfInPercent = RoundToInt(width->Peak * 50 / FullOrdinate);
    At(Param::aStart).Peek(float(start + double(width->Start) * window.Range));
    At(Param::aWidth).Peek(width->Width * window.Range);
    At(Param::aThreshold).Peek(float(halfInPercent));
    UpdateGates(BitGateA);
    return GetParamFloat(Param::aWidth) > 0;
}

void CPulrec::BringGateABack() {
    bool moved = false;
    for (const Param param : {Param::aStart, Param::aWidth, Param::aThreshold})
        moved |= At(param).EndPeek();
    if (moved)
        UpdateGates(BitGateA);
}

bool CPulrec::DefineFromHalfAmplitudeWidth() {
    if (!SetGateAToHalfWidth())
        return false;
    At(Param::APIK).SetValue(GetParamFloat(Param::APIDR) / GetParamFloat(Param::aWidth));
    return true;
}

bool CPulrec::HasSizeFactor() const {
    const CPulrecParam& range = At(Param::Range);
    return GetParamFloat(Param::APIK) > 0 && !range.IsCovered() && !range.IsPeek() &&
           !At(Param::TofdMode).IsCovered();
}

float CPulrec::EvaluateHalfAmplitudeWidth() {
    if (!HasSizeFactor() || !SetGateAToHalfWidth())
        return -1;
    return GetParamFloat(Param::aWidth) * GetParamFloat(Param::APIK);
}
