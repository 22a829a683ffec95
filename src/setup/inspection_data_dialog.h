#pragma once

#include "ui/base_dialog.h"

/// A few lines about an inspection that is open.
class CInspDataDlg : public CBaseDialog {
    Q_OBJECT
public:
    struct Data {
        QString Name = {};
        QString Length = {};    ///< with its unit
        QString Seconds = {};   ///< of a scan against time
        QString Encoder = {};   ///< of any other
        QString Averaging = {}; ///< empty where the kind of inspection has none
    };
    static constexpr int Lines = 1108;

    CInspDataDlg(QWidget* parent, const Data& data);

protected:
    void OnInitDialog() override;
    void OnPaint(QPainter& painter) override;
};
