#pragma once

#include "ascan/ctl_ascan_z8m1.h"
#include "ui/base_dialog.h"
#include "ui/file_dialog.h"
#include "ui/menu_bar.h"
#include "ui/progress.h"
#include "ui/screen.h"
#include "views/scan/defects/defect_list_file.h"
#include "views/scan/readout_panel.h"
#include "views/scan/scan_report.h"
#include "views/scan/scan_view.h"

#include <QLabel>

class CDLG_LineScanDefects;

/// The commands of the menus with which recorded scans are evaluated.
enum ScanCommand {
    CmdOpen = 57601,
    CmdSave = 57603,
    CmdPrint = 57607,
    CmdExport = 33115,
    CmdExit = 32807,
    CmdInstrument = 32821,
    CmdGps = 33000,
    CmdCamera = 33005,
    CmdDefects = 33121,
    CmdMapSettingsOn = 33017,
    CmdMapSettingsOff = 33018,
    CmdSegmentAdd = 33190,
    CmdSegmentDelete = 33193,
    CmdSegmentInstrument = 33201,
    CmdSegmentShow = 33202,
    CmdFlip = 32813,
    CmdLengthOn = 32814,
    CmdLengthOff = 32815,
    CmdThicknessOn = 32816,
    CmdThicknessOff = 32817,
    CmdRecoveryOn = 32818,
    CmdRecoveryOff = 32819,
};

/// Base of the screens that evaluate a recorded scan: the scan above, below it readouts and the
/// A-scan of the selected column. It has the commands that all kinds of scans share. The derived
/// screen owns the view and knows its file.
class CDLGT_BaseScanPP : public CDialogNC, public IScreen {
    Q_OBJECT
public:
    ~CDLGT_BaseScanPP() override;

    void OpenFile(const FileOpened& opened) override;
    QString FilePath() const override { return m_path; }
    void OnLanguageChanged() override;
    void OnUnitChanged() override { RefreshTexts(); }

protected:
    /// `view` becomes a child of the dialog.
    CDLGT_BaseScanPP(const DialogLayout& layout, CCTLT_BaseScan* view, QWidget* parent);

    virtual std::vector<MenuEntry> Menu() const = 0;
    /// How the inspection's files are called.
    virtual FileKind InspectionKind() const = 0;
    virtual QString FilePrefix() const = 0;
    virtual DefectListKind ListKind() const = 0;
    /// What the banner calls this kind of scan.
    virtual QString KindName() const = 0;
    /// What this kind of scan needs of its settings: bits of Needs.
    virtual unsigned GetPulrecDlgMode() const { return 0; }
    /// Under which the pulser/receiver screen remembers its folder.
    virtual ScanKind ChannelScanKind() const { return ScanKind::Channel; }
    /// Reads the file in a job and shows it. When it cannot be read, what is shown stays.
    virtual void LoadInspection(const QString& path, const FileOpened& done) = 0;
    virtual void SaveInspection(const QString& path) = 0;
    virtual ScanReportParts ReportParts() const = 0;
    /// All texts anew, after a change of the scan, the language or the unit.
    virtual void RefreshTexts() = 0;
    /// What is enabled and checked, after anything that may change it.
    virtual void RefreshMenuState();

    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnPaint(QPainter& painter) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnCancel() override;

    /// The settings of the whole scan, or of a new segment, are to be changed.
    void EditScanSettings();
    /// A kind of scan may ask for a limit first.
    virtual void OnDefects() { FindDefects({}); }
    void FindDefects(std::optional<float> limit);
    void OpenScan();
    void SaveScan();
    void PrintScan();
    bool IsLoaded() const { return m_view->Data() != nullptr; }
    /// Files are offered where the last one was.
    QString InspectionFolder() const;
    void RememberPath(const QString& path);

    CMyMenuBar m_menu;
    CCTL_AScanZ8M1 m_ascan;
    std::vector<ReadoutPanel*> m_panels; ///< below each other, in two columns
    ProgressJob m_work;

private:
    CDLG_LineScanDefects& MakeDefectsDialog();
    void OpenDefectList(const FileOpened& opened);
    void SetMapSettingsOff();
    bool MayRemoveSegments();
    void SetPanelPlaces(const QRect& area);

    CCTLT_BaseScan* m_view;
    QLabel m_hint;
    QString m_path;
    std::unique_ptr<CDLG_LineScanDefects> m_defects; ///< while it has the view
};
