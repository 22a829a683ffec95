#include "foundation/round.h"
#include "model/channel/channel_fields.h"
#include "model/channel/pulrec.h"

#include <algorithm>

using enum Param;

void CPulrec::ResetToDefaults() {
    for (CPulrecParam& param : m_params)
        param.ResetToDefault();
    // Nothing of an earlier set-up reaches into this one.
    GateView = {};
    Curves = {};
    m_surface.reset();
    m_savedInModes = 0;
    LogSignalEnabled = AGainOn = BGainOn = StandardLevelOn = DgsApplied = false;
    Spectrum.FFTLogNormalize = false;
    PrfEnabled = true;
    Freeze = FreezeMode::Live;
    Settle();
    CarrySetUpThrough();
}

void CPulrec::CarrySetUpThrough() {
    if (Live && StandardLevelOn)
        EnableStandardLevel(true); // to the level that the operator prefers now
    SetPRFEnabled(PrfEnabled);
    UpdateCurvature();
    if (GateView.ShowsGate())
        SendIEGate();
    UpdateGates(AllGates);
    RebuildDacTable();
    UpdateAlarmPage();
    if (GetDisplayMode() == DisplayMode::Spectrum)
        SelectPage(SpectrumPage);
    ApplyAllChanges(*this);
}

void CPulrec::ApplyCalibration(const Calibration& calibration) {
    ChangeParamValue(USVelocity, calibration.Velocity);
    if (At(ProbeDelay).IsEnabled())
        ChangeParamValue(ProbeDelay, calibration.ProbeDelay);
}

/// DacCurve as set-ups are compared: off and on, then the odd choices, then the even ones.
static float RecodedDacCurve(float choice) {
    const int whole = RoundToInt(double(choice));
    if (whole < 2)
        return choice;
    const bool even = whole % 2 == 0;
    return float(RoundToInt(double(choice - (even ? 2 : 3)) * 0.5) + (even ? 9 : 2));
}

std::array<float, 63> CPulrec::ExportParamArray() const {
    struct Place {
        int Index;
        Param Id;
    };
    static constexpr Place places[] = {
        {0, Gain},        {2, PulserMode},    {3, USVelocity},   {4, Damping},
        {5, PulseWidth},  {6, PRF},           {7, Filter},       {8, Display},
        {9, Reject},      {10, DisplayDelay}, {11, Range},       {12, aSwitch},
        {13, bSwitch},    {14, PulseShape},   {15, LowCut},      {16, HighCut},
        {19, aThreshold}, {20, bThreshold},   {23, aStart},      {24, aWidth},
        {25, bStart},     {26, bWidth},       {27, Curve1},      {28, Curve2},
        {29, Curve3},     {31, ProbeDelay},   {33, Angle},       {36, AlarmLogicA},
        {37, SetupGate},  {38, AlarmSwitchB}, {39, AlarmLogicB}, {40, DACMode},
        {41, DACPoints},  {43, MeasValue},    {44, MeasMode},    {45, DacCurve},
        {50, IEStart},    {51, IEEnd},        {52, IEActive},    {53, IEThreshold},
        {55, BGain},      {59, AGain},        {60, Averaging},   {61, HighFFT},
        {62, LowFFT},
    };
    constexpr float unused = 999.999f;
    std::array<float, 63> values;
    values.fill(unused);
    for (const Place& place : places)
        values[size_t(place.Index)] = GetParamFloat(place.Id);
    values[1] = InInches() ? 25.4f : 1.0f;
    values[17] = 0;
    values[35] = GetParamFloat(AlarmSwitchA) + float(GetParamInt(FiringLevel) * 10);
    values[42] = RecodedDacCurve(GetParamFloat(DacCurve));
    values[46] = Freeze == FreezeMode::Frozen;
    values[54] = BGainOn;
    values[56] = Spectrum.FFTLogNormalize;
    values[57] = InGateView() && GateView.ShowsA();
    values[58] = AGainOn;
    return values;
}
