#pragma once

#include "link/data_record.h"
#include "ui/message_box.h"
#include "views/cscan/live/cscan_positions.h"
#include "views/cscan/live/live_scanner.h"
#include "views/cscan/live/motor_scan.h"

class CDLGT_CScan;
enum class PictureId : int;

/// The motorised scanner of a live C-scan. It decides nothing: it joins a MotorScanControl to the
/// screen's controls, the instrument and the motor-control client.
class MotorScanner : public QObject, public LiveScanner, private IMotorListener {
public:
    MotorScanner(CDLGT_CScan& screen, const CMotorXYScanSettings& setup);

    ScannerState State() const override;
    void ShowControls() override;
    QString Notice() const override;

    void OnOpened() override;
    void OnHidden() override;
    void OnShownAgain() override;
    bool OnQuestion() override { return m_control.Rest(); }
    bool OnBack() override { return m_control.StopMotorScan(); }
    void OnClosed() override;

    void OnRecord(const CLinkDataRecord& record, std::span<CAScan* const> scans) override;
    bool OnMessage(const Message& message) override;
    void OnTick() override;
    bool OnSilence() override;
    void OnConnectionLost() override { m_control.Interrupt(); }
    void OnAlarm() override { m_control.Interrupt(); }
    void OnMemoryFull() override { m_control.StopMotorScan(); }

    bool OnCommand(int id) override;
    void AfterCommand(int id) override;

private:
    void OnReport(MotorReport report);
    void ShowQuestion();
    void ShowFace(int id, PictureId icon, Text text);
    void CompareWithMotor(const ProbePosition& counted);

    MotorRefusal SendPoints(std::span<const MOTOR_POINT> points, int32_t speedX,
                            int32_t speedY) override;
    bool SendCode(MotorCode code) override;
    void SendMotorIpcFlag(bool on) override;
    void SwitchMotorOn() override;
    void SendDataRate(int rate) override;
    void CountFrom(MotorPlace motor) override;
    void ZeroCounters(int32_t mask) override;
    void ClearScan() override;
    void OnArrived() override;
    void ShowLinkState(Text what) override;
    void OnTrouble(Text what) override;

    CDLGT_CScan& m_screen;
    const bool m_newerHardware;
    MotorPositioning m_positioning;
    MotorScanControl m_control;
    bool m_unplugged = false;  ///< the single encoder, in the last record
    bool m_toldAstray = false; ///< that the encoders are, in this scan
    std::unique_ptr<CDLG_MessageBox> m_question;
};
