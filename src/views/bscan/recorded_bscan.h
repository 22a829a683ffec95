#pragma once

#include "views/bscan/bscan_ctrl.h"
#include "views/scan/recorded_defects_screen.h"

/// The screen on which a recorded B-scan is evaluated.
class CBScanPPDlg : public CRecordedDefectsScreen {
    Q_OBJECT
public:
    explicit CBScanPPDlg(QWidget* parent = nullptr);

    /// In place of a file. False for a scan that is too long.
    bool OpenFromInput(const CScanPPInput& input);

    const CBScanCtrl& Scan() const { return *m_scan; }

protected:
    std::vector<MenuEntry> Menu() const override;
    FileKind InspectionKind() const override;
    QString FilePrefix() const override { return QStringLiteral("BS"); }
    DefectListKind ListKind() const override;
    QString KindName() const override;
    unsigned GetPulrecDlgMode() const override;
    ScanStage ChannelStage() const override { return ScanStage::BScanChannel; }
    void LoadInspection(const QString& path, const FileOpened& done) override;
    FileJob PrepareFile(const QString& path) override;
    QByteArray Evaluation() const override;
    ScanReportParts ReportParts() const override;
    void RefreshTexts() override;
    void RefreshMenuState() override;
    void OnCommand(int id) override;
    bool AskDefectLimit(QWidget* owner, std::optional<float>& limit) override;

private:
    void ShowCursorReadouts(CBScanCtrl::CursorPair pair);
    void ShowPositionReadouts();
    void ShowScan(std::unique_ptr<BScanData> scan);
    void ShowInspectionData();
    void ExportToCsv();

    CBScanCtrl* m_scan;
    ReadoutPanel m_inspection, m_position, m_length, m_thickness;
};
