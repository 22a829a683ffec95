#pragma once

#include "ui/base_dialog.h"

/// A small popup over a scan view with the values of one measurement. DoModal returns a Result,
/// or IDCANCEL.
class CMeasDlg : public CBaseDialog {
    Q_OBJECT
public:
    enum Result { Close = 0, DeleteMeasurement = 229, Report = 801 };

    explicit CMeasDlg(QWidget* parent = nullptr);

    QRect Target; ///< on the screen; the popup stands over its middle
    std::array<QString, 4> Lines;

protected:
    void OnInitDialog() override;
    void OnPaint(QPainter& painter) override;
    void OnCommand(int id) override;
};
