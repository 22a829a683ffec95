#include "views/scan/defects/defect_export.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "report/excel_sheet.h"
#include "report/print_report.h"
#include "ui/file_dialog.h"
#include "ui/message_box.h"
#include "ui/progress.h"

static const QString BetweenSearchTexts = QStringLiteral("; ");

ResultCode ExportDefectsToExcel(const QString& path, const DefectMap& defects,
                                const DefectColumns& columns, const QStringList& search,
                                const FileSaver& save) {
    ExcelSheet sheet(QStringLiteral("Map Data"));
    sheet.SetCell(0, 0, QStringLiteral("Pelvista"));
    sheet.SetCell(0, 1, LangText(Text::DefectsTitle));
    if (!search.empty())
        sheet.SetCell(0, 2, search.join(BetweenSearchTexts));
    for (int i = 0; const DefectColumn& column : columns) {
        int row = 1;
        sheet.SetCell(row, i, column.HeadingWithUnit());
        for (const auto& [id, defect] : defects)
            sheet.SetNumber(++row, i, column.Value(defect)); // all but the status are some
        ++i;
    }
    return sheet.Save(path, save);
}

ResultCode ExportDefectsToText(const QString& path, const DefectMap& defects,
                               const DefectColumns& columns, const QStringList& search,
                               const FileSaver& save) {
    constexpr int IdWidth = 15, ValueWidth = 30;
    const QString lineBreak = QStringLiteral("\r\n");
    QString text;
    for (const DefectColumn& column : columns)
        text += column.HeadingWithUnit()
                    .replace(u'Δ', QStringLiteral("Delta "))
                    .leftJustified(column.Holds == DefectColumn::Id ? IdWidth : ValueWidth);
    text += lineBreak + search.join(BetweenSearchTexts);
    for (const auto& [id, defect] : defects) {
        text += lineBreak;
        for (const DefectColumn& column : columns)
            text += column.Value(defect).leftJustified(
                column.Holds == DefectColumn::Id ? IdWidth : ValueWidth);
    }
    FileWriter file;
    file.WriteBytes(text.toUtf8());
    return save(file, path);
}

void ExportDefects(QWidget* window, const QString& folder, const DefectMap& defects,
                   const DefectColumns& columns, const QStringList& search) {
    const FileKind sheet = {QStringLiteral("Excel"), QStringLiteral("xls")};
    const FileKind text = {QStringLiteral("Text"), QStringLiteral("txt")};
    const auto path = ShowSaveFileDialog(window, {.Folder = folder, .Kinds = {sheet, text}});
    if (!path)
        return;
    if (GetFileExtension(*path).compare(text.Extension, Qt::CaseInsensitive) != 0)
        TellSaved(window, *path,
                  ExportDefectsToExcel(*path, defects, columns, search, SaverOf(window)),
                  Text::ExcelFileSaved);
    else // nothing is told of a success
        TellFailure(window, LangText(Text::FileNotSaved), *path,
                    ExportDefectsToText(*path, defects, columns, search, SaverOf(window)));
}
