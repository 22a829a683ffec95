#include "model/channel/pulrec_param.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "foundation/persistence.h"
#include "foundation/round.h"
#include "model/channel/channel_fields.h"
#include "model/channel/format_extras.h"
#include "model/channel/param_table.h"
#include "model/channel/pulrec.h"

#include <algorithm>
#include <cmath>

static const QString ParamClassName = QStringLiteral("CPulrecParam");
static constexpr int MostDecimals = 3;

/// Single precision loses a bit here and there. This is the number that was meant.
static float Exact(double value) {
    return float(RoundToDecimals(value, MostDecimals));
}

void CPulrecParam::Setup(const CPulrecParamDesc& desc, const CPulrec* channel) {
    m_desc = desc;
    m_channel = channel;
    m_kind = desc.IsList ? Kind::List : Kind::Numeric;
    m_covers = {};
    m_flags = desc.Enabled ? Enabled : 0;
    if (desc.IsList) {
        m_desc.Min = 0;
        m_desc.Max = float(std::max<qsizetype>(desc.Items.size() - 1, 0));
        m_desc.Value = float(RoundToInt(double(desc.Value)));
    } else if (!IsInLowRange(desc.Value) && desc.TwoRange) {
        m_desc.StepIndex = std::max(desc.StepIndex, desc.ThresholdStep + 1);
    }
    UpdateFlags();
    m_default = m_own = m_desc.Value;
    m_widest = {m_desc.Min, m_desc.Max};
    if (m_desc.SendToInstrument && m_channel)
        m_channel->SendValue(Id(), GetValue());
}

void CPulrecParam::Notify(int bits) {
    if (!NotifyOn)
        return;
    const int id = int(Id());
    if (bits & ValueBit)
        Send(m_notifyWindow, {MessageId::ParamValue, id});
    if (bits & StepBit)
        Send(m_notifyWindow, {MessageId::ParamStep, id});
    if (bits & StateBit)
        Send(m_notifyWindow, {MessageId::ParamState, id});
    // The listener may have changed other parameters meanwhile; the instrument hears of this one
    // after them.
    if ((bits & ValueBit) && m_desc.SendToInstrument && m_channel)
        m_channel->SendValue(Id(), GetValue());
}

void CPulrecParam::SetNotifyWindow(const TargetRef& target) {
    if (m_kind == Kind::None)
        return;
    m_notifyWindow = target;
    if (target)
        Notify(AllBits);
}

void CPulrecParam::Enable(bool on) {
    if (on == IsEnabled())
        return;
    SetFlag(Enabled, on);
    Notify(StateBit);
}

float CPulrecParam::Topmost(Layer layer) const {
    for (size_t i = size_t(layer) + 1; i-- > 0;)
        if (m_covers[i])
            return *m_covers[i];
    return m_own;
}

float CPulrecParam::Limited(float value) const {
    const float whole = IsNumeric() ? value : float(RoundToInt(double(value)));
    return std::min(std::max(whole, m_desc.Min), m_desc.Max);
}

void CPulrecParam::UpdateFlags() {
    SetFlag(MayDecrease, GetValue() > Min() || m_desc.Wrap);
    SetFlag(MayIncrease, GetValue() < Max() || m_desc.Wrap);
}

void CPulrecParam::Refresh(int bits) {
    const float value = Limited(Topmost(Layer::Look));
    const int flags = m_flags;
    if (std::exchange(m_desc.Value, value) != value)
        bits |= ValueBit | StateBit;
    UpdateFlags();
    if (flags != m_flags)
        bits |= StateBit;
    // Up there are only the coarser steps.
    if (m_desc.TwoRange && !IsInLowRange(value) && !IsPeek() &&
        m_desc.StepIndex <= m_desc.ThresholdStep) {
        SetStepIndex(m_desc.ThresholdStep + 1);
        bits |= StepBit;
    }
    Notify(bits);
}

void CPulrecParam::Put(float value) {
    Covers(Layer::Look).reset();
    value = Limited(value);
    std::optional<float>&screen = Covers(Layer::Screen), &height = Covers(Layer::Mode);
    // The threshold of a lower half wave stays there when it is moved where only its height counts.
    const bool isHeight = height == -m_own && std::ranges::count(GateThresholds, Id());
    if (isHeight && !screen)
        height = value;
    (screen ? *screen : m_own) = isHeight && !screen ? -value : value;
}

void CPulrecParam::SetValue(float value) {
    if (IsEnabled())
        ForceValue(value);
}

void CPulrecParam::ForceValue(float value) {
    if (m_kind == Kind::None || !std::isfinite(value))
        return;
    Put(value);
    Refresh(ValueBit | StateBit);
}

void CPulrecParam::Cover(float value, Layer layer) {
    if (m_kind == Kind::None || !std::isfinite(value))
        return;
    if (std::exchange(Covers(layer), value) != value && layer != Layer::Look)
        Covers(Layer::Look).reset();
    Refresh();
}

void CPulrecParam::Uncover(Layer layer) {
    if (!std::exchange(Covers(layer), {}))
        return;
    Covers(Layer::Look).reset();
    Refresh();
}

bool CPulrecParam::EndPeek() {
    const bool looked = IsPeek();
    Uncover(Layer::Look);
    return looked;
}

void CPulrecParam::Adopt() {
    m_own = Limited(std::exchange(Covers(Layer::Screen), {}).value_or(m_own));
}

void CPulrecParam::TakeOwnValue(float value) {
    if (!IsCovered())
        Covers(Layer::Mode) = WithoutPeek();
    m_own = value;
}

CPulrecParam CPulrecParam::InForce() const {
    CPulrecParam copy;
    copy.CopyFrom(*this);
    copy.m_own = WithoutPeek();
    copy.m_covers = {};
    copy.Refresh();
    return copy;
}

float CPulrecParam::StepNumber(float value, bool up) const {
    if (m_desc.Steps.empty())
        return value;
    const float step = m_desc.Steps[size_t(m_desc.StepIndex)];
    float next = up ? value + step : value - step;
    if (value == Exact(double(value))) // else it was dragged or measured
        next = Exact(double(next));
    // What would show as zero is zero.
    const float shown = float(std::pow(10.0, -m_desc.Decimals));
    return std::abs(next) < std::min(shown, m_desc.Steps.front()) / 2 ? 0 : next;
}

void CPulrecParam::Step(bool up) {
    if (m_kind == Kind::None || !IsEnabled())
        return;
    const float end = up ? m_desc.Max : m_desc.Min;
    const float otherEnd = up ? m_desc.Min : m_desc.Max;
    const float before = GetValue();
    float next = IsNumeric() ? StepNumber(before, up) : before + (up ? 1 : -1);
    if (up ? next > end : next < end)
        next = m_desc.Wrap ? otherEnd : end;
    if (IsInLowRange(before) && !IsInLowRange(next)) // whose steps are finer
        next = float(RoundToDecimals(double(next), m_desc.Decimals));
    if (IsPeek())
        Covers(Layer::Look) = next;
    else
        Put(next);
    Refresh(ValueBit);
}

void CPulrecParam::NextStep() {
    if (!HasSteps())
        return;
    const int next = m_desc.StepIndex + 1;
    const int first =
        m_desc.TwoRange && !IsInLowRange(WithoutPeek()) ? m_desc.ThresholdStep + 1 : 0;
    SetStepIndex(next < int(m_desc.Steps.size()) ? std::max(next, first) : first);
    Notify(StepBit);
}

void CPulrecParam::SetStepIndex(int index) {
    m_desc.StepIndex = std::clamp(index, 0, std::max(int(m_desc.Steps.size()) - 1, 0));
}

void CPulrecParam::SetLimits(float min, float max) {
    if (m_kind == Kind::None || !std::isfinite(min) || !std::isfinite(max))
        return;
    // So no value is ever written that would be taken for damage.
    const auto [least, most] = BelievableLimits(Id());
    for (const auto& [limit, to] : {std::pair(&m_desc.Min, min), {&m_desc.Max, max}})
        *limit = IsNumeric() ? std::clamp(to, least, most) : float(RoundToInt(double(to)));
    Refresh();
}

int CPulrecParam::TypedDecimals() const {
    double step = m_desc.Steps.empty() ? 1 : double(m_desc.Steps.front());
    int decimals = 0;
    for (; step > 0.00001 && std::abs(step - 1) > 0.001 && step < 1.1; step *= 10)
        ++decimals;
    return m_desc.IsMeasure ? std::max(decimals, m_desc.Decimals) : decimals;
}

float CPulrecParam::RoundTyped(float value) const {
    if (m_desc.IsMeasure)
        return float(RoundToDecimals(double(value), TypedDecimals()));
    if (!IsNumeric() || m_desc.TwoRange || m_desc.Steps.empty())
        return value;
    const double step = double(m_desc.Steps[HasSteps() ? 0 : size_t(m_desc.StepIndex)]);
    if (step < 0.0001)
        return value;
    // 25 inches are 24999.999 steps of 0.001 in single precision, and mean 25.
    constexpr double roundingError = 0.03; // of the longest gate
    return Exact(std::floor(double(value) / step + roundingError) * step);
}

void CPulrecParam::Open(float value) {
    const auto [least, most] = BelievableLimits(Id());
    m_own = IsNumeric() ? std::clamp(value, least, most) : float(RoundToInt(double(value)));
    if (!IsParam(Id())) // its limits are its owner's
        return;
    m_desc.Min = m_widest.first;
    m_desc.Max = m_widest.second;
    if (IsNumeric()) {
        m_desc.Min = std::min(m_desc.Min, m_own);
        m_desc.Max = std::max(m_desc.Max, m_own);
    }
}

void CPulrecParam::ResetToDefault() {
    m_covers = {};
    Enable(true);
    Open(m_default);
    Refresh(ValueBit | StateBit);
}

QString CPulrecParam::Print(float value, bool withSign) const {
    // A value that was typed in the upper range may lie between its steps.
    int decimals =
        m_desc.TwoRange ? std::max(m_desc.LowDecimals, m_desc.Decimals) : m_desc.Decimals;
    if (Id() == Param::LowCut || Id() == Param::HighCut) // type 9 sets them finer
        decimals = std::max(decimals, 2);
    if (withSign && std::abs(double(value)) < std::pow(10.0, -decimals))
        return QStringLiteral("0");
    const QString text = TrimmedNumber(double(value), decimals);
    return withSign && value > 0 ? u'+' + text : text;
}

QString CPulrecParam::FormatValue() const {
    return IsNumeric() ? Print(GetValue(), m_desc.Signed) : QString::number(int(GetValue()));
}

QString CPulrecParam::Unit() const {
    const QString unit = LangText(m_desc.UnitTextId);
    return unit.isEmpty() || unit == u"%" ? unit : u' ' + unit;
}

QString CPulrecParam::ItemText(int index) const {
    const QString item = m_desc.Items.value(index);
    QString text = item;
    // From the end, so that the places before a word stay where they are.
    for (qsizetype at = item.size() - 2; at >= 0; --at) {
        const auto word = size_t(item[at + 1].unicode() - u'1');
        if (item[at] == u'%' && word < m_desc.Words.size())
            text.replace(at, 2, LangText(m_desc.Words[word]));
    }
    return text;
}

QStringList CPulrecParam::Items() const {
    QStringList items;
    for (int i = 0; i < ItemCount(); ++i)
        items << ItemText(i);
    return items;
}

QString CPulrecParam::GetValueText() const {
    return IsNumeric() ? FormatValue() + Unit() : ItemText(int(GetValue()));
}

QString CPulrecParam::GetStepText() const {
    if (!HasSteps())
        return {};
    const int decimals = IsInLowRange(WithoutPeek()) ? m_desc.LowDecimals : m_desc.Decimals;
    return TrimmedNumber(double(m_desc.Steps[size_t(m_desc.StepIndex)]), decimals);
}

QString CPulrecParam::GetDefaultText() const {
    return IsNumeric() ? Print(m_default, m_desc.Signed) : QString::number(int(m_default));
}

QString CPulrecParam::GetLabel() const {
    return LangText(m_desc.LabelTextId);
}

static QString StepName(const QString& key) {
    return key + QLatin1String("Stp");
}

void CPulrecParam::SaveToRegistry(CRegistry& key) const {
    if (m_kind == Kind::None || Key().isEmpty())
        return;
    key.WriteFloat(Key(), OwnValue());
    if (HasSteps())
        key.WriteInt(StepName(Key()), StepIndex());
}

void CPulrecParam::LoadFromRegistry(const CRegistry& key) {
    if (m_kind == Kind::None || Key().isEmpty())
        return;
    float value = 0;
    const bool found = key.ReadFloat(Key(), value) == RegistryResult::Ok && std::isfinite(value);
    if (!found)
        value = m_default;
    m_covers = {};
    SetFlag(Enabled, true);
    Open(value);
    int32_t step = 0;
    if (HasSteps() && key.ReadInt(StepName(Key()), step) == RegistryResult::Ok)
        SetStepIndex(step);
    Refresh(AllBits);
}

/// The print format that files keep, such as "%+4.2f".
static QString FormatText(int decimals, bool withSign) {
    const QString start = withSign ? QStringLiteral("%+") : QStringLiteral("%");
    return start + QString::number(decimals == 0 ? 1 : decimals + 2) + u'.' +
           QString::number(decimals) + u'f';
}

static float ZeroBand(int decimals, bool isSigned) {
    return isSigned ? float(std::pow(10.0, -decimals)) : 0;
}

/// Of these a file holds what was set: who reads it covers or cuts them again.
static bool IsStoredAsSet(Param param) {
    using enum Param;
    return param == MeasValue || param == MeasMode || param == AGain || param == BGain ||
           param == IEStart || param == IEEnd || param == Thickness || param == UseThickness;
}

void CPulrecParam::WriteValues(FileWriter& file) const {
    const CPulrecParamDesc& d = m_desc;
    const bool sends = d.SendToInstrument && m_channel && m_channel->Live;
    const float stored = IsStoredAsSet(Id()) ? OwnValue() : WithoutPeek();
    for (const float value : {ZeroBand(d.Decimals, d.Signed), m_default, d.Threshold})
        file.Write(value);
    file.Write(int32_t(0));
    for (const float value :
         {stored, ZeroBand(d.LowDecimals, d.Signed && d.TwoRange), stored, d.Min, d.Max})
        file.Write(value);
    for (const int value : {d.ThresholdStep, int(d.Id), d.StepIndex})
        file.Write(int16_t(value));
    for (const int value :
         {int(m_kind), int(d.LabelTextId), int(d.Steps.size()), d.Decimals, d.LowDecimals,
          int(d.Wrap), int(d.TwoRange), int(sends), int(d.Signed), int(NotifyOn), m_flags})
        file.Write(int32_t(value));
    file.Write(std::span<const float>(d.Steps));
    file.Write(int32_t(d.Items.size()));
}

void CPulrecParam::WriteRecord(FileWriter& file, const QString& remark) const {
    const ObjectSizeFrame frame(file);
    WriteVersionHeader(file, ParamClassName, 2);
    WriteValues(file);
    const CPulrecParamDesc& d = m_desc;
    for (const QString& item : Items())
        WriteCountedString(file, item);

    const bool hasFormat = IsNumeric(), hasLowFormat = hasFormat && d.TwoRange;
    const auto format = [](bool has, int decimals, bool withSign) {
        return has ? FormatText(decimals, withSign) : QString();
    };
    const bool hasOwn = IsStoredBeside(Id(), m_channel) && OwnValue() != WithoutPeek();
    const QString texts[] = {
        {}, // a label of its own
        format(hasFormat, d.Decimals, d.Signed),
        format(hasLowFormat, d.LowDecimals, d.Signed),
        d.Key,
        GetValueText(),
        GetStepText(),
        format(hasFormat, d.Decimals, false),
        format(hasLowFormat, d.LowDecimals, false),
        Unit(),
        GetDefaultText(),
        hasOwn ? QString::number(double(OwnValue())) : remark,
    };
    for (const QString& text : texts)
        WriteCountedString(file, text);
}

/// Behind the parameter's own texts.
static QString ReadLastText(FileReader& file) {
    constexpr int TextsBefore = 10;
    QString text;
    for (int i = 0; i <= TextsBefore; ++i)
        if (file.BytesLeft() == 0 || !ReadCountedString(file, text))
            return {};
    return text;
}

QString CPulrecParam::ReadRecord(FileReader& file) {
    ObjectSizeFrame frame(file);
    int16_t version = 0;
    if (ReadVersionHeader(file, ParamClassName, version) != HeaderResult::Ok)
        throw FormatSizeManagerException("No parameter where one belongs");
    m_covers = {};
    Enable(true);
    if (version >= 2) {
        ReadValues(file);
        const QString last = ReadLastText(file);
        if (!IsStoredBeside(Id(), m_channel))
            return last;
        ReadOwnValue(last);
        return {};
    }
    if (constexpr int LongestOfVersion1 = 16; file.BytesLeft() > LongestOfVersion1)
        throw FormatSizeManagerException("A parameter of another version than it says");
    const float value = ReadNumber(file);
    if (IsNumeric())
        SetStepIndex(file.Read<int16_t>());
    else if (value >= float(ItemCount())) // this version has no texts; type 9 has most choices
        m_desc.Items = DescribeParam(Id(), {.HardwareType = 9}).Items;
    Open(value);
    Refresh();
    return {};
}

void CPulrecParam::ReadValues(FileReader& file) {
    file.Skip(4); // zero band
    const float standard = ReadNumber(file);
    file.Skip(8); // threshold: the gain has none, so anything may stand there
    const float value = ReadNumber(file);
    file.Skip(4); // low zero band
    if (ReadNumber(file) != value)
        throw FormatSizeManagerException("A parameter with two values");
    const float min = ReadNumber(file);
    const float max = ReadNumber(file);
    file.Skip(4); // threshold step, parameter index
    const int stepIndex = file.Read<int16_t>();
    const auto kind = file.Read<int32_t>();
    file.Skip(4); // label
    const auto stepCount = file.Read<int32_t>();
    const auto decimals = file.Read<int32_t>();
    const auto lowDecimals = file.Read<int32_t>();
    file.Skip(6 * 4); // what the definition says, and how the writer's channel notified
    const std::vector<float> steps = file.ReadVector<float>(stepCount);
    const auto itemCount = file.Read<int32_t>();
    file.CheckCount(itemCount, 8);
    QStringList items;
    for (int i = 0; i < itemCount; ++i)
        items.append(ReadCountedString(file));
    if (kind != int(m_kind))
        throw FormatSizeManagerException("A parameter is of another kind");

    m_default = standard;
    m_desc.Min = min;
    m_desc.Max = max;
    m_desc.Value = value;
    if (IsNumeric()) {
        const auto [least, most] = BelievableLimits(Id());
        if (value < least || value > most)
            throw FormatSizeManagerException("A parameter is far beyond its limits");
        for (float* number : {&m_default, &m_desc.Min, &m_desc.Max})
            *number = std::clamp(*number, least, most);
        if (std::ranges::all_of(steps, [](float step) { return std::isfinite(step) && step > 0; }))
            m_desc.Steps = steps;
        // An instrument of another type has finer filters.
        m_desc.Decimals = std::clamp(decimals, m_desc.Decimals, MostDecimals);
        m_desc.LowDecimals = std::clamp(lowDecimals, m_desc.LowDecimals, MostDecimals);
    } else {
        // An instrument of another type offers more choices: the record's own texts serve there.
        m_desc.Items.append(items.mid(m_desc.Items.size()));
        const auto last = float(std::max<qsizetype>(m_desc.Items.size() - 1, 0));
        m_desc.Max = std::clamp(float(RoundToInt(double(max))), 0.0f, last);
        m_desc.Min = std::clamp(float(RoundToInt(double(min))), 0.0f, last);
        m_desc.Value = std::clamp(float(RoundToInt(double(value))), 0.0f, last);
    }
    if (!IsStoredAsSet(Id())) { // it was in force, so a limit that would cut it is damaged
        m_desc.Min = std::min(m_desc.Min, m_desc.Value);
        m_desc.Max = std::max(m_desc.Max, m_desc.Value);
    }
    m_own = m_desc.Value;
    SetStepIndex(stepIndex);
    UpdateFlags();
}

void CPulrecParam::ReadOwnValue(const QString& text) {
    bool isNumber = false;
    const float own = text.toFloat(&isNumber);
    const auto [least, most] = BelievableLimits(Id());
    if (!isNumber || !(own >= least && own <= most))
        return;
    m_own = own;
    if (Limited(own) != GetValue()) // else a limit has made this of it
        Covers(Layer::Mode) = GetValue();
}

void CPulrecParam::CopyFrom(const CPulrecParam& other) {
    m_desc = other.m_desc;
    m_kind = other.m_kind;
    m_own = other.m_own;
    m_covers = other.m_covers;
    m_widest = other.m_widest;
    m_flags = other.m_flags;
    m_default = other.m_default;
    Notify(StateBit);
}
