#pragma once

#include "model/cscan_settings.h"
#include "model/cscan_store.h"
#include "setup/cscan/setup_page.h"
#include "setup/microphone_signal.h"

/// Shows how far the probe is from the zero line of an XY scan or, if Setup().Kind says so, of a
/// floor map; the operator can put the line where the probe is. Nothing else of the record changes.
class CDLG_ProbeLocationMonitor : public CSetupPage {
    Q_OBJECT
public:
    enum Id { Readout = 1183, SetZeroLine = 1184 };

    CDLG_ProbeLocationMonitor();
    ~CDLG_ProbeLocationMonitor() override;

protected:
    void OnInitDialog() override;
    void ShowState() override;
    void OnButton(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnDataPacket(const CLinkDataRecord& record) override;

private:
    bool IsFloorMap() const { return Setup().Kind == CScanKind::FloorMap; }
    /// With the microphones on the shell, a floor map counts towards them.
    double Direction() const { return IsFloorMap() && !m_floorMap.MicrophonesBehind() ? -1 : 1; }

    CXYScanSettings m_xy = CXYScanSettings::LoadFromRegistry(m_unit);
    CFloorMapSettings m_floorMap = CFloorMapSettings::LoadFromRegistry(m_unit);
    const CPositionCalc m_calc = LoadPositionCalc();
    MicrophoneSignal m_signal{false};
    double m_fromBar = 0; ///< millimetres; -1 where the times fit no place on the pipe
};
