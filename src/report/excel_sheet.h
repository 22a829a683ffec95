#pragma once

#include "foundation/file_writer.h"

#include <map>
#include <optional>

/// A new Excel workbook with one sheet.
class ExcelSheet {
public:
    explicit ExcelSheet(const QString& name) : m_name(name) {}

    /// Row and column count from 0.
    void SetCell(int row, int column, const QString& text) { m_cells[{row, column}] = {text}; }
    /// One to calculate with. The sheet shows it with the decimals that it has here.
    void SetNumber(int row, int column, const QString& number);
    /// What the cell shows; empty where there is none.
    QString Cell(int row, int column) const {
        const auto cell = m_cells.find({row, column});
        return cell == m_cells.end() ? QString() : cell->second.Text;
    }
    /// An .xls file. NotSupported when a cell lies beyond what such a file can hold.
    ResultCode Save(const QString& path, const FileSaver& save = &FileWriter::SaveTo) const;

private:
    struct Content {
        QString Text;
        std::optional<double> Number = {};
    };
    QString m_name;
    std::map<std::pair<int, int>, Content> m_cells;
};
