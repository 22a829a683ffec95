#include "report/settings_table.h"

#include "foundation/language.h"

void AddSettingsTable(CPrinter& printer, const TableShape& shape,
                      const std::vector<SettingsCell>& cells) {
    printer.BeginTable(shape);
    for (const SettingsCell& cell : cells) {
        printer.SelectCell(cell.Row, cell.Column);
        printer.SetAlignment(ReportAlign::Left);
        printer.SetFontSize(10);
        printer.SetFontStyle(BoldFont);
        if (cell.Heading.isEmpty())
            printer.NewLine();
        else
            printer.AddText(cell.Heading + u':');
        printer.NewLine();
        printer.SetFontStyle(PlainFont);
        printer.SetFontSize(9);
        for (const QString& line : cell.Lines) {
            printer.AddText(line);
            printer.NewLine();
        }
    }
    printer.EndTable();
}

QString SettingLine(int labelText, const QString& value) {
    return LangText(labelText) + u'=' + value;
}

QString TrimmedNumber(double value, int decimals) {
    QString text = QString::number(value, 'f', decimals);
    if (text.contains(u'.')) {
        while (text.endsWith(u'0'))
            text.chop(1);
        if (text.endsWith(u'.'))
            text.chop(1);
    }
    return text;
}

QString CurveOffsetText(int db) {
    return db == 0 ? LangText(83) : QString::asprintf("%+d ", db) + LangText(23);
}
