#pragma once

#include <QImage>

#include <vector>

class CPrinter;
class CScanData;
struct CScanArea;

enum class CScanReportExtent {
    Full, ///< with a first page of settings and signatures
    GraphicsOnly
};

/// As the screen shows them. All but the plan may be missing.
struct CScanReportPictures {
    QImage Plan = {}, EndView = {}, AScan = {};
    std::vector<QImage> Camera = {};
    QString Part = {}; ///< of the scan, where the plan does not show all of it
};

void WriteCScanReport(const CScanData& scan, const CScanReportPictures& pictures,
                      CScanReportExtent extent, CPrinter& printer);

/// One page on what lies inside a polygon.
void WriteAreaReport(const CScanArea& area, CPrinter& printer);
