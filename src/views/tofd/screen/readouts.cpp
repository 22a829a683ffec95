#include "views/tofd/screen/readouts.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "foundation/value_texts.h"

QString LengthText(const TofdData& scan, double length) {
    return TrimmedNumber(length, scan.Imperial ? 2 : 1) + u' ' + LengthUnitText(scan.Imperial);
}

QString TimeText(double microseconds) {
    return TrimmedNumber(microseconds, 2) + u' ' + LangText(Text::Microsecond);
}

QString PositionText(const TofdData& scan, int column) {
    return LengthText(scan, scan.IndexToPosition(float(column)));
}

QString PositionReadout(const TofdData& scan, int column) {
    return "L = " + PositionText(scan, column);
}

/// Negative on a flipped scan: the two readouts add up to the position of the other end.
static QString DistanceReadout(const TofdData& scan, int from, int to) {
    return "dL = " +
           LengthText(scan, scan.IndexToPosition(float(to)) - scan.IndexToPosition(float(from)));
}

int ItemValueOfRow(const TofdData& scan, int row) {
    return scan.IsLinearized() ? row : scan.RowToSample(row);
}

int RowOfItemValue(const TofdData& scan, int value) {
    return scan.IsLinearized() ? value : scan.SampleToRow(value);
}

static std::optional<double> DepthOfItemValue(const TofdData& scan, int value) {
    return scan.IsLinearized() ? scan.RowToDepth(value) : scan.Geometry().DepthOfSample(value);
}

QStringList BuildMeasurementText(const TofdData& scan, const MeasurementItem& item) {
    const std::optional<double> depth1 = DepthOfItemValue(scan, item.Sample1);
    const std::optional<double> depth2 = DepthOfItemValue(scan, item.Sample2);
    QStringList lines = {PositionReadout(scan, item.Column1)};
    if (!item.IsHeight())
        lines << DistanceReadout(scan, item.Column1, item.Column2);
    if (scan.IsLinearized()) {
        lines << "H = " + LengthText(scan, depth1.value_or(0));
        if (item.IsHeight())
            lines << "dH = " + LengthText(scan, depth2.value_or(0) - depth1.value_or(0));
    } else if (item.IsHeight()) {
        const double time = scan.Geometry().TimeOfSample(item.Sample1);
        lines << "t=" + TimeText(time) +
                     ", dt=" + TimeText(scan.Geometry().TimeOfSample(item.Sample2) - time);
        if (depth1)
            lines << "H=" + LengthText(scan, *depth1);
        if (depth1 && depth2)
            lines.last() += ", dH=" + LengthText(scan, *depth2 - *depth1);
    }
    return lines;
}

ReadoutRows HeightReadouts(const TofdData& scan, int column, std::optional<int> row1,
                           std::optional<int> row2) {
    // Of the samples that the measurement will hold, so that its popup says the same.
    const auto depth = [&](int row) { return DepthOfItemValue(scan, ItemValueOfRow(scan, row)); };
    const auto time = [&](int row) { return scan.Geometry().TimeOfSample(scan.RowToSample(row)); };
    const auto micro = [](double value) {
        return TrimmedNumber(value, 2) + LangText(Text::Microsecond);
    };
    const QString none = QStringLiteral("###");
    QStringList depths(2), times(2);
    if (row1) {
        const std::optional<double> first = depth(*row1);
        depths[0] = "H = " + (first ? LengthText(scan, *first) : none);
        times[0] = "t = " + micro(time(*row1));
        if (row2) {
            const std::optional<double> second = depth(*row2);
            depths[1] = "dH = " + (first && second ? LengthText(scan, *second - *first) : none);
            times[1] = "dt = " + micro(time(*row2) - time(*row1));
        }
    }
    ReadoutRows rows = {{PositionReadout(scan, column)}, depths};
    if (!scan.IsLinearized())
        rows.push_back(times);
    return rows;
}

ReadoutRows LengthReadouts(const TofdData& scan, std::optional<int> column1,
                           std::optional<int> column2) {
    return {{column1 ? PositionReadout(scan, *column1) : QString(),
             column1 && column2 ? DistanceReadout(scan, *column1, *column2) : QString()}};
}
