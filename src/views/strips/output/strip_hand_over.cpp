#include "views/strips/output/strip_hand_over.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "foundation/value_texts.h"
#include "report/report_writer.h"
#include "views/strips/strip_tofd_display.h"

/// A file of the other view has no other place for it.
static QString NameOf(const StripInspection& inspection, const Strip& strip, float zero) {
    QStringList parts = {Labelled(Text::ChannelHeading, QString::number(strip.Entry().Channel))};
    if (zero != 0)
        parts << LangText(Text::PositionsCountFrom)
                     .arg(SpacedLength(double(zero), inspection.Imperial));
    if (!inspection.InspectionDate.isEmpty())
        parts << inspection.InspectionDate;
    return parts.join(QStringLiteral(" - "));
}

CScanPPInput PrepareViewParams(const StripInspection& inspection, const Strip& strip,
                               const QString& path) {
    const CPulrec* recorded = inspection.AsLoadedSettings(strip);
    if (recorded && recorded->GetDisplayWindow() != strip.Settings().GetDisplayWindow())
        recorded = nullptr; // they would give the A-scans of a moved window wrong depths
    const TofdDisplay display = DisplayOf(strip.Tofd);
    CScanPPInput input = {.Channel = recorded ? recorded : &strip.Settings(),
                          .BaseSettings = &strip.Settings(),
                          .Imperial = inspection.Imperial,
                          .Length = inspection.ScanLength.GetValue(),
                          .Spacing = inspection.Step,
                          .InspectionName = inspection.EncoderName,
                          .Segments = &strip.Segments,
                          .Start = strip.PositionOf(0),
                          .Pictures = inspection.Pictures,
                          .Coloring = inspection.Coloring.Colors,
                          .Separation = strip.Entry().TofdBase,
                          .TofdPalette = int16_t(display.Palette),
                          .TofdLogic = int16_t(display.Logic),
                          .TofdContrast = int16_t(display.Contrast),
                          .InspectionPath = path};
    input.ScanName = NameOf(inspection, strip, input.Zero());
    input.Pictures.Before = RoundToInt(input.Lead() / input.Spacing);
    if (inspection.TimeBased) {
        input.ScanTime = int16_t(inspection.ScanTime.GetValue());
        input.StartDelay = int16_t(inspection.TimeOut.GetValue());
    }
    if (!strip.Window().LiesInside(strip.Columns->SampleCount()))
        input.Copies = std::make_shared<TraceStore>(
            TraceStore::Layout{strip.SampleCount(), strip.Settings().GetTOFAccuracy() != 0},
            size_t(strip.Count()));
    for (int column = 0; column < strip.Count(); ++column) {
        TraceRecord traces = strip.Traces(column);
        if (input.Copies && input.Copies->Set(size_t(column), traces))
            traces = (*input.Copies)[size_t(column)];
        input.AScans.push_back(traces);
    }
    return input;
}
