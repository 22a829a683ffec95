#pragma once

#include "ui/base_dialog.h"
#include "ui/file_work.h"
#include "ui/progress.h"
#include "views/scan/defects/borrowed_view.h"
#include "views/scan/defects/defect_list_file.h"
#include "views/scan/line_scan_report.h"

class CCTL_DefectEdit;
class CCTL_DefectsTable;

/// What the screen tells the dialog of the defects.
struct LineScanDefectsSetup {
    DefectListKind Kind;
    /// Of the scan that the view shows when it is called.
    std::function<ScanReportParts()> ReportParts;
    /// For the next search. False when the operator has cancelled it.
    std::function<bool(QWidget* owner, std::optional<float>& limit)> AskLimit;
    QString InspectionName; ///< for the report
    QString Folder;         ///< where files are offered first
};

/// The window in which the operator finds, corrects, stores and prints the defects of a scan along
/// one line. It lies over the screen whose view it borrows. The defects end with it; only a saved
/// list keeps them, so it asks before it takes the operator's own work along.
///
/// It is open for long, so it runs no event loop of its own, which would hold up other windows:
/// Detect or ShowList open it, finished() tells its end, and its owner deletes it.
class CDLG_LineScanDefects : public CDialogNC, public FileWork {
    Q_OBJECT
public:
    enum ControlId {
        LoadButton = 1016,
        CloseButton = 1021,
        AScanView = 1022,
        SaveButton = 1023,
        PrintButton = 1072,
        DeleteAllButton = 1073,
        AutoDetectButton = 1074,
        AddManualButton = 1078,
        ExportButton = 1131,
        LabelsBox = 1519,
        EditPanel = 1522,
        Table = 1536,
    };

    CDLG_LineScanDefects(CCTLT_BaseScan& view, LineScanDefectsSetup setup);
    ~CDLG_LineScanDefects() override;

    /// Opens on the view's scan and searches it; `limit` may end gate A earlier.
    void Detect(std::optional<float> limit);
    /// Opens on a list that was read, or shows it in place of what there is.
    void ShowList(DefectList list, const FileState& file);

    void Load(const QString& path);
    void Save(const QString& path, std::function<void()> saved = {});
    bool IsBusy() const { return m_work.IsRunning(); }
    /// The one below, which the view may not show now.
    LineScanData* ScanOfScreen() const {
        return m_borrowed ? m_borrowed->OwnScan() : m_view.Data();
    }

    QString FilePath() const override { return File().Path(); }
    QByteArray Evaluation() const override;
    QString SaveQuestion() const override;
    void SaveWork(std::function<void()> saved) override { AskAndSave(std::move(saved)); }

    void done(int result) override;

protected:
    void OnCancel() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    bool event(QEvent* event) override;

private:
    LineScanData& Scan() const { return *m_view.Data(); }
    void ConnectParts();
    void SetTexts();
    void TakeScan();
    void GiveViewBack();

    void ShowDefects(int32_t selected = -1);
    void Select(int32_t id);
    void OnDefectSelected(int32_t id);
    void OnDefectEdited(int32_t id);
    void KeepEdit();
    bool MergeWhatOverlaps(int32_t id);
    void ShowManualPick(bool on);
    void AutoDetect(std::optional<float> limit);

    void AskAndLoad();
    void AskAndSave(std::function<void()> saved = {});
    void Print();
    void RememberFolderOf(const QString& path);

    CCTLT_BaseScan& m_view;
    LineScanDefectsSetup m_setup;
    CCTL_DefectsTable& m_table;
    CCTL_DefectEdit& m_edit;
    std::optional<BorrowedView> m_borrowed;
    ProgressJob m_work; ///< may be reading the scan
};
