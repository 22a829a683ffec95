#include "views/tofd/screen/readouts.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "foundation/value_texts.h"

QString LengthText(const TofdData& scan, double length) {
    return TrimmedNumber(length, scan.Imperial ? 2 : 1) + u' ' + LengthUnitText(scan.Imperial);
}

QString DepthText(const TofdData& scan, double depth) {
    return TrimmedNumber(depth, scan.Imperial ? 3 : 1) + u' ' + LengthUnitText(scan.Imperial);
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

/// In microseconds, of a recorded sample as straightening has left it.
static double TimeOf(const TofdData& scan, int column, double sample) {
    return scan.Geometry().TimeOfSample(sample - scan.ShiftAt(column));
}

static std::optional<double> DepthOf(const TofdData& scan, int column, double sample) {
    return scan.Geometry().DepthAtTime(TimeOf(scan, column, sample));
}

QStringList BuildMeasurementText(const TofdData& scan, const MeasurementItem& item) {
    const std::optional<double> depth1 = DepthOf(scan, item.Column1, item.Sample1);
    const std::optional<double> depth2 = DepthOf(scan, item.Column2, item.Sample2);
    QStringList lines = {PositionReadout(scan, item.Column1)};
    if (!item.IsHeight())
        lines << DistanceReadout(scan, item.Column1, item.Column2);
    if (scan.IsLinearized()) {
        lines << "H = " + DepthText(scan, depth1.value_or(0));
        if (item.IsHeight())
            lines << "dH = " + DepthText(scan, depth2.value_or(0) - depth1.value_or(0));
    } else if (item.IsHeight()) {
        const double time = TimeOf(scan, item.Column1, item.Sample1);
        lines << "t=" + TimeText(time) +
                     ", dt=" + TimeText(TimeOf(scan, item.Column2, item.Sample2) - time);
        if (depth1)
            lines << "H=" + DepthText(scan, *depth1);
        if (depth1 && depth2)
            lines.last() += ", dH=" + DepthText(scan, *depth2 - *depth1);
    }
    return lines;
}

ReadoutRows HeightReadouts(const TofdData& scan, int column, std::optional<int> row1,
                           std::optional<int> row2) {
    // Of the samples that the measurement will hold, so that its popup says the same.
    const auto depth = [&](int row) {
        return DepthOf(scan, column, scan.SampleAtRow(column, row));
    };
    const auto time = [&](int row) { return TimeOf(scan, column, scan.SampleAtRow(column, row)); };
    const auto micro = [](double value) {
        return TrimmedNumber(value, 2) + LangText(Text::Microsecond);
    };
    const QString none = QStringLiteral("###");
    QStringList depths(2), times(2);
    if (row1) {
        const std::optional<double> first = depth(*row1);
        depths[0] = "H = " + (first ? DepthText(scan, *first) : none);
        times[0] = "t = " + micro(time(*row1));
        if (row2) {
            const std::optional<double> second = depth(*row2);
            depths[1] = "dH = " + (first && second ? DepthText(scan, *second - *first) : none);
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
