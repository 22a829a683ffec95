#pragma once

#include "foundation/file_writer.h"
#include "foundation/messages.h"
#include "foundation/registry.h"
#include "model/channel/param_id.h"

#include <QString>
#include <QStringList>

#include <array>
#include <optional>
#include <vector>

class CPulrec;
enum class Text : int;

using ItemWords = std::array<Text, 6>;

/// From what a parameter is built; see param_table.
struct CPulrecParamDesc {
    Param Id = Param::None;
    bool IsList = false;
    QString Key;
    Text LabelTextId = {};
    Text UnitTextId = {};
    float Min = 0, Max = 0, Value = 0;
    std::vector<float> Steps;
    int StepIndex = 0;
    int Decimals = 0;
    bool Signed = false; ///< shown with its sign
    /// A typed value keeps every decimal that is shown; that of other parameters goes down to a
    /// whole step.
    bool IsMeasure = false;
    /// A parameter with two ranges has another format, and finer steps, below Threshold.
    bool TwoRange = false;
    int LowDecimals = 0;
    float Threshold = 0;
    int ThresholdStep = -1; ///< from Threshold on only the steps behind this one
    /// "%1" stands for the first of the words, in whatever language is chosen when it is shown.
    QStringList Items;
    ItemWords Words{};
    bool Wrap = false;
    bool Enabled = true;
    bool SendToInstrument = false;
    int RepeatInterval = -1;
};

/// One numbered setting of a channel: a value between limits that goes in steps, or a choice from
/// a list. It has its own texts, and tells one listener, then the instrument, about each change.
///
/// What was set stays known while something else is in force: what a mode or a screen has in its
/// place, what the operator only looks at for a moment, or the limit that it has just passed. It
/// comes back by itself when that is over.
class CPulrecParam {
public:
    enum class Kind { None = -1, Numeric = 0, List = 1 };
    enum Flag { Enabled = 1, MayIncrease = 2, MayDecrease = 4 };
    enum NotifyBit { ValueBit = 1, StepBit = 2, StateBit = 4, AllBits = 7 };
    /// What can stand in place of the value that was set, each over those before it.
    enum class Layer {
        Mode,   ///< CPulrec::Settle alone decides it
        Screen, ///< for as long as one is open
        Look    ///< until the parameter is set; steps only move it
    };

    /// Sends its value to the instrument at once, as at each change, when `channel` may send.
    void Setup(const CPulrecParamDesc& desc, const CPulrec* channel = nullptr);

    Param Id() const { return m_desc.Id; }
    Kind GetKind() const { return m_kind; }
    bool IsNumeric() const { return m_kind == Kind::Numeric; }
    const QString& Key() const { return m_desc.Key; }

    /// For a list the index of the item.
    float GetValue() const { return m_desc.Value; }
    void SetValue(float value);   ///< only while enabled
    void ForceValue(float value); ///< also when disabled
    /// From now on this value stands in place of the one that was set. Each change is a screen's
    /// own then, while one under a mode waits for its end.
    void Cover(float value, Layer layer = Layer::Screen);
    void Uncover(Layer layer = Layer::Screen);
    bool IsCovered() const { return Covers(Layer::Mode) || Covers(Layer::Screen); }
    void Peek(float value) { Cover(value, Layer::Look); }
    /// False when it was over already.
    bool EndPeek();
    bool IsPeek() const { return Covers(Layer::Look).has_value(); }
    float WithoutPeek() const { return Limited(Topmost(Layer::Screen)); }
    /// What a limit has made of the value, or the operator of a screen's, is meant from now on.
    void Adopt();
    /// What was set. GetValue tells what is in force.
    float OwnValue() const { return m_own; }
    /// For a value that was read as it is in force under a cover.
    void TakeOwnValue(float value);
    /// As if what is in force had been set. The copy has no listener and no way to the instrument.
    CPulrecParam InForce() const;
    void StepUp() { Step(true); }
    void StepDown() { Step(false); }
    void NextStep();
    int Decimals() const { return m_desc.Decimals; }
    float Min() const { return m_desc.Min; }
    float Max() const { return m_desc.Max; }
    void SetMin(float min) { SetLimits(min, Max()); }
    void SetMax(float max) { SetLimits(Min(), max); }
    void SetLimits(float min, float max);
    /// As the parameter was defined.
    std::pair<float, float> WidestLimits() const { return m_widest; }
    /// The first of several steps, else 0.
    float GetBaseStep() const { return HasSteps() ? m_desc.Steps.front() : 0; }
    int TypedDecimals() const; ///< of a number that the operator types
    /// What such a number is taken for.
    float RoundTyped(float value) const;
    int StepIndex() const { return m_desc.StepIndex; }
    /// Milliseconds between two steps up that a control may ask for, -1 for none.
    int RepeatInterval() const { return m_desc.RepeatInterval; }
    /// The nearest one that there is; tells nobody.
    void SetStepIndex(int index);
    const std::vector<float>& Steps() const { return m_desc.Steps; }
    int ItemCount() const { return int(m_desc.Items.size()); }
    QStringList Items() const;
    void ResetToDefault();

    bool IsEnabled() const { return m_flags & Enabled; }
    bool CanIncrease() const { return (m_flags & MayIncrease) && IsEnabled(); }
    bool CanDecrease() const { return (m_flags & MayDecrease) && IsEnabled(); }
    void Enable(bool on);

    QString GetValueText() const; ///< with unit
    QString FormatValue() const;  ///< without
    QString GetStepText() const;
    QString GetDefaultText() const;
    QString GetLabel() const;
    QString Unit() const; ///< with the space before it

    /// Tells a new listener the state at once, and a live instrument the value.
    void SetNotifyWindow(const TargetRef& target);
    const TargetRef& NotifyWindow() const { return m_notifyWindow; }
    bool NotifyOn = true; ///< false silences everything, the instrument included
    /// NotifyBits.
    void Notify(int bits);

    void SaveToRegistry(CRegistry& key) const;
    void LoadFromRegistry(const CRegistry& key);
    /// `remark`: a text for the channel, which other programs pass over.
    void WriteRecord(FileWriter& file, const QString& remark = {}) const;
    /// The record without its texts, to compare: they follow the language.
    void WriteValues(FileWriter& file) const;
    /// Takes value, limits and steps; what the parameter is stays as defined. Gives the remark.
    QString ReadRecord(FileReader& file);
    /// The listener and the way to the instrument stay.
    void CopyFrom(const CPulrecParam& other);

private:
    bool HasSteps() const { return IsNumeric() && m_desc.Steps.size() > 1; }
    bool IsInLowRange(float value) const { return m_desc.TwoRange && value < m_desc.Threshold; }
    void SetFlag(Flag flag, bool on) { m_flags = on ? m_flags | flag : m_flags & ~flag; }
    std::optional<float>& Covers(Layer layer) { return m_covers[size_t(layer)]; }
    const std::optional<float>& Covers(Layer layer) const { return m_covers[size_t(layer)]; }
    /// What counts if nothing above this layer does.
    float Topmost(Layer layer) const;
    float Limited(float value) const;
    void UpdateFlags(); ///< whether a limit is reached
    /// Brings into force what counts now. Tells what has changed, and `bits` in any case.
    void Refresh(int bits = 0);
    /// Where a change goes.
    void Put(float value);
    /// For a value that was stored: it fits until the channel has settled.
    void Open(float value);
    void Step(bool up);
    float StepNumber(float value, bool up) const;
    QString Print(float value, bool withSign) const;
    QString ItemText(int index) const;
    void ReadValues(FileReader& file);
    void ReadOwnValue(const QString& text);

    CPulrecParamDesc m_desc; ///< the definition with the current value, limits and step
    Kind m_kind = Kind::None;
    float m_own = 0;                              ///< what was set
    std::array<std::optional<float>, 3> m_covers; ///< by layer
    std::pair<float, float> m_widest;
    int m_flags = 0;
    float m_default = 0;
    const CPulrec* m_channel = nullptr;
    TargetRef m_notifyWindow;
};
