#pragma once

#include "setup/delta_s_dialog.h"

#include <QPointer>

class CAutoCalDlg;

/// The menu of the measurement tools. DoModal returns a Tool.
class CMeasDialog : public CParamDialog {
    Q_OBJECT
public:
    enum Tool { CurvedSurface = 1, TwoPointCalibration = 2, SecondVelocity = 3, NoTool = 4 };
    static constexpr int FirstButton = 1000;

    CMeasDialog(QWidget* parent, CPulrec& channel);

    /// Whether the channel is set up for it.
    static bool CanUse(Tool tool, const CPulrec& channel);

protected:
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
};

/// Offers the tools and runs the one that is chosen. They are modal, and measure on while the
/// screen behind them gets its A-scans.
class MeasurementTools {
public:
    /// The menu opens to the right of `button`.
    void Run(QWidget* screen, CPulrec& channel, const QWidget* button);
    /// To be called whenever the screen shows new readouts.
    void UpdateReadouts(const CPulrec& channel);

    CDeltaSDlg::Pictures ReportPictures;

private:
    void Calibrate(QWidget* screen, CPulrec& channel);

    QPointer<CAutoCalDlg> m_calibration;
    QPointer<CDeltaSDlg> m_deltaS;
};
