#pragma once

#include "views/tofd/tofd_data.h"

#include <QStringList>

// The numbers of a TOFD scan as the operator reads them: beside the picture, in the popup of a
// measurement and in reports.

/// With their unit, and without zeros at the end.
QString LengthText(const TofdData& scan, double length);
/// Of a depth or a height.
QString DepthText(const TofdData& scan, double depth);
QString TimeText(double microseconds);
/// "L = 12.5 mm"
QString PositionReadout(const TofdData& scan, int column);
QString PositionText(const TofdData& scan, int column);

/// Of a finished measurement, in the popup and on paper.
QStringList BuildMeasurementText(const TofdData& scan, const MeasurementItem& item);

/// Rows of texts beside the picture. There are as many during a whole pick, some of them empty.
using ReadoutRows = std::vector<QStringList>;
/// These take what was picked so far.
ReadoutRows HeightReadouts(const TofdData& scan, int column, std::optional<int> row1,
                           std::optional<int> row2);
ReadoutRows LengthReadouts(const TofdData& scan, std::optional<int> column1,
                           std::optional<int> column2);
