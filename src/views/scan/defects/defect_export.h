#pragma once

#include "foundation/file_writer.h"
#include "views/scan/defects/defect_columns.h"

class QWidget;

// `search` says with what the defects were found (SearchTexts). It stands above them where nothing
// stood before, so that each row keeps its place for whoever reads these files.

/// A workbook with a row for each defect.
ResultCode ExportDefectsToExcel(const QString& path, const DefectMap& defects,
                                const DefectColumns& columns, const QStringList& search = {},
                                const FileSaver& save = &FileWriter::SaveTo);
/// Columns of fixed width; UTF-8 with CR LF.
ResultCode ExportDefectsToText(const QString& path, const DefectMap& defects,
                               const DefectColumns& columns, const QStringList& search = {},
                               const FileSaver& save = &FileWriter::SaveTo);

/// What an export button does: asks for the name of a sheet or a text file, writes it, and tells
/// the operator how that ended.
void ExportDefects(QWidget* window, const QString& folder, const DefectMap& defects,
                   const DefectColumns& columns, const QStringList& search);
