#pragma once

#include "report/excel_sheet.h"

class CPulrec;
class QWidget;

/// The channel's current A-scan, and its spectrum in the FFT display, a value in each row.
ExcelSheet MakeAScanSheet(const CPulrec& channel);

/// Saves that sheet and tells the operator how it ended.
bool ExportToExcel(QWidget* window, const CPulrec& channel, const QString& path);
