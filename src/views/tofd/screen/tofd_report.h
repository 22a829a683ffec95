#pragma once

#include "views/scan/line_scan_report.h"

class CTOFDPPCtrl;
class TofdData;

/// What a TOFD scan adds to the report of an inspection. The parts refer to the scan.
ScanReportParts TofdReportParts(const TofdData& scan);

/// The whole scan over its whole time or depth, in strips that can be read on paper. Never SAFT.
std::vector<QImage> CreateImageBitmaps(const TofdData& scan);

/// One page about one measurement, with the picture as it is in sight. `ascan` may be null.
void WriteMeasurementReport(const CTOFDPPCtrl& view, size_t index, const QImage& ascan,
                            CPrinter& printer);
