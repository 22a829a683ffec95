#include "setup/two_channels/setup_report.h"

#include "ascan/ctl_ascan_z8m1.h"
#include "foundation/language.h"
#include "model/channel/channel_list.h"
#include "model/channel/strip_type.h"
#include "report/printer.h"
#include "report/printer_choice.h"
#include "report/report_writer.h"
#include "report/settings_report.h"

namespace {

class SetupReportWriter : public ReportWriter {
public:
    SetupReportWriter(const ChannelsSettingsManager& list, CPrinter& printer)
        : ReportWriter(printer), m_list(list) {}

    void PrintReportHeader() {
        SetStyle(ReportAlign::Left, 14, BoldFont | UnderlinedFont);
        AddLine(LangText(Text::GeneralSettings));
        SetStyle(ReportAlign::Left, 10, PlainFont);
        AddLine(Labelled(Text::FiringModeInReport,
                         LangText(m_list.FiresInParallel() ? Text::Parallel : Text::Sequential)));
        m_printer.NewLine();
        SetStyle(ReportAlign::Left, 8, PlainFont);
        for (const QString& line : SignatureLines())
            AddLine(line);
        m_printer.NewLine();
        SetStyle(ReportAlign::Left, 7, ItalicFont);
        if (m_list.SetupFile.Loaded)
            AddLine(LangText(Text::OpenFileNameLabel) + u' ' + m_list.SetupFile.Path);
        m_printer.NewLine();
    }

    void PrintChannelSection(const CChannelSettingsEntry& entry, bool isReference,
                             const CCTL_AScanZ8M1& shown) {
        SetStyle(ReportAlign::Centre, 12, BoldFont | UnderlinedFont);
        AddLine(LangText(Text::SettingsOfChannel).arg(entry.Channel));
        m_printer.NewLine();
        AddCells(CellsOf(entry, isReference), 7, ReportAlign::Centre);
        if (!entry.FilePath.isEmpty() && !m_list.SetupFile.Loaded) { // a cell would cut it off
            SetStyle(ReportAlign::Left, 10, PlainFont);
            AddLine(Labelled(Text::FilePath, entry.FilePath));
            m_printer.NewLine();
        }
        WriteSettingsReport(*entry.Settings, m_printer);
        if (!shown.Drawing.Trace.empty())
            m_printer.AddPicture(DrawForPaper(shown, AScanPixels), AScanSize, ReportAlign::Centre);
    }

private:
    static QStringList CellsOf(const CChannelSettingsEntry& entry, bool isReference) {
        const bool inches = entry.Settings->InInches();
        const auto type = StripType(entry.StripType);
        QStringList cells = {Labelled(Text::StripType, LangText(StripTypeName(type)))};
        if (type == StripType::Tofd)
            cells << Labelled(Text::TofdBase, SpacedLength(entry.TofdBase, inches));
        if (!isReference)
            cells << Labelled(Text::Offset, SpacedLength(entry.Offset, inches));
        return cells;
    }

    const ChannelsSettingsManager& m_list;
};

} // namespace

void WriteSetupReport(const ChannelsSettingsManager& list,
                      const std::map<int, const CCTL_AScanZ8M1*>& ascans, CPrinter& printer) {
    printer.SetPageSetup({.Letter = ReportPaperLetter(), .Margins = ReportWriter::Margins});
    SetupReportWriter report(list, printer);
    report.AddTitle(Text::InspectionReport, LangText(Text::MultiChannelSettings));
    report.PrintReportHeader();
    for (bool first = true; const CChannelSettingsEntry* entry : list.CollectActiveChannels()) {
        if (!first)
            printer.NewPage();
        report.PrintChannelSection(*entry, std::exchange(first, false), *ascans.at(entry->Channel));
    }
}
