// What the dialog of the defects stores, loads and prints.

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "foundation/result_info.h"
#include "report/print_report.h"
#include "ui/file_dialog.h"
#include "ui/message_box.h"
#include "ui/product_caption.h"
#include "ui/screen.h"
#include "ui/screen_tools.h"
#include "views/scan/defects/defect_edit.h"
#include "views/scan/defects/defect_report.h"
#include "views/scan/defects/defects_table.h"
#include "views/scan/defects/line_scan_defects.h"

static FileDialogOptions DefectListOptions(const LineScanDefectsSetup& setup) {
    return {.Folder = setup.Folder,
            .Kinds = {{MakeProductCaption(LangText(setup.Kind.Description)), setup.Kind.Extension}},
            .Prefix = QStringLiteral("DEF"),
            .Title = QStringLiteral("Pelvista ") + LangText(Text::SelectFile)};
}

void CDLG_LineScanDefects::RememberFolderOf(const QString& path) {
    m_setup.Folder = SplitFilePath(path).folder;
    SetDefaultFolderOf(this, m_setup.Folder);
}

void CDLG_LineScanDefects::AskAndLoad() {
    const auto path = ShowOpenFileDialog(this, DefectListOptions(m_setup));
    if (path && !ShowWindowOfFile(*path, this))
        Load(*path);
}

void CDLG_LineScanDefects::Load(const QString& path) {
    const auto file = std::make_shared<FileState>(path, FileState::Content::ReadLater);
    m_work.Start(
        this, {.Text = ProgressText(ProgressKind::Loading), .MayCancel = true},
        [file, kind = m_setup.Kind](JobContext& job) { return LoadDefectList(*file, kind, job); },
        [this, path, file](std::future<DefectList>& outcome) {
            const auto list = std::make_shared<DefectList>(outcome.get());
            if (!list->Scan)
                return TellFailure(this, LangText(Text::FileNotOpened), path, list->Code);
            const bool asks = HasUnsavedWork(this);
            BeforeLoss(this, [=, this] {
                if (asks && file->HasChanged()) // the operator has just saved there
                    Load(path);
                else
                    ShowList(std::move(*list), *file);
            });
        });
}

void CDLG_LineScanDefects::ShowList(DefectList list, const FileState& file) {
    m_table.ForgetDefects();
    m_edit.ClearDefect();
    m_borrowed->Show(std::move(list.Scan));
    KeepWork(file, {});
    m_setup.InspectionName = Scan().NameIn(FilePath());
    RememberFolderOf(FilePath());
    TakeScan();
    show();
    TellIfNewer(this, File(), list.Code);
}

void CDLG_LineScanDefects::AskAndSave(std::function<void()> saved) {
    FileDialogOptions options = DefectListOptions(m_setup);
    options.OpenedFile = File();
    if (const auto path = ShowSaveFileDialog(this, options))
        Save(*path, std::move(saved));
}

void CDLG_LineScanDefects::Save(const QString& path, std::function<void()> saved) {
    RememberFolderOf(path);
    m_work.Start(
        this, {.File = path},
        [path, kind = m_setup.Kind, &scan = Scan()](JobContext& job) {
            return SaveDefectList(path, kind, scan, job);
        },
        [this, path, saved](std::future<ScanSaved>& outcome) {
            const ScanSaved result = Settled(this, outcome.get());
            if (result.Code == ResultCode::Ok) {
                KeepWork(FileState(path), Evaluation());
                SetTexts();
            }
            TellScanSaved(this, path, result);
            if (saved && result.IsWhole())
                saved();
        });
}

void CDLG_LineScanDefects::Print() {
    PrintReport(this, [this](CPrinter& report) {
        WriteDefectReport(m_view, m_setup.InspectionName, m_setup.ReportParts(), m_table.Columns(),
                          report);
    });
}
