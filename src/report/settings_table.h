#pragma once

#include "report/printer.h"

/// One cell of a table of channel settings: a bold heading, or the room that it would take, and
/// lines below it.
struct SettingsCell {
    int Row = 0, Column = 0;
    QString Heading;
    QStringList Lines;
};

/// A table with these cells filled in.
void AddSettingsTable(CPrinter& printer, const TableShape& shape,
                      const std::vector<SettingsCell>& cells);

/// "Gain=40 dB": the label is a text number.
QString SettingLine(int labelText, const QString& value);

/// The number with at most this many decimals, without the zeros at its end.
QString TrimmedNumber(double value, int decimals);

/// A DAC curve's distance from the recorded one, with its sign; "Off" for none.
QString CurveOffsetText(int db);
