#pragma once

#include "model/channel/param_id.h"
#include "report/printer.h"
#include "report/settings_report.h"

class CPulrec;
enum class Text : int;

/// A line in the table of a channel's settings. The table has four rows and columns; a column
/// with a heading and one without stand side by side for each group.
struct SettingsLine {
    int Row, Column;
    QString Text;
};

/// Of the groups 0 to 7: general, pulser, gate A, receiver, gate B, alarms, curves, measuring.
QString SettingsHeading(int group);

/// The lines of a cell stand in the order in which they come.
void AddSettingsTable(CPrinter& printer, const std::vector<double>& columnWidths,
                      ReportAlign position, const std::vector<SettingsLine>& lines);

/// "Gain=40 dB": the label is a text number.
QString SettingText(Text labelText, const QString& value);

/// A DAC curve's distance from the recorded one, with its sign; "Off" for none.
QString CurveOffsetText(int db);

/// The gain of gate A or B; "Off" while it has none of its own.
QString GateGainText(const CPulrec& channel, Param gain);

/// Where depths begin while that is each A-scan's surface, not the probe delay.
std::vector<SettingRow> InterfaceGateRows(const CPulrec& channel);

/// Thickness and diameter of the test piece, as far as an angle probe's depths follow from them.
std::vector<SettingRow> PieceRows(const CPulrec& channel);

/// By how many decibels the DAC curve was moved: against the gain that it is locked to, or as a
/// whole where it falls by so much a millimetre. Nothing for other curves.
std::vector<SettingRow> CurveOffsetRows(const CPulrec& channel);

/// What the receiver lets through: the filter's two cuts while it is on, else its own band.
QString ReceiverBandText(const CPulrec& channel);
