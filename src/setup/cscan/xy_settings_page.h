#pragma once

#include "setup/cscan/map_page.h"
#include "setup/microphone_signal.h"

/// How fine the lines of a scan on a pipe have to be, whose cells are smaller than the scan index.
QString LinesApartText(double cell, bool inInches);

/// The region of a hand-held XY scan, and the geometry of its microphones. Its record is saved when
/// the page ends.
class CDLG_XYSettings : public CMapPage {
    Q_OBJECT
public:
    enum Id {
        ScanIdx = 1174,
        RegionWidth = 1175,
        BaseWidth = 1171,
        CurvatureDiameter = 1177,
        RegionDepth = 1178,
        RegionThick = 1179,
        ScanLength = 1198,
        Curved = 1201,
        LinesApart = 1183,
    };

    CDLG_XYSettings();
    ~CDLG_XYSettings() override;

protected:
    void OnInitDialog() override;
    void ShowState() override;
    void OnDataPacket(const CLinkDataRecord& record) override;
    void OnBack() override;
    void OnNext() override;

private:
    /// What is wrong with it, in words.
    QStringList ValidateGeometry() const;

    CXYScanSettings m_settings = CXYScanSettings::LoadFromRegistry(m_unit);
    MicrophoneSignal m_signal;
};
