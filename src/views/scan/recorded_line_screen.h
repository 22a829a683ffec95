#pragma once

#include "ascan/ctl_ascan_z8m1.h"
#include "views/scan/instrument_watch.h"
#include "views/scan/line_scan_report.h"
#include "views/scan/line_scan_view.h"
#include "views/scan/recorded_screen.h"

#include <QLabel>

/// The sub-menu with the commands for settings and segments; with ids for who wants to disable it,
/// or the part for segments.
MenuEntry ChangeSettingsMenu(int id = 0, int segmentsId = 0);

/// Base of the screens that evaluate a scan along one line. It has the A-scan of the selected
/// column, the commands for settings and segments, and the report. The derived screen makes the
/// view, places everything and knows its file.
class CDLGT_BaseScanPP : public CRecordedScreen {
    Q_OBJECT
public:
    ~CDLGT_BaseScanPP() override;

protected:
    /// `view` becomes a child of the dialog.
    CDLGT_BaseScanPP(const DialogLayout& layout, CCTLT_BaseScan* view, QWidget* parent);

    /// What this kind of scan needs of its settings: bits of Needs.
    virtual unsigned GetPulrecDlgMode() const { return 0; }
    /// Under which the pulser/receiver screen remembers its folder.
    virtual ScanStage ChannelStage() const { return ScanStage::Channel; }
    virtual ScanReportParts ReportParts() const = 0;

    /// To be called when another scan is shown.
    void SetCameraImages();

    /// The window's own. Null while there is none.
    virtual LineScanData* RecordedScan() const { return m_view->Data(); }
    const CPulrec* RecordedChannel() const override;
    void PrintScan() override;
    void RefreshMenuState() override;
    void OnInitDialog() override;
    void OnCommand(int id) override;

    /// The file, and of a scan that another view has handed over its name.
    QString ReportName() const;
    /// The settings of the whole scan, or of a new segment, are to be changed.
    void EditScanSettings();
    /// They were changed; the scan is about to be evaluated with them.
    virtual void RefreshStandardLevel() {}
    /// For destructors: the view tells nothing any more, and nothing is painted.
    void Detach();

    CCTL_AScanZ8M1 m_ascan;
    CCTLT_BaseScan* const m_view;
    QLabel m_hint; ///< what to pick next

private:
    /// Which frame of the camera's recording was taken at this column.
    int CameraFrameAt(int column) const;
    void SetMapSettingsOff();
    bool MayRemoveSegments();

    std::optional<InstrumentWatch> m_instrument; ///< of a screen that a live one has opened
};
