#pragma once

#include "setup/param_dialog.h"

/// Changes the gain of a recorded channel, or a gate's own, while the view behind it follows.
class CGCDlg : public CParamDialog {
    Q_OBJECT
public:
    enum class Mode { Gain, GateA, GateB };
    /// Cancels, which takes the gain back; for a gate it switches its own gain off.
    static constexpr int SecondButton = 1142;

    /// `owner` gets MessageId::ParamValue after each change.
    CGCDlg(const TargetRef& owner, Mode mode, CPulrec& channel, QWidget* parent = nullptr);

    /// The channel's gain at OK; until then the one that the dialog found.
    float Gain() const { return m_gain; }

    void done(int result) override;

protected:
    void OnCommand(int id) override;
    void OnOK() override;

private:
    const Mode m_mode;
    float m_gain;
};
