#include "model/channel/param_table.h"

#include "foundation/language.h"

#include <algorithm>
#include <array>

using enum Param;

namespace {

/// Units and often used words, by their number in the language file.
enum Text {
    Millimetre = 19,
    MetresPerSecond = 20,
    Microsecond = 22,
    Decibel = 23,
    Inch = 24,
    InchesPerMs = 26,
    Hertz = 27,
    Megahertz = 28,
    Percent = 76,
    DecibelPerMetre = 90,
    Degree = 97,
};

enum Flag {
    Sent = 1,   ///< the instrument hears of each change
    Wraps = 2,  ///< a list that goes on at its other end
    Closed = 4, ///< disabled until the channel's rules open it
    Signed = 8,
};

using Steps = std::span<const float>;

struct Numbers {
    float Value = 0, Min = 0, Max = 0;
    Steps Sizes;
    int StepIndex = 0;
    int Decimals = 0;
    int Unit = 0;
};

struct Row {
    Param Id;
    const char* Key;
    int Label;
    int Flags;
    /// The choices of a list, separated by '|'; "{30}" stands for text 30 of the language file.
    const char* Items;
    Numbers Metric;
    Numbers Inches; ///< without steps: as in millimetres
};

constexpr Row List(Param id, const char* key, int label, int flags, const char* items,
                   float value = 0) {
    Numbers numbers;
    numbers.Value = value;
    return {id, key, label, flags, items, numbers, {}};
}

constexpr Row Number(Param id, const char* key, int label, int flags, Numbers metric,
                     Numbers inches = {}) {
    return {id, key, label, flags, nullptr, metric, inches};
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
constexpr float DiametersInch[] = {0.05f, 0.1f, 0.2f, 0.5f, 1, 2, 5};
constexpr float Slopes[] = {0.001f, 0.002f, 0.005f, 0.01f, 0.02f, 0.05f, 0.1f, 0.2f, 0.5f};
constexpr float Hundredth[] = {0.01f}, Thousandth[] = {0.001f};

constexpr Steps First(int count, Steps steps) {
    return steps.first(size_t(count));
}

constexpr Numbers Length(float value) {
    return {value, 0, 7500, Lengths, 4, 1, Millimetre};
}
constexpr Numbers LengthInch(float value) {
    return {value, 0, 295.3f, LengthsInch, 4, 3, Inch};
}

constexpr Numbers GainNumbers{30, -30, 110, DecibelSteps, 1, 1, Decibel};
constexpr Numbers ZoneGain{0, -30, 110, DecibelSteps, 1, 1, Decibel};
constexpr Numbers CurveOffset{0, -30, 30, One, 0, 0, Decibel};
constexpr Numbers Threshold20{20, -95, 95, First(6, Counts), 3, 0, Percent};
constexpr Numbers Threshold40{40, -95, 95, First(6, Counts), 3, 0, Percent};
constexpr Numbers Attenuation{40, 0, 200, Attenuations, 0, 0, DecibelPerMetre};
constexpr Numbers Velocity{3255, 300, 20000, Velocities, 3, 0, MetresPerSecond};
constexpr Numbers VelocityInch{128.1f, 11.8f, 787.4f, VelocitiesInch, 3, 1, InchesPerMs};

constexpr const char* OffOn = "{83}|{82}";

/// The parameters in the order of their definition. What a row cannot say is in ApplyRules.
const Row Table[] = {
    List(Tuning, "Tuning", 31, Sent,
         "{30}|2 {67}|7 {67}|12 {67}|17 {67}|24 {67}|29 {67}|34 {67}|39 {67}|41 {67}|46 {67}|"
         "51 {67}|56 {67}|63 {67}|68 {67}|73 {67}|78 {67}"),
    List(Damping, "Damping", 32, Sent, "{83}|1|2|3|4|5|6|7|8|9|10"),
    List(PulseWidth, "PulseWidth", 33, Sent, "{83}|{70}", 1),
    Number(PRF, "PRF", 34, Sent, {500, 20, 5000, Pulses, 0, 0, Hertz}),
    Number(FiringLevel, "FiringLevel", 71, Sent, {14, 1, 14, One, 0, 0}),
    Number(Gain, "Gain", 35, Sent, GainNumbers),
    List(PulserMode, "PulserMode", 36, Sent | Wraps, "{72}|{73}"),
    List(Filter, "Filter", 37, Sent | Wraps, OffOn),
    Number(LowCut, "LowCut", 342, 0, {19.9f, 0.1f, 19.9f, Cuts, 3, 1, Megahertz}),
    Number(HighCut, "HighCut", 343, 0, {20, 0.2f, 20, Cuts, 3, 1, Megahertz}),
    List(Frequency, "Frequency", 38, Sent,
         "0.35-0.65 {28}|0.35-1.3 {28}|0.7-1.3 {28}|0.35-2.6 {28}|0.7-2.6 {28}|1.4-2.6 {28}|"
         "0.35-5.2 {28}|0.7-5.2 {28}|1.4-5.2 {28}|2.8-5.2 {28}|0.35-13 {28}|0.7-13 {28}|"
         "1.4-13 {28}|2.8-13 {28}|7-13 {28}|10.5-13 {28}|0.35-19.5 {28}|0.7-19.5 {28}|"
         "1.4-19.5 {28}|2.8-19.5 {28}|7-19.5 {28}|10.5-19.5 {28}|0.35-35 {28}|0.7-35 {28}|"
         "1.4-35 {28}|2.8-35 {28}|7-35 {28}|10.5-35 {28}",
         22),
    Number(USVelocity, "USVelocity", 39, Sent, Velocity, VelocityInch),
    Number(SecondUS, "SecondUS", 39, 0, Velocity, VelocityInch),
    Number(Range, "Range", 40, Sent, {100, 0, 0, Lengths, 3, 0, Millimetre},
           {3.937f, 0, 0, LengthsInch, 3, 2, Inch}),
    Number(DisplayDelay, "DisplayDelay", 41, Sent, {0.15f, -2.5f, 1500, Times, 3, 2, Microsecond}),
    Number(Reject, "Reject", 42, Sent, {0, 0, 99, First(6, Counts), 2, 0, Percent}),
    List(Display, "Display", 43, Sent | Wraps, "{77}|{88}|{89}|{80}|{81}|{352}"),
    Number(LowFFT, "LowFFT", 45, 0, {0, 0, 0, Frequencies, 0, 2, Megahertz}),
    Number(HighFFT, "HighFFT", 44, 0, {0, 0.01f, 0, Frequencies, 0, 2, Megahertz}),
    Number(ProbeDelay, "ProbeDelay", 46, 0, {0, 0, 1500, First(10, Times), 0, 2, Microsecond}),
    Number(aStart, "aStart", 47, 0, Length(30), LengthInch(1.181f)),
    Number(bStart, "bStart", 52, 0, Length(50), LengthInch(1.969f)),
    Number(aWidth, "aWidth", 49, 0, Length(40), LengthInch(1.575f)),
    Number(bWidth, "bWidth", 54, 0, Length(20), LengthInch(0.787f)),
    Number(aThreshold, "aThreshold", 50, 0, Threshold20),
    Number(bThreshold, "bThreshold", 51, 0, Threshold40),
    List(aSwitch, "aSwitch", 48, Wraps, OffOn),
    List(bSwitch, "bSwitch", 53, Wraps, OffOn),
    Number(DGSGain, "DGSGain", 35, 0, GainNumbers),
    Number(TransLoss, "TransLoss", 55, 0, {0, 0, 40, Attenuations, 0, 0, Decibel}),
    Number(MatAtten, "MatAtten", 56, 0, Attenuation),
    Number(RefAtten, "RefAtten", 57, 0, Attenuation),
    List(SetupGate, "SetupGate", 58, Wraps, "{93}|{94}"),
    List(AlarmLogicA, "AlarmLogicA", 60, Wraps, "{78}|{79}"),
    List(AlarmLogicB, "AlarmLogicB", 60, Wraps, "{78}|{79}"),
    List(AlarmSwitchA, "AlarmSwitchA", 59, Wraps, OffOn),
    List(AlarmSwitchB, "AlarmSwitchB", 59, Wraps, OffOn),
    List(MeasValue, "MeasValue", 61, Wraps | Closed,
         "{83}|T(A)|s(A)|t(A)|a(A)|V(A)|H(A)|T(B)|s(B)|t(B)|a(B)|V(B)|H(B)|ΔT|Δs|Δt|Δa|ΔV|"
         "ΔVC(A)|ΔVC(B)|AWS"),
    List(MeasMode, "MeasMode", 62, Wraps, "{96}|{95}|{112}|{113}"),
    Number(Angle, "Angle", 63, 0, {0, 0, 89, First(6, Counts), 3, 0, Degree}),
    List(DACMode, "DACMode", 65, Sent | Wraps, "{83}|{86}|{85}|{84}|{87}"),
    Number(DACPoints, "DACPoints", 64, Closed, {0, 0, 40, One, 0, 0}),
    List(DacCurve, "DacCurve", 66, Closed,
         "{99}|{98}|{100}±1{23}|{100}±2{23}|{100}±3{23}|{100}±4{23}|{100}±5{23}|{100}±6{23}|"
         "{100}±7{23}|{100}±8{23}|{100}±9{23}|{100}±10{23}|{100}±11{23}|{100}±12{23}|"
         "{100}±13{23}|{100}±14{23}"),
    Number(Diameter, "Diameter", 116, Closed, {500, 50, 4000, Counts, 3, 0, Millimetre},
           {20, 2, 160, DiametersInch, 3, 2, Inch}),
    Number(Thickness, "Thickness", 117, Closed, {10, 5, 500, First(6, Counts), 3, 0, Millimetre},
           {0.5f, 0.2f, 20, First(6, DiametersInch), 3, 2, Inch}),
    List(UseThickness, "UseThickness", 59, 0, OffOn),
    List(UseDiameter, "UseDiameter", 59, 0, OffOn),
    Number(DBMM, "DBMM", 92, 0, {0, 0, 2, Slopes, 3, 3}, {0, 0, 50, First(9, Times), 3, 2}),
    Number(MTDSA, "MTDSA", 131, 0, Length(30), LengthInch(1.181f)),
    Number(MTDSB, "MTDSB", 132, 0, Length(50), LengthInch(1.969f)),
    List(TofdMode, "TofdMode", 232, Sent | Wraps, OffOn),
    Number(Averaging, "Averaging", 231, Sent, {0, 0, 500, First(6, Counts), 1, 0}),
    Number(Curve1, "Curve1", 66, Signed, CurveOffset),
    Number(Curve2, "Curve2", 66, Signed, CurveOffset),
    Number(Curve3, "Curve3", 66, Signed, CurveOffset),
    Number(BGain, "BGain", 374, 0, ZoneGain),
    Number(AGain, "AGain", 398, 0, ZoneGain),
    List(IEActive, "IEActive", 300, Sent | Wraps, OffOn),
    Number(IEStart, "IEStart", 301, Sent, {5, 0.01f, 9.99f, Times, 3, 2, Microsecond}),
    Number(IEEnd, "IEEnd", 302, Sent, {10, 5.01f, 400, Times, 3, 2, Microsecond}),
    Number(IEThreshold, "IEThreshold", 303, Sent, {20, 5, 95, First(6, Counts), 3, 0, Percent}),
    List(PulseShape, "PulseShape", 339, Sent | Wraps, "{340}|{341}"),
    Number(APIDR, "APIDR", 0, 0, {3, 0.5f, 10, First(6, Lengths), 3, 1, Millimetre},
           {0.118f, 0.02f, 0.394f, First(7, LengthsInch), 3, 3, Inch}),
    Number(APIK, "APIK", 0, 0, {0, 0, 0, Hundredth, 0, 2, Millimetre},
           {0, 0, 0, Thousandth, 0, 3, Inch}),
};
static_assert(std::size(Table) == ParamCount);

/// Puts the language's texts in place of "{30}" and the like.
QString WithTexts(QString text) {
    for (qsizetype begin; (begin = text.indexOf(u'{')) >= 0;) {
        const qsizetype length = text.indexOf(u'}', begin) - begin + 1;
        const int number = text.mid(begin + 1, length - 2).toInt();
        text.replace(begin, length, LangText(number));
    }
    return text;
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
        const QString unit = u' ' + LangText(69);
        for (int nanoseconds = 50; nanoseconds <= (isType9 ? 9995 : 995); nanoseconds += 5)
            desc.Items.append(QString::number(nanoseconds) + unit);
        break;
    }
    case PulseShape:
        desc.RepeatInterval = 500;
        if (context.HardwareType >= 10)
            desc.Items = {WithTexts("{340}"), WithTexts("{341} 1"), WithTexts("{341} 2")};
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
            UseNumbers(desc, {0, 0, 9.99f, CutsOfType9, 3, 2, Megahertz});
        break;
    case HighCut:
        if (isType9)
            UseNumbers(desc, {10, 0.01f, 10, CutsOfType9, 3, 2, Megahertz});
        break;
    case LowFFT:
        desc.Max = context.TopFrequency - 0.01f;
        break;
    case HighFFT:
        desc.Value = desc.Max = context.TopFrequency;
        break;
    case DBMM:
        desc.LabelTextId = context.Inches ? 126 : 92;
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
    desc.IsList = row.Items != nullptr;
    UseNumbers(desc, context.Inches && !row.Inches.Sizes.empty() ? row.Inches : row.Metric);
    if (desc.IsList) {
        for (const QString& item : QString::fromUtf8(row.Items).split(u'|'))
            desc.Items.append(WithTexts(item));
    }
    ApplyRules(desc, context);
    return desc;
}
