#pragma once

#include "views/live/live_channel_screen.h"
#include "views/tofd/screen/tofd_ctrl.h"

/// The screen on which a TOFD scan is recorded.
class CTOFDDlg : public CDLGT_BaseScan {
    Q_OBJECT
public:
    enum {
        IdBase = 1019,
        IdAveraging,
        IdPicture = 1083,
        IdMapping = 1088,
        IdMappingLabel = 1090,
        CmdStandardLevel = 33038,
    };
    /// The items of the mapping list: the palettes, then this one.
    static constexpr int CustomizeItem = 2;

    explicit CTOFDDlg(QWidget* parent = nullptr);
    ~CTOFDDlg() override;

    /// The one that takes the A-scans; that of the rate measurement is never shown.
    TofdData& Scan() const override { return m_measuring ? *m_measuring : *m_picture.Data(); }

protected:
    std::vector<RateSetting> RateSettings() const override;
    void PrepareChannel() override;
    void LoadSettings(const CRegistry& key) override;
    void SaveSettings(CRegistry& key) override;

    void SendStartRecord() override;
    bool HasScanData() const override { return m_picture.Data()->HasScanData(); }
    void AddAScans(std::span<const PlacedAScan> scans) override { Scan().AddAScans(scans); }
    void ShowProbe(std::optional<float> position) override;
    FileJob PrepareFile(const QString& path) const override;
    FileTrial PrepareTrial(const QString& path) const override;

    std::vector<MenuEntry> Menu() const override;
    std::vector<CParamControl*> KeyedControls() override;
    void LayoutControls() override;
    void EnableControls() override;
    void OnCommand(int id) override;

private:
    std::unique_ptr<TofdData> PrepareMap() const;
    void OnMappingSelected(int item);
    void OnBaseChanged();

    CPulrecParam m_base; ///< the separation of the probes
    CParamControl m_baseRow, m_averagingRow;
    QComboBox m_mapping;
    CTOFDPPCtrl m_picture;
    TofdDisplay m_display;
    std::unique_ptr<TofdData> m_measuring;
};
