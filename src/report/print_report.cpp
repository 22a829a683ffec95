#include "report/print_report.h"

#include "foundation/language.h"
#include "foundation/registry.h"
#include "model/preferences.h"
#include "report/cups.h"
#include "report/print_dialogs.h"
#include "report/printer.h"
#include "report/printer_choice.h"
#include "ui/display_services.h"
#include "ui/file_dialog.h"
#include "ui/message_box.h"
#include "ui/progress.h"

#include <QFileInfo>

bool TellSaved(QWidget* window, const QString& path, ResultCode result, Text successText) {
    if (result == ResultCode::Ok)
        ModalMessageBox(window, LangText(successText), MessageIcon::Information);
    else
        TellFailure(window, LangText(Text::FileNotSaved), path, result);
    return result == ResultCode::Ok;
}

/// Opens in the folder that a report was last saved in.
static std::optional<QString> AskForFile(QWidget* window, const FileKind& kind) {
    static const QString FolderValue = QStringLiteral("ReportFolder");
    CRegistry key(GetAppPreferences().RegistryPath);
    QString folder;
    key.ReadString(FolderValue, folder);
    const auto path = ShowSaveFileDialog(
        window, {.Folder = folder,
                 .Kinds = {kind},
                 .Prefix = kind.Extension.toUpper(),
                 .Title = QStringLiteral("Pelvista ") + LangText(Text::SelectFile)});
    if (path) {
        key.Create();
        key.WriteString(FolderValue, QFileInfo(*path).absolutePath());
    }
    return path;
}

namespace {
struct ReportFile {
    FileKind Kind;
    FileWriter (CPrinter::*Export)() const;
    Text SuccessText;
};
} // namespace

static void Fill(CPrinter& report, const ReportBuilder& build) {
    const WaitCursor wait;
    build(report);
}

static void SaveReport(QWidget* window, const ReportFile& file, const CPrinter& report) {
    const auto path = AskForFile(window, file.Kind);
    if (!path)
        return;
    const FileWriter bytes = [&] {
        const WaitCursor wait;
        return (report.*file.Export)();
    }();
    const bool isEmpty = bytes.Bytes().isEmpty();
    TellSaved(window, *path, isEmpty ? ResultCode::NotSupported : SaverOf(window)(bytes, *path),
              file.SuccessText);
}

static void PrintOrSaveAsPdf(QWidget* window, const CPrinter& report) {
    const auto printer = ChosenPrinter(window);
    if (!printer)
        return;
    if (printer->isEmpty())
        return SaveReport(window,
                          {{LangText(Text::PdfFile), QStringLiteral("pdf")},
                           &CPrinter::ExportToPdf,
                           Text::PdfReportSaved},
                          report);
    QByteArray pdf = [&] {
        const WaitCursor wait;
        return report.ExportToPdf().Bytes();
    }();
    if (RunCups(window, QStringLiteral("lp"),
                {QStringLiteral("-d"), *printer, QStringLiteral("-t"), QStringLiteral("Pelvista")},
                pdf) == ResultCode::SystemError)
        TellFailure(window, LangText(Text::ReportNotPrinted), {},
                    LangText(Text::PrinterRefused).arg(*printer));
}

void PrintOnChosenPrinter(QWidget* window, const ReportBuilder& build) {
    CPrinter report;
    Fill(report, build);
    PrintOrSaveAsPdf(window, report);
}

void PrintReport(QWidget* window, const ReportBuilder& build) {
    CPrinter report;
    Fill(report, build);
    CDLG_PrintTypeSel output(window);
    output.DoModal();
    switch (output.Choice) {
    case CDLG_PrintTypeSel::Printer:
        return PrintOrSaveAsPdf(window, report);
    case CDLG_PrintTypeSel::Word:
        return SaveReport(window,
                          {{LangText(Text::WordDocument), QStringLiteral("doc")},
                           &CPrinter::ExportToWord,
                           Text::WordReportSaved},
                          report);
    case CDLG_PrintTypeSel::Nowhere:
        break;
    }
}
