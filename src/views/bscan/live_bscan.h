#pragma once

#include "views/bscan/bscan_ctrl.h"
#include "views/live/live_channel_screen.h"

/// The screen on which a B-scan is recorded.
class CBScanDialog : public CDLGT_BaseScan {
    Q_OBJECT
public:
    enum { IdPicture = 1081, IdDepth = 1088 };

    explicit CBScanDialog(QWidget* parent = nullptr);
    ~CBScanDialog() override;

    BScanData& Scan() const override { return *m_picture.Data(); }

protected:
    std::vector<RateSetting> RateSettings() const override;
    void PrepareChannel() override;
    void SendStartRecord() override;
    bool HasScanData() const override { return Scan().HasScanData(); }
    void AddAScans(std::span<const PlacedAScan> scans) override { Scan().AddAScans(scans); }
    void ShowProbe(std::optional<float> position) override;
    std::function<ScanSaved(JobContext&)> PrepareFile(const QString& path) const override;
    FileTrial PrepareTrial(const QString& path) const override;
    void LayoutControls() override;
    void ShowReadouts() override;

private:
    CBScanCtrl m_picture;
};
