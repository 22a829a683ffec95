#pragma once

#include "model/cscan_settings.h"
#include "model/cscan_store.h"
#include "setup/cscan/setup_page.h"
#include "setup/microphone_signal.h"

/// The microphones of a floor map, and how far its probe may swivel; it shows the probe's angle as
/// it is. Its record is saved when the page ends.
class CDLG_FloorMapSettings : public CSetupPage {
    Q_OBJECT
public:
    enum Id {
        Base = 1198,
        MinAngle = 1188,
        MaxAngle = 1218,
        Range = 1225,
        OnTheShell = 1223,
        Behind = 1224,
        Swiveling = 1201,
        Angle = 1470,
        NormalizeToDAC = 1124,
        Picture = 1173,
    };

    CDLG_FloorMapSettings();
    ~CDLG_FloorMapSettings() override;

protected:
    void OnInitDialog() override;
    void ShowState() override;
    void OnButton(int id) override;
    void OnDataPacket(const CLinkDataRecord& record) override;
    void OnBack() override;
    void OnNext() override;

private:
    void SendTracking();
    void ShowAngle(std::optional<double> angle);

    CFloorMapSettings m_settings = CFloorMapSettings::LoadFromRegistry(m_unit);
    const CPositionCalc m_calc = LoadPositionCalc();
    MicrophoneSignal m_signal;
    MicrophoneSignal m_sources; ///< both, by both microphones: else there is no angle
};
