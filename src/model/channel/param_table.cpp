#include "model/channel/param_table.h"

#include "foundation/text.h"

#include <algorithm>
#include <array>

using enum Param;

namespace {

enum Flag {
    Sent = 1,   ///< the instrument hears of each change
    Wraps = 2,  ///< a list that goes on at its other end
    Closed = 4, ///< disabled until the channel's rules open it
    Signed = 8,
    Measure = 16, ///< typed as exactly as it is shown
};

using Steps = std::span<const float>;

struct Numbers {
    float Value = 0, Min = 0, Max = 0;
    Steps Sizes;
    int StepIndex = 0;
    int Decimals = 0;
    Text Unit = Text::NoText;
};

/// The choices of a list: its words one by one or, with a pattern, the parts of that between the
/// '|', where "%1" stands for the first word.
struct ListItems {
    ItemWords Words{};
    const char* Pattern = nullptr;
};

struct Row {
    Param Id;
    const char* Key;
    Text Label;
    int Flags;
    ListItems Items;
    Numbers Metric;
    Numbers Inches; ///< without steps: as in millimetres
};

constexpr Row List(Param id, const char* key, Text label, int flags, ListItems items,
                   float value = 0) {
    Numbers numbers;
    numbers.Value = value;
    return {id, key, label, flags, items, numbers, {}};
}

constexpr Row Number(Param id, const char* key, Text label, int flags, Numbers metric,
                     Numbers inches = {}) {
    return {id, key, label, flags, {}, metric, inches};
}

constexpr float One[] = {1};
constexpr float Pulses[] = {1, 10, 50, 100, 200};
constexpr float DecibelSteps[] = {0.5f, 1, 2, 6, 20};
constexpr float Attenuations[] = {1, 2, 6};
constexpr float Counts[] = {1, 2, 5, 10, 20, 50, 100};
constexpr float Times[] = {0.01f, 0.02f, 0.05f, 0.1f, 0.2f, 0.5f, 1, 2, 5, 10, 20, 50, 100};
constexpr float Frequencies[] = {0.01f, 0.05f, 0.1f, 0.5f, 1, 2, 5};
constexpr float CutsOfType9[] = {0.01f, 0.05f, 0.1f, 0.5f, 1, 2};
constexpr float Cuts[] = {0.1f, 0.2f, 0.5f, 1, 2, 5};
constexpr float Velocities[] = {1, 2, 5, 10, 20, 50, 100, 200, 500, 1000};
constexpr float VelocitiesInch[] = {0.1f, 0.2f, 0.5f, 1, 2, 5, 10, 20, 50};
constexpr float Lengths[] = {0.1f, 0.2f, 0.5f, 1, 2, 5, 10, 20, 50, 100};
constexpr float LengthsInch[] = {0.001f, 0.002f, 0.005f, 0.01f, 0.02f, 0.05f,
                                 0.1f,   0.2f,   0.5f,   1,     2,     5};
constexpr float Slopes[] = {0.001f, 0.002f, 0.005f, 0.01f, 0.02f, 0.05f, 0.1f, 0.2f, 0.5f};
constexpr float Hundredth[] = {0.01f}, Thousandth[] = {0.001f};

constexpr Steps First(int count, Steps steps) {
    return steps.first(size_t(count));
}

constexpr Numbers Length(float value) {
    return {value, 0, 7500, Lengths, 4, 1, Text::Millimetre};
}
constexpr Numbers LengthInch(float value) {
    return {value, 0, 295.3f, LengthsInch, 4, 3, Text::Inch};
}

constexpr Numbers GainNumbers{30, -30, 110, DecibelSteps, 1, 1, Text::Decibel};
constexpr Numbers ZoneGain{0, -30, 110, DecibelSteps, 1, 1, Text::Decibel};
constexpr Numbers CurveOffset{0, -30, 30, One, 0, 0, Text::Decibel};
constexpr Numbers Threshold20{20, -95, 95, First(6, Counts), 3, 0, Text::Percent};
constexpr Numbers Threshold40{40, -95, 95, First(6, Counts), 3, 0, Text::Percent};
constexpr Numbers Attenuation{40, 0, 200, Attenuations, 0, 0, Text::DecibelPerMetre};
constexpr Numbers Velocity{3255, 300, 20000, Velocities, 3, 0, Text::MetresPerSecond};
constexpr Numbers VelocityInch{128.1f, 11.8f, 787.4f, VelocitiesInch, 3, 1, Text::InchesPerMs};

constexpr ListItems OffOn = {{Text::Off, Text::On}};

/// The parameters in the order of their definition. What a row cannot say is in ApplyRules.
const Row Table[] = {
    List(Tuning, "Tuning", Text::Tuning, Sent,
         {{Text::NoTuning, Text::Microhenry},
          "%1|2 %2|7 %2|12 %2|17 %2|24 %2|29 %2|34 %2|39 %2|41 %2|46 %2|"
          "51 %2|56 %2|63 %2|68 %2|73 %2|78 %2"}),
    List(Damping, "Damping", Text::Damping, Sent, {{Text::Off}, "%1|1|2|3|4|5|6|7|8|9|10"}),
    List(PulseWidth, "PulseWidth", Text::PulseWidth, Sent, {{Text::Off, Text::Spike}}, 1),
    Number(PRF, "PRF", Text::Prf, Sent, {500, 20, 5000, Pulses, 0, 0, Text::Hertz}),
    Number(FiringLevel, "FiringLevel", Text::FiringLevel, Sent, {14, 1, 14, One, 0, 0}),
    Number(Gain, "Gain", Text::Gain, Sent, GainNumbers),
    List(PulserMode, "PulserMode", Text::PulserMode, Sent | Wraps, {{Text::Single, Text::Dual}}),
    List(Filter, "Filter", Text::Filter, Sent | Wraps, OffOn),
    Number(LowCut, "LowCut", Text::LowCut, 0, {19.9f, 0.1f, 19.9f, Cuts, 3, 1, Text::Megahertz}),
    Number(HighCut, "HighCut", Text::HighCut, 0, {20, 0.2f, 20, Cuts, 3, 1, Text::Megahertz}),
    List(Frequency, "Frequency", Text::Frequency, Sent,
         {{Text::Megahertz},
          "0.35-0.65 %1|0.35-1.3 %1|0.7-1.3 %1|0.35-2.6 %1|0.7-2.6 %1|1.4-2.6 %1|"
          "0.35-5.2 %1|0.7-5.2 %1|1.4-5.2 %1|2.8-5.2 %1|0.35-13 %1|0.7-13 %1|"
          "1.4-13 %1|2.8-13 %1|7-13 %1|10.5-13 %1|0.35-19.5 %1|0.7-19.5 %1|"
          "1.4-19.5 %1|2.8-19.5 %1|7-19.5 %1|10.5-19.5 %1|0.35-35 %1|0.7-35 %1|"
          "1.4-35 %1|2.8-35 %1|7-35 %1|10.5-35 %1"},
         22),
    Number(USVelocity, "USVelocity", Text::Velocity, Sent, Velocity, VelocityInch),
    Number(SecondUS, "SecondUS", Text::Velocity, 0, Velocity, VelocityInch),
    Number(Range, "Range", Text::Range, Sent, {100, 0, 0, Lengths, 3, 0, Text::Millimetre},
           {3.937f, 0, 0, LengthsInch, 3, 2, Text::Inch}),
    Number(DisplayDelay, "DisplayDelay", Text::DisplayDelay, Sent,
           {0.15f, -2.5f, 1500, Times, 3, 2, Text::Microsecond}),
    Number(Reject, "Reject", Text::Reject, Sent, {0, 0, 99, First(6, Counts), 2, 0, Text::Percent}),
    List(Display, "Display", Text::Display, Sent | Wraps,
         {{Text::FullWave, Text::HalfWaveNegative, Text::HalfWavePositive, Text::Rf, Text::Fft,
           Text::Logarithmic}}),
    Number(LowFFT, "LowFFT", Text::LowLimit, 0, {0, 0, 0, Frequencies, 0, 2, Text::Megahertz}),
    Number(HighFFT, "HighFFT", Text::HighLimit, 0,
           {0, 0.01f, 0, Frequencies, 0, 2, Text::Megahertz}),
    Number(ProbeDelay, "ProbeDelay", Text::ProbeDelay, 0,
           {0, 0, 1500, First(10, Times), 0, 2, Text::Microsecond}),
    Number(aStart, "aStart", Text::AStart, 0, Length(30), LengthInch(1.181f)),
    Number(bStart, "bStart", Text::BStart, 0, Length(50), LengthInch(1.969f)),
    Number(aWidth, "aWidth", Text::AWidth, 0, Length(40), LengthInch(1.575f)),
    Number(bWidth, "bWidth", Text::BWidth, 0, Length(20), LengthInch(0.787f)),
    Number(aThreshold, "aThreshold", Text::AThreshold, 0, Threshold20),
    Number(bThreshold, "bThreshold", Text::BThreshold, 0, Threshold40),
    List(aSwitch, "aSwitch", Text::GateASwitch, Wraps, OffOn),
    List(bSwitch, "bSwitch", Text::GateBSwitch, Wraps, OffOn),
    Number(DGSGain, "DGSGain", Text::Gain, 0, GainNumbers),
    Number(TransLoss, "TransLoss", Text::TransferLoss, 0,
           {0, 0, 40, Attenuations, 0, 0, Text::Decibel}),
    Number(MatAtten, "MatAtten", Text::MaterialAttenuation, 0, Attenuation),
    Number(RefAtten, "RefAtten", Text::ReferenceAttenuation, 0, Attenuation),
    List(SetupGate, "SetupGate", Text::SetupGate, Wraps, {{Text::GateA, Text::GateB}}),
    List(AlarmLogicA, "AlarmLogicA", Text::AlarmLogic, Wraps, {{Text::Positive, Text::Negative}}),
    List(AlarmLogicB, "AlarmLogicB", Text::AlarmLogic, Wraps, {{Text::Positive, Text::Negative}}),
    List(AlarmSwitchA, "AlarmSwitchA", Text::Switch, Wraps, OffOn),
    List(AlarmSwitchB, "AlarmSwitchB", Text::Switch, Wraps, OffOn),
    List(MeasValue, "MeasValue", Text::Readout, Wraps | Closed,
         {{Text::Off},
          "%1|T(A)|s(A)|t(A)|a(A)|V(A)|H(A)|T(B)|s(B)|t(B)|a(B)|V(B)|H(B)|ΔT|Δs|Δt|Δa|ΔV|"
          "ΔVC(A)|ΔVC(B)|AWS"}),
    List(MeasMode, "MeasMode", Text::MeasureAt, Wraps,
         {{Text::Flank, Text::Peak, Text::FlankFirstPeak, Text::FirstPeak}}),
    Number(Angle, "Angle", Text::Angle, 0, {0, 0, 89, First(6, Counts), 3, 0, Text::Degree}),
    List(DACMode, "DACMode", Text::DacMode, Sent | Wraps,
         {{Text::Off, Text::Dac, Text::Tcg, Text::Set, Text::Dgs}}),
    Number(DACPoints, "DACPoints", Text::DacPoints, Closed, {0, 0, 40, One, 0, 0}),
    List(DacCurve, "DacCurve", Text::Curve, Closed,
         {{Text::NoCurve, Text::MainCurve, Text::MainCurvePlus, Text::Decibel},
          "%1|%2|%3±1%4|%3±2%4|%3±3%4|%3±4%4|%3±5%4|%3±6%4|"
          "%3±7%4|%3±8%4|%3±9%4|%3±10%4|%3±11%4|%3±12%4|"
          "%3±13%4|%3±14%4"}),
    Number(Diameter, "Diameter", Text::Diameter, Closed | Measure,
           {500, 50, 4000, Lengths, 3, 1, Text::Millimetre},
           {20, 2, 160, LengthsInch, 5, 3, Text::Inch}),
    Number(Thickness, "Thickness", Text::Thickness, Closed | Measure,
           {10, 5, 500, First(9, Lengths), 3, 1, Text::Millimetre},
           {0.5f, 0.2f, 20, LengthsInch, 5, 3, Text::Inch}),
    List(UseThickness, "UseThickness", Text::Switch, Wraps, OffOn),
    List(UseDiameter, "UseDiameter", Text::Switch, Wraps, OffOn),
    Number(DBMM, "DBMM", Text::DecibelPerMillimetre, 0, {0, 0, 2, Slopes, 3, 3},
           {0, 0, 50, First(9, Times), 3, 2}),
    Number(MTDSA, "MTDSA", Text::PathA, 0, Length(30), LengthInch(1.181f)),
    Number(MTDSB, "MTDSB", Text::PathB, 0, Length(50), LengthInch(1.969f)),
    List(TofdMode, "TofdMode", Text::Tofd, Sent | Wraps, OffOn),
    Number(Averaging, "Averaging", Text::Averaging, Sent, {0, 0, 500, First(6, Counts), 1, 0}),
    Number(Curve1, "Curve1", Text::Curve, Signed, CurveOffset),
    Number(Curve2, "Curve2", Text::Curve, Signed, CurveOffset),
    Number(Curve3, "Curve3", Text::Curve, Signed, CurveOffset),
    Number(BGain, "BGain", Text::BGain, 0, ZoneGain),
    Number(AGain, "AGain", Text::AGain, 0, ZoneGain),
    List(IEActive, "IEActive", Text::IeGate, Sent | Wraps, OffOn),
    Number(IEStart, "IEStart", Text::IeStart, Sent,
           {5, 0.01f, 9.99f, Times, 3, 2, Text::Microsecond}),
    Number(IEEnd, "IEEnd", Text::IeEnd, Sent, {10, 5.01f, 400, Times, 3, 2, Text::Microsecond}),
    Number(IEThreshold, "IEThreshold", Text::IeThreshold, Sent,
           {20, 5, 95, First(6, Counts), 3, 0, Text::Percent}),
    List(PulseShape, "PulseShape", Text::PulseShape, Sent | Wraps,
         {{Text::Unipolar, Text::Bipolar}}),
    Number(APIDR, "APIDR", Text::ReflectorDiameter, 0,
           {3, 0.5f, 10, First(6, Lengths), 3, 1, Text::Millimetre},
           {0.118f, 0.02f, 0.394f, First(7, LengthsInch), 3, 3, Text::Inch}),
    Number(APIK, "APIK", Text::NoText, 0, {0, 0, 0, Hundredth, 0, 2, Text::Millimetre},
           {0, 0, 0, Thousandth, 0, 3, Text::Inch}),
};
static_assert(std::size(Table) == ParamCount);

void UseItems(CPulrecParamDesc& desc, const ListItems& choices) {
    desc.Words = choices.Words;
    if (choices.Pattern) {
        desc.Items = QString::fromUtf8(choices.Pattern).split(u'|');
        return;
    }
    for (size_t i = 0; i < choices.Words.size() && choices.Words[i] != Text::NoText; ++i)
        desc.Items << u'%' + QString::number(i + 1);
}

void UseNumbers(CPulrecParamDesc& desc, const Numbers& numbers) {
    desc.Value = numbers.Value;
    desc.Min = numbers.Min;
    desc.Max = numbers.Max;
    desc.Steps.assign(numbers.Sizes.begin(), numbers.Sizes.end());
    desc.StepIndex = numbers.StepIndex;
    desc.Decimals = numbers.Decimals;
    desc.UnitTextId = numbers.Unit;
}

void UseTwoRanges(CPulrecParamDesc& desc, int lowDecimals, float threshold, int thresholdStep) {
    desc.TwoRange = true;
    desc.LowDecimals = lowDecimals;
    desc.Threshold = threshold;
    desc.ThresholdStep = thresholdStep;
}

/// What depends on the instrument or on other parameters.
void ApplyRules(CPulrecParamDesc& desc, const ParamContext& context) {
    const bool isType9 = context.HardwareType == 9;
    switch (desc.Id) {
    case PulseWidth: {
        desc.Words[2] = Text::Nanosecond;
        for (int nanoseconds = 50; nanoseconds <= (isType9 ? 9995 : 995); nanoseconds += 5)
            desc.Items.append(QString::number(nanoseconds) + QLatin1String(" %3"));
        break;
    }
    case PulseShape:
        desc.RepeatInterval = 500;
        if (context.HardwareType >= 10)
            UseItems(desc, {{Text::Unipolar, Text::Bipolar}, "%1|%2 1|%2 2"});
        break;
    case DACPoints:
        desc.RepeatInterval = 0; // one press takes one echo
        break;
    case Gain:
    case DGSGain:
        UseTwoRanges(desc, 1, 0, -1);
        break;
    case Range:
        std::tie(desc.Min, desc.Max) = RangeLimits(context.USVelocity, context.Inches);
        if (context.Inches)
            UseTwoRanges(desc, 3, 4, 2);
        else
            UseTwoRanges(desc, 1, 100, 2);
        break;
    case LowCut:
        if (isType9)
            UseNumbers(desc, {0, 0, 9.99f, CutsOfType9, 3, 2, Text::Megahertz});
        break;
    case HighCut:
        if (isType9)
            UseNumbers(desc, {10, 0.01f, 10, CutsOfType9, 3, 2, Text::Megahertz});
        break;
    case LowFFT:
        desc.Max = context.TopFrequency - 0.01f;
        break;
    case HighFFT:
        desc.Value = desc.Max = context.TopFrequency;
        break;
    case DBMM:
        desc.LabelTextId = context.Inches ? Text::DecibelPerInch : Text::DecibelPerMillimetre;
        break;
    case APIK:
        desc.Max = context.GateWidthMax;
        break;
    default:
        break;
    }
}

} // namespace

std::pair<float, float> RangeLimits(float velocity, bool inches) {
    return {std::max(velocity / 8000, inches ? 0.02f : 0.5f),
            std::min(velocity * 3.5f, inches ? 787.4f : 20000.0f)};
}

std::pair<float, float> BelievableLimits(Param param) {
    switch (param) {
    case USVelocity:
    case SecondUS:
        return {10, 25000};
    case Range:
        return {0.001f, 25000};
    case Gain:
    case DGSGain:
    case AGain:
    case BGain:
        return {-200, 200};
    case TransLoss:
    case MatAtten:
    case RefAtten:
        return {0, 1000};
    case Angle:
        return {-90, 90};
    case Reject:
    case aThreshold:
    case bThreshold:
    case IEThreshold:
    case Curve1:
    case Curve2:
    case Curve3:
    case LowFFT:
    case HighFFT:
    case DBMM:
        return {-100, 100};
    default:
        return {-200'000, 200'000};
    }
}

std::span<const Param> ParamDefinitionOrder() {
    static const auto order = [] {
        std::array<Param, ParamCount> params{};
        std::ranges::transform(Table, params.begin(), &Row::Id);
        return params;
    }();
    return order;
}

CPulrecParamDesc DescribeParam(Param param, const ParamContext& context) {
    const Row& row = *std::ranges::find(Table, param, &Row::Id);
    CPulrecParamDesc desc;
    desc.Id = row.Id;
    desc.Key = QLatin1String(row.Key);
    desc.LabelTextId = row.Label;
    desc.SendToInstrument = row.Flags & Sent;
    desc.Enabled = !(row.Flags & Closed);
    desc.Wrap = row.Flags & Wraps;
    desc.Signed = row.Flags & Signed;
    desc.IsMeasure = row.Flags & Measure;
    desc.IsList = row.Items.Words[0] != Text::NoText;
    UseNumbers(desc, context.Inches && !row.Inches.Sizes.empty() ? row.Inches : row.Metric);
    UseItems(desc, row.Items);
    ApplyRules(desc, context);
    return desc;
}
