#pragma once

#include "setup/cscan/setup_page.h"

/// The frame in which the area of a scan with linear encoders has its place.
class CCTL_XYEncoderLinearSettings : public QWidget {
public:
    CCTL_XYEncoderLinearSettings() { setCursor(Qt::CrossCursor); }

protected:
    void paintEvent(QPaintEvent* event) override;
};

/// The geometry of an XY scan with linear encoders. No scan follows it, so its values go nowhere.
class CDLG_CXYEncoderLinearSettings : public CSetupPage {
    Q_OBJECT
public:
    enum Id {
        Base = 1171,
        RegionWidth = 1198,
        XCoor = 1464,
        ShapeWidth = 1466,
        SetStartPoint = 1458,
        SetEndPoint = 1459,
        ResetPoints = 1000,
        SetZeroLine = 1460,
    };

    CDLG_CXYEncoderLinearSettings();
    ~CDLG_CXYEncoderLinearSettings() override;

protected:
    void ShowState() override;
    void OnButton(int id) override;
    void OnNext() override {}

private:
    int m_points = 0; ///< that are set
};
