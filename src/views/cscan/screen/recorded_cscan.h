#pragma once

#include "views/cscan/control/cscan_ctrl.h"
#include "views/cscan/screen/cscan_report.h"
#include "views/cscan/screen/cscan_side_panel.h"
#include "views/scan/recorded_screen.h"

struct VolumeRange;

/// The screen on which a recorded C-scan is evaluated; Setup().Kind says of which kind. Its
/// commands change the scan, and menu, readouts and pictures then follow from the scan alone.
class CDLGT_CScanPP : public CRecordedScreen {
    Q_OBJECT
public:
    explicit CDLGT_CScanPP(QWidget* parent = nullptr);
    ~CDLGT_CScanPP() override;

    const CCTLT_CScan& Plan() const { return m_plan; }
    /// What the screen shows now.
    void BuildReport(CPrinter& printer, CScanReportExtent extent) const;

protected:
    std::vector<MenuEntry> Menu() const override;
    FileKind InspectionKind() const override;
    QString FilePrefix() const override;
    const CPulrec* RecordedChannel() const override;
    void LoadInspection(const QString& path, const FileOpened& done) override;
    FileJob PrepareFile(const QString& path) override;
    void OnFileSaved(const QString& path) override;
    QByteArray Evaluation() const override;
    void PrintScan() override { Print(CScanReportExtent::Full); }
    void RefreshTexts() override;
    void RefreshMenuState() override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnSize(const QSize& size) override;

private:
    void TakeScan(std::unique_ptr<CScanData> scan);
    /// After any change of the scan's view.
    void ShowView();
    void ShowAScan(const CAScan* scan);
    void ShowVirtualAScan();
    void Print(CScanReportExtent extent);
    void OnExportToExcel();

    // recorded_cscan_tools.cpp. These two are false for a command that is not theirs.
    bool ChangeView(int id);
    bool BeginPick(int id);
    void OnPickEnded();
    void BringDistancesBack();
    /// Evaluates the records anew, in a job.
    void Rebuild();
    void OnColoringChanged(int entry);
    void OnNormalizedCheck(bool on);
    void ChangeGain();
    void EditFilter();
    void EndFilter();
    void SetFilter(const CScanFilter& filter);
    void OnRoi();
    void OpenVolumeView(const VolumeRange& range);

    std::unique_ptr<CScanData> m_scan;
    CCTLT_CScan m_plan{Client()};
    CScanSidePanel m_side{m_plan, Client()};
    /// The map of distances gives way to amplitudes while the plan shows one depth.
    bool m_distancesBeforeSlice = false;
    /// As it was set last. While it is off, its dialog begins with that.
    CScanFilter m_lastFilter;
};
