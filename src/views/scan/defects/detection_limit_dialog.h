#pragma once

#include "ui/single_param_dialog.h"

#include <optional>

/// Asks for the one number that the search for defects needs.
class DetectionLimitDialog : public CDLGT_SingleParam {
    Q_OBJECT
public:
    /// After IDOK.
    float Value() const { return m_param.GetValue(); }

    void reject() override { OnCommand(IDCANCEL); } // nothing was searched with it yet

protected:
    DetectionLimitDialog(Text heading, CPulrecParamDesc limit, QWidget* parent);

    CPulrecParamDesc GetParamSpec() override { return m_limit; }
    void OnSize(const QSize& size) override;
    void OnKey(InstrumentKey key) override;

private:
    CPulrecParamDesc m_limit;
};

/// A depth inside gate A; echoes before it are defects. It begins with the limit of the last
/// search, if there is one.
class CDLG_ThicknessLimitSetup : public DetectionLimitDialog {
public:
    CDLG_ThicknessLimitSetup(float gateStart, float gateEnd, bool imperial,
                             std::optional<float> last = {}, QWidget* parent = nullptr);
};

/// Decibels relative to the DAC curve; echoes above it are defects.
class CDLG_GateOffset : public DetectionLimitDialog {
public:
    explicit CDLG_GateOffset(QWidget* parent = nullptr);
};
