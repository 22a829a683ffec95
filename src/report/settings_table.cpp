#include "report/settings_table.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "model/channel/pulrec.h"
#include "model/instrument.h"

QString SettingsHeading(int group) {
    static constexpr Text Headings[] = {Text::General,  Text::Pulser,     Text::GateA,
                                        Text::Receiver, Text::GateB,      Text::Alarms,
                                        Text::DacPage,  Text::MeasurePage};
    const QString text = LangText(Headings[group]);
    return (Headings[group] == Text::DacPage ? text + u'/' + LangText(Text::Dgs) : text) + u':';
}

void AddSettingsTable(CPrinter& printer, const std::vector<double>& columnWidths,
                      ReportAlign position, const std::vector<SettingsLine>& lines) {
    constexpr int Cells = 16;
    // Cells don't grow, and the last ones may have the most lines.
    printer.BeginTable({columnWidths, {20, 19, 18, 23}, position});
    for (int cell = 0; cell < Cells; ++cell) {
        const int row = cell / 4, column = cell % 4;
        printer.SelectCell(row, column);
        printer.SetAlignment(ReportAlign::Left);
        printer.SetFontSize(10);
        printer.SetFontStyle(BoldFont);
        if (column % 2 != 0)
            printer.NewLine(); // the lines begin beside those of the column with the heading
        else
            printer.AddText(SettingsHeading(cell / 2));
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

QString GateGainText(const CPulrec& channel, Param gain) {
    const bool on =
        channel.HasGateGain(gain == Param::AGain ? CPulrec::BitGateA : CPulrec::BitGateB);
    return on ? channel.At(gain).GetValueText() : LangText(Text::Off);
}

std::vector<SettingRow> InterfaceGateRows(const CPulrec& channel) {
    if (!channel.FollowsInterfaceEcho())
        return {};
    const QString times =
        channel.At(Param::IEStart).FormatValue() + u'-' + channel.At(Param::IEEnd).GetValueText();
    return {{Text::IeGate, times},
            {Text::IeThreshold, channel.At(Param::IEThreshold).GetValueText()}};
}

std::vector<SettingRow> PieceRows(const CPulrec& channel) {
    std::vector<SettingRow> rows;
    if (channel.GetParamInt(Param::Angle) == 0)
        return rows;
    if (channel.GetParamInt(Param::UseThickness) != 0)
        rows.push_back({Text::Thickness, channel.At(Param::Thickness).GetValueText()});
    if (channel.GetParamInt(Param::UseDiameter) != 0)
        rows.push_back({Text::Diameter, channel.At(Param::Diameter).GetValueText()});
    return rows;
}

std::vector<SettingRow> CurveOffsetRows(const CPulrec& channel) {
    const DacMode mode = channel.GetDacMode();
    if (mode != DacMode::Curve && mode != DacMode::Recording)
        return {};
    const CurveState& curves = channel.Curves;
    const auto decibels = [](const QString& number) {
        return number + u' ' + LangText(Text::Decibel);
    };
    if (channel.HasDbmm())
        return {{Text::DacOffset, decibels(QString::number(double(curves.DacOffset), 'f', 1))}};
    if (!curves.DACLock)
        return {};
    const QString raised = TrimmedNumber(double(-curves.DACLockOffsetGain), 1);
    return {{Text::DacLock, decibels(curves.DACLockOffsetGain < 0 ? u'+' + raised : raised)}};
}

QString ReceiverBandText(const CPulrec& channel) {
    if (channel.GetParamInt(Param::Filter) == 0)
        return channel.At(Param::Frequency).GetValueText();
    // With the decimals of the instrument that made the recording, whatever is connected now.
    return channel.At(Param::LowCut).FormatValue() + u'-' +
           channel.At(Param::HighCut).FormatValue() + u' ' + LangText(Text::Megahertz);
}
