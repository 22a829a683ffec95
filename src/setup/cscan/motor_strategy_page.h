#pragma once

#include "model/cscan_settings.h"
#include "setup/cscan/setup_page.h"

class QComboBox;

/// The way of the motor over its area, and the encoders that report it: none, one, or one for each
/// axis. What it tells the instrument of them outlives the page. Its record is saved when it ends.
class CDLG_MotorXyScanningStrategy : public CSetupPage {
    Q_OBJECT
public:
    enum Id {
        ScanSpeed = 1187,
        ScanPitch = 1531,
        LengthPattern = 1533,
        WidthPattern = 1534,
        SpiralPattern = 1535,
        UseEncoder = 1519,
        SingleEncoder = 1545,
        MultiEncoder = 1546,
        SingleAxis = 1544,
        SingleList = 1543,
        XList = 1549,
        YList = 1539,
        XInput = 1540,
        YInput = 1541,
    };

    CDLG_MotorXyScanningStrategy();
    ~CDLG_MotorXyScanningStrategy() override;

    intptr_t OnMessage(const Message& message) override;

protected:
    void OnInitDialog() override;
    void ShowState() override;
    void OnButton(int id) override;
    void OnDataPacket(const CLinkDataRecord& record) override;
    void OnBack() override;
    void OnNext() override;

private:
    void AddPatterns();
    void AddEncoderControls();
    QComboBox& List(int id) const;

    /// A spiral always has two encoders.
    void SendEncoderMode();
    void OnEncoderList();
    void OnEncoderSelected(int list);
    void OnDefaultEncoders();
    void LoadInputs();
    void OnInputSelected();
    /// Those that the lists show, for the record.
    void TakeEncoderNames();
    /// False, and the operator knows why, when they are not there as chosen.
    bool ApplyEncoders();
    bool ApplyDualEncoders();

    CMotorXYScanSettings m_settings = CMotorXYScanSettings::LoadFromRegistry(m_unit);
    int32_t m_inputMask = 0;
    bool m_wantsSingle = true;       ///< also while the spiral has two
    std::array<QString, 2> m_inputs; ///< chosen for X and Y; empty while nobody has
};
