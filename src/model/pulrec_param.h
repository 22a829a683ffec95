#pragma once

#include "foundation/file_writer.h"
#include "foundation/messages.h"
#include "foundation/registry.h"
#include "model/param_id.h"

#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

/// From what a parameter is built; see param_table.
struct CPulrecParamDesc {
    Param Id = Param::None;
    bool IsList = false;
    QString Key;
    int LabelTextId = 0; ///< -1 for none
    int UnitTextId = 0;
    float Min = 0, Max = 0, Value = 0;
    std::vector<float> Steps;
    int StepIndex = 0;
    int Decimals = 0;
    /// A parameter with two ranges has another format, and finer steps, below Threshold.
    bool TwoRange = false;
    int LowDecimals = 0;
    float Threshold = 0;
    int ThresholdStep = -1;
    QStringList Items;
    bool Wrap = false;
    bool Enabled = true;
    bool SendToInstrument = false; ///< of a live channel
};

/// One numbered setting of a channel: a value between limits that goes in steps, or a choice from
/// a list. It has its own texts, and tells one listener, then the instrument, about each change.
class CPulrecParam {
public:
    enum class Kind { None = -1, Numeric = 0, List = 1 };
    enum Flag { Enabled = 1, MayIncrease = 2, MayDecrease = 4 };

    void Setup(const CPulrecParamDesc& desc);

    Param Id() const { return m_desc.Id; }
    Kind GetKind() const { return m_kind; }
    const QString& Key() const { return m_desc.Key; }

    /// For a list the index of the item.
    float GetValue() const;
    void SetValue(float value);   ///< only while enabled
    void ForceValue(float value); ///< also when disabled
    void StepUp();
    void StepDown();
    void NextStep();
    float Min() const { return m_desc.Min; }
    float Max() const { return m_desc.Max; }
    void SetMin(float min);
    void SetMax(float max);
    float GetBaseStep() const;
    int StepIndex() const { return m_desc.StepIndex; }
    const std::vector<float>& Steps() const { return m_desc.Steps; }
    const QStringList& Items() const { return m_desc.Items; }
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
    QString Unit() const { return m_unit; }
    void UseSignedFormat();

    /// Tells the listener the state at once, and a live instrument the value.
    void SetNotifyWindow(const TargetRef& target);
    const TargetRef& NotifyWindow() const { return m_notifyWindow; }
    bool NotifyOn = true;    ///< false silences everything, the instrument included
    int RepeatInterval = -1; ///< ms between two steps up that a control may ask for, -1 none
    /// Bits: 1 value, 2 step, 4 state.
    void Notify(int bits);

    void SaveToRegistry(CRegistry& key) const;
    void LoadFromRegistry(const CRegistry& key);
    void WriteRecord(FileWriter& file) const;
    void ReadRecord(FileReader& file);
    void CopyFrom(const CPulrecParam& other);

private:
    CPulrecParamDesc m_desc; ///< the definition with the current value, limits and step
    Kind m_kind = Kind::None;
    int m_flags = 0;
    float m_default = 0;
    QString m_unit;
    bool m_signed = false;
    TargetRef m_notifyWindow;
};
