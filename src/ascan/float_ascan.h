#pragma once

#include "ascan/ctl_ascan_z8m1.h"
#include "ui/base_dialog.h"

/// An A-scan in a window of its own beside the screen that made it. The screen feeds the A-scan
/// and owns the window.
class DLG_FloatAScan : public CBaseDialog {
    Q_OBJECT
public:
    /// Opens it over the top right quarter of the parent's window.
    explicit DLG_FloatAScan(QWidget* parent);

    CCTL_AScanZ8M1 AScan;

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
};
