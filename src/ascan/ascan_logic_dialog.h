#pragma once

#include "ui/base_dialog.h"

/// Asks how the two traces of an A-scan are combined. Each choice shows at once on every channel,
/// and Cancel takes it back.
class CDLG_AScanLogic : public CBaseDialog {
    Q_OBJECT
public:
    explicit CDLG_AScanLogic(QWidget* parent = nullptr);

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnOK() override;
    void OnCancel() override;
    void OnKey(InstrumentKey key) override;

private:
    int m_logicBefore = 0;
};
