#pragma once

#include "views/scan/defects/defect_list_file.h"
#include "views/scan/readout_panel.h"
#include "views/scan/recorded_line_screen.h"

class CDLG_LineScanDefects;

/// A screen with a low scan above, and below it readouts and the A-scan. The scan has a list of
/// defects, which can also be opened alone.
class CRecordedDefectsScreen : public CDLGT_BaseScanPP {
    Q_OBJECT
public:
    ~CRecordedDefectsScreen() override;

    void OpenFile(const FileOpened& opened) override;

protected:
    CRecordedDefectsScreen(const DialogLayout& layout, CCTLT_BaseScan* view, QWidget* parent);

    virtual DefectListKind ListKind() const = 0;
    /// What the banner calls this kind of scan.
    virtual QString KindName() const = 0;

    /// The view may show that of a list. One that was opened alone has no other.
    LineScanData* RecordedScan() const override;
    void OnSize(const QSize& size) override;
    void OnPaint(QPainter& painter) override;
    void OnCommand(int id) override;

    /// A kind of scan may ask for a limit before it is searched. False when that was cancelled.
    virtual bool AskDefectLimit(QWidget*, std::optional<float>&) { return true; }
    void FindDefects(std::optional<float> limit);

    std::vector<ReadoutPanel*> m_panels; ///< below each other, in two columns

private:
    CDLG_LineScanDefects& MakeDefectsDialog();
    void OpenDefectList(const FileOpened& opened);
    void SetPanelPlaces(const QRect& area);

    std::unique_ptr<CDLG_LineScanDefects> m_defects; ///< while it has the view
};
