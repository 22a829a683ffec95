#pragma once

#include "model/cscan_store.h"
#include "setup/cscan/setup_page.h"
#include "setup/microphone_signal.h"

/// Calibrates the airborne positioning from two readings, with the probe at a known distance from
/// the microphone and at twice that; or takes a velocity that is typed. Each result is saved at
/// once.
class CDLG_AirborneVelocity : public CSetupPage {
    Q_OBJECT
public:
    enum Id {
        Velocity = 1172,
        ZeroOffset = 1169,
        CurrentDistance = 1170,
        TargetDistance = 1171,
        Repeat = 1006,
        ShortDistance = 1007,
        LongDistance = 1008,
        Exit = 1069,
        Picture = 1173,
    };

    CDLG_AirborneVelocity();
    ~CDLG_AirborneVelocity() override;

protected:
    void OnInitDialog() override;
    void ShowState() override;
    void OnParamChanged(int id) override;
    void OnButton(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnDataPacket(const CLinkDataRecord& record) override;
    void OnBack() override;

private:
    enum class Stage { Short, Long, Done };
    void Calibrate();

    CPositionCalc m_calc = LoadPositionCalc();
    const double m_target = InInches() ? 50.8 : 60; ///< the short distance, in millimetres
    Stage m_stage = Stage::Short;
    /// A time, no distance: the operator may type a velocity between the two readings.
    int32_t m_shortTime = 0;
    MicrophoneSignal m_signal{false};
    int32_t TimeNow() const { return m_signal.Times()[1]; }
};
