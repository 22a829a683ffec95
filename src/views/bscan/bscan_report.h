#pragma once

#include "views/scan/line_scan_report.h"

class CBScanCtrl;

/// What a B-scan puts into its report. `view` must outlive the result.
ScanReportParts BScanReportParts(const CBScanCtrl& view);
