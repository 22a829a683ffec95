#include "report/channel_report.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "model/channel/dgs_data.h"
#include "model/channel/pulrec.h"
#include "report/printer_choice.h"
#include "report/settings_table.h"

static constexpr double PictureWidth = 150; // mm
static constexpr double TraceHeight = 30;

static bool ShowsSpectrum(const CPulrec& channel) {
    return channel.GetDisplayMode() == DisplayMode::Spectrum;
}

static bool HasDacCurves(const CPulrec& channel) {
    const DacMode mode = channel.GetDacMode();
    return RatesAgainstCurve(mode);
}

/// As high as its proportions make it at this width.
static QSizeF SizeAtWidth(const QImage& picture, double width) {
    return {width, picture.isNull() ? 0 : width * picture.height() / picture.width()};
}

static QSizeF SizeAtHeight(const QImage& picture, double height) {
    return {picture.isNull() ? 0 : height * picture.width() / picture.height(), height};
}

// --- Pictures

/// A blank that is to be seen stands at its end: a text in another size loses those before it.
static void AddSubscript(CPrinter& printer, const QString& text, float size) {
    printer.SetFontSize(size);
    printer.AddText(text);
    printer.SetFontSize(12);
}

/// What the markers on the spectrum measure.
static void AddFrequencies(const CPulrec& channel, CPrinter& printer) {
    const float f1 = channel.FftMarkers[0].Frequency;
    const float f2 = channel.FftMarkers[1].Frequency;
    const float fM = channel.FftMarkers[2].Frequency;
    const auto name = [&](const char* letter, const char* subscript) {
        printer.AddText(QString::fromLatin1(letter));
        AddSubscript(printer, QString::fromLatin1(subscript), 6);
    };
    const auto value = [&](float frequency) {
        printer.AddText(QStringLiteral("= ") + TrimmedNumber(double(frequency), 2) + u' ' +
                        LangText(Text::Megahertz));
    };
    enum Measure { Peak, SingleMarker, Difference, BandEdges };

    printer.SetFontSize(12);
    printer.SetFontStyle(BoldFont);
    printer.SetAlignment(ReportAlign::Left);
    printer.AddText(LangText(Text::MeasurementHeading) + QStringLiteral(": "));
    printer.SetFontStyle(PlainFont);
    switch (channel.FftMeasure()) {
    case Peak:
        name("f", "M ");
        value(fM);
        break;
    case SingleMarker:
        name("f", "1 ");
        value(f1);
        break;
    case Difference:
        name("f", "2");
        name("-f", "1 ");
        value(f2 - f1);
        break;
    case BandEdges:
        name("f", "M ");
        value(fM);
        for (const auto& [frequency, subscript] : {std::pair(f1, "1 "), std::pair(f2, "2 ")}) {
            if (frequency > -0.001F) {
                name(", f", subscript);
                value(frequency);
            }
        }
        break;
    default:
        break;
    }
}

/// The distance at another velocity than the channel's. The readouts have a "Δs" as well, at that
/// one.
static void AddVelocity(const CPulrec& channel, CPrinter& printer,
                        const ChannelReportParts& parts) {
    const auto velocity = double(parts.Velocity);
    printer.SetFontSize(12);
    printer.SetFontStyle(PlainFont);
    printer.SetAlignment(ReportAlign::Left);
    printer.AddText(LangText(Text::Velocity));
    AddSubscript(printer, QStringLiteral("1 "), 8);
    printer.AddText(
        QStringLiteral("= ") +
        (channel.InInches()
             ? TrimmedNumber(velocity, 1) + u' ' + LangText(Text::InchesPerMs)
             : QString::number(velocity, 'f', 0) + u' ' + LangText(Text::MetresPerSecond)));
    printer.NewLine();
    printer.AddText(QStringLiteral("Δs"));
    AddSubscript(printer, QStringLiteral("1 "), 8);
    printer.AddText(QStringLiteral("= ") + parts.DeltaS);
}

static void AddPictures(const CPulrec& channel, CPrinter& printer,
                        const ChannelReportParts& parts) {
    const bool spectrum = ShowsSpectrum(channel);
    const bool measured = spectrum && channel.FftMeasure() >= 0;
    const QSizeF size = SizeAtWidth(parts.AScan, PictureWidth);
    const QSizeF scale = SizeAtHeight(parts.Scale, size.height());
    const double row = size.height() + 2;

    TableShape shape{{PictureWidth, scale.width()}, {row}, ReportAlign::Centre};
    const bool withMeasurement = spectrum || parts.Velocity >= 0;
    if (withMeasurement) // a line or two, or the trace's picture
        shape.RowHeights = {measured ? row + 6 : row, parts.Trace.isNull() ? 15 : TraceHeight + 6};
    if (spectrum)
        shape.RowHeights.push_back(row);
    printer.BeginTable(shape);
    printer.AddPicture(parts.AScan, size, ReportAlign::Centre);
    if (!parts.Scale.isNull()) {
        printer.SelectCell(0, 1);
        printer.AddPicture(parts.Scale, scale, ReportAlign::Centre);
    }
    if (spectrum && !parts.SecondAScan.isNull()) {
        printer.SelectCell(2, 0);
        printer.AddPicture(parts.SecondAScan, SizeAtWidth(parts.SecondAScan, PictureWidth),
                           ReportAlign::Centre);
    }
    printer.SelectCell(1, 0);
    if (measured)
        AddFrequencies(channel, printer);
    if (spectrum && !parts.Trace.isNull()) {
        printer.NewLine();
        printer.AddPicture(parts.Trace, SizeAtHeight(parts.Trace, TraceHeight), ReportAlign::Right);
    }
    if (withMeasurement && !spectrum)
        AddVelocity(channel, printer, parts);
    printer.EndTable();
}

// --- Readouts

static std::vector<std::vector<ReadoutKind>> ReadoutColumns(const CPulrec& channel) {
    using enum ReadoutKind;
    const bool gateA = channel.GetParamInt(Param::aSwitch) != 0;
    const bool gateB = channel.GetParamInt(Param::bSwitch) != 0;
    const bool curve = HasDacCurves(channel);
    std::vector<std::vector<ReadoutKind>> columns;
    if (gateA)
        columns.push_back({TimeA, SoundPathA, DepthA, SurfaceDistanceA, LevelA, HeightA});
    if (gateA && curve)
        columns.back().push_back(CurveLevelA);
    if (gateB)
        columns.push_back({TimeB, SoundPathB, DepthB, SurfaceDistanceB, LevelB, HeightB});
    if (gateB && curve)
        columns.back().push_back(CurveLevelB);
    if (gateA && gateB)
        columns.push_back(
            {TimeBetween, SoundPathBetween, DepthBetween, SurfaceDistanceBetween, LevelBetween});
    return columns;
}

static void AddReadouts(const CPulrec& channel, CPrinter& printer) {
    const auto columns = ReadoutColumns(channel);
    if (columns.empty())
        return;
    const QStringList& labels = channel.At(Param::MeasValue).Items();
    printer.SetFontSize(11);
    printer.BeginTable({std::vector<double>(columns.size(), 50), {35}});
    for (size_t column = 0; column < columns.size(); ++column) {
        printer.SelectCell(0, int(column));
        printer.SetAlignment(ReportAlign::Left);
        printer.SetFontStyle(PlainFont);
        printer.SetFontSize(11);
        for (const ReadoutKind kind : columns[column]) {
            const auto readout = channel.FormatReadout(channel.CurrentAScan(), kind);
            printer.AddText(labels.value(int(kind)) + QStringLiteral(": ") +
                            (readout ? readout->Text : QString()));
            printer.NewLine();
        }
    }
    printer.EndTable();
}

// --- Parameters

namespace {
struct ParamPlace {
    int Row, Column;
    Text LabelTextId;
    Param Id;
};
} // namespace

static constexpr ParamPlace ParamPlaces[] = {
    {0, 0, Text::Gain, Param::Gain},
    {0, 0, Text::Reject, Param::Reject},
    {0, 0, Text::Velocity, Param::USVelocity},
    {0, 1, Text::Range, Param::Range},
    {0, 1, Text::DisplayDelay, Param::DisplayDelay},
    {0, 2, Text::PulserMode, Param::PulserMode},
    {0, 2, Text::Prf, Param::PRF},
    {0, 2, Text::PulseWidth, Param::PulseWidth},
    {0, 3, Text::PulseShape, Param::PulseShape},
    {0, 3, Text::Damping, Param::Damping},
    {0, 3, Text::FiringLevel, Param::FiringLevel},
    {1, 0, Text::GateASwitch, Param::aSwitch},
    {1, 0, Text::AThreshold, Param::aThreshold},
    {1, 0, Text::AGain, Param::AGain},
    {1, 1, Text::AStart, Param::aStart},
    {1, 1, Text::AWidth, Param::aWidth},
    {1, 2, Text::Filter, Param::Filter},
    {1, 2, Text::Frequency, Param::Frequency},
    {1, 2, Text::Display, Param::Display},
    {2, 0, Text::GateBSwitch, Param::bSwitch},
    {2, 0, Text::BThreshold, Param::bThreshold},
    {2, 0, Text::BGain, Param::BGain},
    {2, 1, Text::BStart, Param::bStart},
    {2, 1, Text::BWidth, Param::bWidth},
    {2, 2, Text::GateASwitch, Param::AlarmSwitchA},
    {2, 2, Text::GateBSwitch, Param::AlarmSwitchB},
    {2, 3, Text::AlarmLogicA, Param::AlarmLogicA},
    {2, 3, Text::AlarmLogicB, Param::AlarmLogicB},
    {3, 0, Text::DacMode, Param::DACMode},
    {3, 1, Text::DacPoints, Param::DACPoints},
    {3, 2, Text::ProbeDelay, Param::ProbeDelay},
    {3, 2, Text::MeasureAt, Param::MeasMode},
    {3, 3, Text::Angle, Param::Angle},
};

static QString ValueText(const CPulrec& channel, Param param) {
    switch (param) {
    case Param::AGain:
    case Param::BGain:
        return GateGainText(channel, param);
    case Param::Frequency:
        return ReceiverBandText(channel);
    default:
        return channel.At(param).GetValueText();
    }
}

static QString ParamText(const CPulrec& channel, Text labelText, Param param) {
    return SettingText(labelText, ValueText(channel, param));
}

static void AddParams(const CPulrec& channel, CPrinter& printer) {
    std::vector<SettingsLine> lines;
    for (const ParamPlace& place : ParamPlaces)
        lines.push_back({place.Row, place.Column, ParamText(channel, place.LabelTextId, place.Id)});
    if (ShowsSpectrum(channel)) {
        lines.push_back({1, 3, ParamText(channel, Text::LowLimit, Param::LowFFT)});
        lines.push_back({1, 3, ParamText(channel, Text::HighLimit, Param::HighFFT)});
    }
    if (HasDacCurves(channel) && IsRectified(channel.GetDisplayMode())) {
        const auto offset = [&](Text label, Param curve) {
            return SettingText(label, CurveOffsetText(channel.GetParamInt(curve)));
        };
        lines.push_back({3, 0, offset(Text::Curve1, Param::Curve1)});
        lines.push_back({3, 0, offset(Text::Curve3, Param::Curve3)});
        lines.push_back({3, 1, offset(Text::Curve2, Param::Curve2)});
    }
    if (channel.HasDbmm()) {
        const Text label = channel.InInches() ? Text::DecibelPerInch : Text::DecibelPerMillimetre;
        lines.push_back({3, 1, ParamText(channel, label, Param::DBMM)});
    }
    for (const SettingRow& row : CurveOffsetRows(channel))
        lines.push_back({3, 1, SettingText(row.Label, row.Value)});
    for (const SettingRow& row : InterfaceGateRows(channel))
        lines.push_back({3, 2, SettingText(row.Label, row.Value)});
    for (const SettingRow& row : PieceRows(channel))
        lines.push_back({3, 3, SettingText(row.Label, row.Value)});

    printer.SetFontSize(10);
    printer.NewLine();
    printer.NewLine();
    AddSettingsTable(printer, {40, 40, 40, 40}, ReportAlign::Left, lines);
}

static void AddDgs(const CPulrec& channel, CPrinter& printer) {
    const CDGSData& dgs = channel.DgsData();
    const DgsProbe* probe = dgs.SelectedProbe();
    printer.SetAlignment(ReportAlign::Left);
    printer.SetFontSize(9);
    printer.SetFontStyle(PlainFont);
    QStringList lines;
    if (probe) // inspections of earlier versions don't tell it
        lines << LangText(Text::Probe) + QStringLiteral(": ") + probe->Name
              << SettingText(Text::ReflectorDiameter,
                             dgs.DiameterTexts().value(dgs.DiameterIndex()));
    lines << ParamText(channel, Text::ReferenceAttenuation, Param::RefAtten)
          << ParamText(channel, Text::MaterialAttenuation, Param::MatAtten)
          << ParamText(channel, Text::TransferLoss, Param::TransLoss);
    for (const QString& line : lines) {
        printer.AddText(line);
        printer.NewLine();
    }
}

void WriteReport(const CPulrec& channel, CPrinter& printer, const ChannelReportParts& parts) {
    printer.SetPageSetup({.Letter = ReportPaperLetter(), .Margins = {25, 20, 25, 20}});
    printer.BeginTitle();
    printer.SetAlignment(ReportAlign::Centre);
    printer.SetFontSize(22);
    printer.SetFontStyle(BoldFont);
    printer.AddText(LangText(ShowsSpectrum(channel) ? Text::FftReport : Text::AScanReport));
    printer.NewLine();
    printer.SetFontSize(12);
    printer.NewLine();
    printer.EndTitle();

    printer.SetAlignment(ReportAlign::Centre);
    printer.SetFontSize(8);
    if (!parts.AScan.isNull())
        AddPictures(channel, printer, parts);
    if (ShowsSpectrum(channel))
        printer.NewPage();
    else
        AddReadouts(channel, printer);
    AddParams(channel, printer);
    if (channel.DgsApplied)
        AddDgs(channel, printer);
}
