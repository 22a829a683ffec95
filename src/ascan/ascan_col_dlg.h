#pragma once

#include "ui/base_dialog.h"

/// The operator chooses one of the A-scan colour schemes.
class CAscanColDlg : public CBaseDialog {
    Q_OBJECT
public:
    explicit CAscanColDlg(QWidget* parent = nullptr);

protected:
    void OnInitDialog() override;
    void OnKey(InstrumentKey key) override;
    void OnOK() override;
};
