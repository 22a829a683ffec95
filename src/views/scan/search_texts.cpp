#include "views/scan/search_texts.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "foundation/value_texts.h"
#include "report/report_writer.h"
#include "views/scan/line_scan_data.h"

QString SearchSettingsText(const CPulrec& settings) {
    QStringList texts;
    const auto add = [&](Text label, Param param) {
        texts << LangText(label) + QStringLiteral(" = ") + settings.At(param).GetValueText();
    };
    add(Text::Display, Param::Display);
    add(Text::Gain, Param::Gain);
    if (settings.AGainOn)
        add(Text::AGain, Param::AGain);
    if (settings.GetDacMode() == DacMode::Tcg) // the other curves raise no echo over the threshold
        add(Text::DacMode, Param::DACMode);
    if (settings.HasStandardLevel())
        texts << LangText(Text::StandardLevel) +
                     QStringLiteral(" = %1").arg(RoundToInt(100 * double(settings.StandardLevel))) +
                     LangText(Text::Percent);
    if (settings.GetParamInt(Param::Reject) != 0)
        add(Text::Reject, Param::Reject);
    add(Text::AStart, Param::aStart);
    add(Text::AWidth, Param::aWidth);
    add(Text::AThreshold, Param::aThreshold);
    add(Text::MeasureAt, Param::MeasMode);
    return texts.join(QStringLiteral(", "));
}

QStringList SegmentSearchTexts(const CSegmentTree& segments, bool imperial) {
    const auto number = [](float position) { return QString::number(double(position), 'f', 2); };
    QStringList lines;
    segments.Visit([&](const Segment& segment) {
        if (segment.Settings)
            lines << Labelled(
                Text::SegmentHeading,
                QStringLiteral("%1 ... %2%3, ")
                        .arg(number(segment.Start), number(segment.End), LengthUnitText(imperial)) +
                    SearchSettingsText(*segment.Settings));
    });
    return lines;
}

QString DetectionLimitText(const LineScanData& scan) {
    return QString::number(double(*scan.DefectLimit), 'f', scan.Imperial ? 3 : 1) + u' ' +
           LengthUnitText(scan.Imperial);
}

QStringList SearchTexts(const LineScanData& scan) {
    QStringList lines;
    if (scan.DefectLimit)
        lines << Labelled(Text::ThicknessLimit, DetectionLimitText(scan));
    lines << SearchSettingsText(scan.BaseSettings());
    return lines + SegmentSearchTexts(scan.Segments(), scan.Imperial);
}

QStringList TableHeading(const FoundDefects& lastSearch, const QString& file) {
    return QStringList{Labelled(Text::FileHeading, file)} + lastSearch.SettingsTexts();
}
