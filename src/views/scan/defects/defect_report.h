#pragma once

#include "views/scan/defects/defect_columns.h"
#include "views/scan/line_scan_report.h"

/// Builds the report of a scan's defects: settings, a place for the signature, the scan as its own
/// report shows it, a row for each defect, and the settings with which segments were searched.
/// `name` says which inspection it is.
void WriteDefectReport(const CCTLT_BaseScan& view, const QString& name,
                       const ScanReportParts& parts, const DefectColumns& columns,
                       CPrinter& printer);
