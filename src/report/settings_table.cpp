#include "report/settings_table.h"

#include "foundation/language.h"

static QString Heading(int row, int column) {
    static constexpr Text RowTexts[][2] = {{Text::General, Text::Pulser},
                                           {Text::GateA, Text::Receiver},
                                           {Text::GateB, Text::Alarms},
                                           {Text::DacPage, Text::MeasurePage}};
    if (column % 2 != 0)
        return {};
    const QString text = LangText(RowTexts[row][column / 2]);
    return row == 3 && column == 0 ? text + u'/' + LangText(Text::Dgs) : text;
}

void AddSettingsTable(CPrinter& printer, const TableShape& shape,
                      const std::vector<SettingsLine>& lines) {
    constexpr int Cells = 16;
    printer.BeginTable(shape);
    for (int cell = 0; cell < Cells; ++cell) {
        const int row = cell / 4, column = cell % 4;
        printer.SelectCell(row, column);
        printer.SetAlignment(ReportAlign::Left);
        printer.SetFontSize(10);
        printer.SetFontStyle(BoldFont);
        if (const QString heading = Heading(row, column); heading.isEmpty())
            printer.NewLine(); // the lines begin beside those of the column with the heading
        else
            printer.AddText(heading + u':');
        printer.NewLine();
        printer.SetFontStyle(PlainFont);
        printer.SetFontSize(9);
        for (const SettingsLine& line : lines) {
            if (line.Row != row || line.Column != column)
                continue;
            printer.AddText(line.Text);
            printer.NewLine();
        }
    }
    printer.EndTable();
}

QString SettingText(Text labelText, const QString& value) {
    return LangText(labelText) + u'=' + value;
}

QString CurveOffsetText(int db) {
    return db == 0 ? LangText(Text::Off) : QString::asprintf("%+d ", db) + LangText(Text::Decibel);
}
