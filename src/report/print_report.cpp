#include "report/print_report.h"

#include "foundation/language.h"
#include "foundation/registry.h"
#include "model/preferences.h"
#include "platform/paths.h"
#include "report/print_dialogs.h"
#include "report/printer.h"
#include "report/printer_choice.h"
#include "ui/display_services.h"
#include "ui/file_dialog.h"
#include "ui/message_box.h"
#include "ui/unattended.h"

#include <QDir>
#include <QFileInfo>
#include <QPrinter>
#include <QPrinterInfo>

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
    if (folder.isEmpty() || !QDir(folder).exists())
        folder = Paths::ResultsRoot();
    const auto path = ShowSaveFileDialog(
        window, {.Folder = folder,
                 .Kinds = {kind},
                 .Prefix = kind.Extension.toUpper(),
                 .Title = QStringLiteral("Pelvista ") + LangText(Text::SelectFile)});
    if (path && !Provide<Unattended>::Current()) {
        key.Create();
        key.WriteString(FolderValue, QFileInfo(*path).absolutePath());
    }
    return path;
}

namespace {
struct ReportFile {
    FileKind Kind;
    ResultCode (CPrinter::*Save)(const QString&) const;
    Text SuccessText;
};
} // namespace

static bool SaveReport(QWidget* window, const ReportFile& file, const ReportBuilder& build) {
    const auto path = AskForFile(window, file.Kind);
    if (!path)
        return false;
    const auto save = [&] {
        const WaitCursor wait;
        CPrinter report;
        build(report);
        return (report.*file.Save)(*path);
    };
    return TellSaved(window, *path, save(), file.SuccessText);
}

static bool PrintOn(const QString& name, const ReportBuilder& build) {
    const WaitCursor wait;
    CPrinter report;
    build(report);
    QPrinter printer(QPrinterInfo::printerInfo(name), QPrinter::HighResolution);
    printer.setDocName(QStringLiteral("Pelvista"));
    return printer.isValid() && report.Print(printer) && printer.printerState() != QPrinter::Error;
}

bool SaveReportAsPdf(QWidget* window, const ReportBuilder& build) {
    return SaveReport(window,
                      {{LangText(Text::PdfFile), QStringLiteral("pdf")},
                       &CPrinter::ExportToPdf,
                       Text::PdfReportSaved},
                      build);
}

bool PrintOnChosenPrinter(QWidget* window, const ReportBuilder& build) {
    const QString printer = ChosenPrinter();
    if (printer.isEmpty())
        return SaveReportAsPdf(window, build);
    const bool printed = PrintOn(printer, build);
    if (!printed)
        TellFailure(window, LangText(Text::ReportNotPrinted), {},
                    LangText(Text::PrinterRefused).arg(printer));
    return printed;
}

bool PrintReport(QWidget* window, const ReportBuilder& build) {
    CDLG_PrintTypeSel output(window);
    output.DoModal();
    switch (output.Choice) {
    case CDLG_PrintTypeSel::Printer:
        return PrintOnChosenPrinter(window, build);
    case CDLG_PrintTypeSel::Word:
        return SaveReport(window,
                          {{LangText(Text::WordDocument), QStringLiteral("doc")},
                           &CPrinter::ExportToWord,
                           Text::WordReportSaved},
                          build);
    case CDLG_PrintTypeSel::Nowhere:
        break;
    }
    return false;
}
