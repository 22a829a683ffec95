#pragma once

#include "ui/base_dialog.h"
#include "ui/screen.h"

/// The operator chooses one of the A-scan colour schemes.
class CAscanColDlg : public CBaseDialog, public IScreen {
    Q_OBJECT
public:
    explicit CAscanColDlg(QWidget* parent = nullptr);

protected:
    void OnInitDialog() override;
    void OnOK() override;
    void OnCancel() override;
    void OnPaint(QPainter& painter) override;
};
