#include "views/strips/output/strip_report.h"

#include "foundation/language.h"
#include "foundation/value_texts.h"
#include "report/printer.h"
#include "views/strips/output/color_legend.h"

namespace {

QString ChannelsOfMask(uint32_t mask) {
    QStringList channels;
    for (int channel = 1; mask != 0; ++channel, mask >>= 1)
        if (mask & 1)
            channels << QString::number(channel);
    return channels.join(QStringLiteral(", "));
}

class StripReportWriter : public StripReportSections {
public:
    using StripReportSections::StripReportSections;

    void AddGeneral(const QString& path) {
        AddRecording();
        AddLine(LangText(Text::NumberOfStrips).arg(m_inspection.Strips.size()));
        AddSignatures(path);
        m_printer.NewLine();
    }

    void AddStrip(int index, const StripReportInput& input) {
        const Strip& strip = m_inspection.Strips[size_t(index)];
        AddSetup(strip);
        AddSettings(strip);
        if (index < std::ssize(input.AScans))
            AddShownAScan(strip, input.AScans[size_t(index)]);
        AddPieces(RenderPieces(index, LayoutOnPaper(input.Vertical)), input.Vertical,
                  CreateColorScaleBitmap(strip, m_inspection.Coloring));
        AddMeasurement(strip);
    }

    void AddOptions(bool vertical) {
        m_printer.BeginTable({.ColumnWidths = {170}, .RowHeights = {20}}); // never parted
        AddHeading(LangText(Text::MultiStripData));
        const bool flipped = m_inspection.Flip && !vertical;
        const bool overDac = std::ranges::any_of(m_inspection.Strips, [&](const Strip& strip) {
            return m_inspection.Coloring.IsOverDac(strip);
        });
        for (const auto& [label, on] :
             {std::pair(flipped ? Text::FlipHorizontal : Text::Flip, flipped),
              std::pair(Text::AlignMarkers, m_inspection.AlignsMarkers()),
              std::pair(Text::NormalizeToDac, overDac)})
            AddLine(LangText(label) + QStringLiteral(" = ") + OnOrOff(on));
        m_printer.EndTable();
    }

    void AddDefects() {
        const DefectMap& defects = m_inspection.Defects;
        if (defects.empty())
            return;
        m_printer.NewPage();
        AddHeading(LangText(Text::Defects));
        // The settings above are those of now.
        if (m_inspection.LastSearch.Settings != m_inspection.SearchSettings())
            for (const QString& line : m_inspection.LastSearch.SettingsTexts())
                AddLine(line);
        m_printer.BeginTable(
            {.ColumnWidths = {60, 60}, .RowHeights = std::vector((defects.size() + 1) / 2, 25.0)});
        for (int i = 0; const auto& [id, defect] : defects) {
            m_printer.SelectCell(i / 2, i % 2);
            ++i;
            SetStyle(ReportAlign::Left, 10, PlainFont);
            AddLine(QStringLiteral("ID = %1").arg(id));
            AddLine(LangText(Text::DefectStartX) + QStringLiteral(" = ") + Length(defect.Start));
            AddLine(LangText(Text::DefectEndX) + QStringLiteral(" = ") + Length(defect.End));
            AddLine(LangText(Text::Status) + QStringLiteral(" = ") + StatusText(defect.Status));
            m_printer.AddText(
                LangText(Text::AffectedStrips).arg(ChannelsOfMask(defect.ChannelMask)));
        }
        m_printer.EndTable();
    }

    void AddSegments() {
        bool first = true;
        for (const int index : m_inspection.VisibleStrips()) {
            const Strip& strip = m_inspection.Strips[size_t(index)];
            if (!strip.Segments.HasUserSegments())
                continue;
            m_printer.NewPage();
            if (std::exchange(first, false)) {
                AddHeading(LangText(Text::SegmentSettings), 14);
                m_printer.NewLine();
            }
            AddHeading(LangText(Text::NumberedStrip).arg(strip.Entry().Channel));
            AddSegmentTables(strip.Segments, m_inspection.Imperial);
        }
    }

private:
    /// The strips of a multi-A-scan or an FDB scan are those of one probe.
    bool HasProbeOffsets() const {
        return !m_inspection.Wide && m_inspection.NamesItsStrips() &&
               m_inspection.Strips.size() > 1;
    }
    void AddSetup(const Strip& strip) {
        AddHeading(LangText(Text::SetupOfStrip).arg(strip.Entry().Channel), 10);
        QStringList cells = {LangText(Text::StripType) + QStringLiteral(": ") +
                             LangText(StripTypeName(strip.Type()))};
        if (strip.Type() == StripType::Tofd)
            cells << LangText(Text::TofdBase) + QStringLiteral(": ") +
                         SpacedLength(strip.Entry().TofdBase, m_inspection.Imperial);
        cells << LangText(Text::StandardLevel) + QStringLiteral(": ") +
                     OnOrOff(strip.Settings().HasStandardLevel());
        if (HasProbeOffsets())
            cells << Labelled(Text::Offset,
                              SpacedLength(strip.Entry().Offset, m_inspection.Imperial));
        AddCells(cells, 5, ReportAlign::Left);
    }
};

} // namespace

void WriteStripReport(const StripInspection& inspection, const StripReportInput& input,
                      CPrinter& printer) {
    StripReportWriter report(inspection, printer);
    report.AddTitle(Text::InspectionReport, LangText(Text::MultiStripInspection));
    report.AddGeneral(input.Path);
    for (bool first = true; const int strip : inspection.VisibleStrips()) {
        if (!std::exchange(first, false))
            printer.NewPage();
        report.AddStrip(strip, input);
    }
    report.AddOptions(input.Vertical);
    report.AddDefects();
    report.AddSegments();
}
