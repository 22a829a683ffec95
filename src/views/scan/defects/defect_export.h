#pragma once

#include "foundation/result_code.h"
#include "views/scan/defects/defect_columns.h"

class QWidget;

/// A workbook with a row for each defect. Its statuses are English in every language: formulas
/// look for them.
ResultCode ExportDefectsToExcel(const QString& path, const DefectMap& defects,
                                const DefectColumns& columns);
/// Columns of fixed width; UTF-8 with CR LF.
ResultCode ExportDefectsToText(const QString& path, const DefectMap& defects,
                               const DefectColumns& columns);

/// What an export button does: asks for the name of a sheet or a text file, writes it, and tells
/// the operator how that ended.
void ExportDefects(QWidget* window, const QString& folder, const DefectMap& defects,
                   const DefectColumns& columns);
