#pragma once

#include "link/motor_client.h"
#include "setup/cscan/map_page.h"
#include "setup/presence.h"
#include "setup/pulser/live_data.h"
#include "ui/under_way.h"

/// The area of a motorised scan: from one marked corner and its size, or from two marked corners.
/// The motor can be driven to them and round the area. Its record is saved when the page ends.
class CDLG_MotorXYSettings : public CMapPage, public IUnderWay {
    Q_OBJECT
public:
    enum Id {
        AScan = 1022,
        ScanIdx = 1174,
        RegionWidth = 1175,
        RegionLength = 1530,
        ScanSpeed = 1531,
        RelativePosition = 1522,
        TwoPointsRectangle = 1523,
        MarkTopLeft = 1524,
        MarkBottomRight = 1525,
        FirstCorner = 1560,
        SecondCorner = 1529,
        CurrentLocation = 1535,
        ShowArea = 1542,
        GotoPos1 = 1545,
        GotoPos2 = 1546,
        ScannedSize = 1561,
        MarkZPosition = 1552,
        GoToZPosition = 1553,
    };

    CDLG_MotorXYSettings();
    ~CDLG_MotorXYSettings() override;

    intptr_t OnMessage(const Message& message) override;
    /// A move ends with the page.
    bool IsUnderWay() const override { return MotorClient().IsMoving(); }

protected:
    void OnInitDialog() override;
    void ShowState() override;
    void OnParamChanged(int id) override;
    void OnButton(int id) override;
    void OnDataPacket(const CLinkDataRecord& record) override;
    void OnNext() override;

private:
    void AddAreaControls();
    bool HasTwoPoints() const { return m_settings.ScanAreaPos != AreaPlacing::StartPosition; }
    /// In millimetres, as it was set.
    MotorPlace Size() const;
    MotorPlace Origin() const;
    /// In whole cells.
    MotorPlace SizeOfScan() const;
    /// Names the sides that this makes longer or shorter than they were set.
    QString ScannedSizeText() const;
    /// Where the last cells end that the motor goes over, and a corner that follows them.
    MotorPlace FarCorner() const;
    MotorPlace AsScanned(MotorPlace corner) const;
    QString PlaceText(MotorPlace place) const;

    /// The corners that the record has for the way of placing that is chosen.
    void LoadCorners();
    void BringCornersBack();
    void StoreCorners();
    /// True when it has cut what was set.
    bool LimitSize();
    /// From two corners; what is beyond the limits is noted in m_warnings.
    void TakeSizeFromCorners();
    /// The origin stays.
    void FitCornersToSize();

    void Tell(MotorRefusal refusal);
    bool CheckMemory();
    /// Where the travel has no room for another cell, the size ends with the last one, and it is
    /// told. False, and nothing changes, when the scanner does not reach the result.
    bool FitSizeToTravel();

    CMotorXYScanSettings m_settings = CMotorXYScanSettings::LoadFromRegistry(m_unit);
    MotorPlace m_first, m_second;
    /// As it was set, for a corner from which it fits.
    MotorPlace m_ownSize;
    std::optional<MotorPlace> m_current;
    QStringList m_warnings; ///< the next Next tells them, the one after goes on
    Presence m_motor;
    bool m_awaitingZ = false;
    LiveData m_data{m_channel};
    QTimer m_nextPicture;
};
