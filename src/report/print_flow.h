#pragma once

#include "report/print_objects.h"

#include <memory>

/// The shape of a table. Rows and columns are as many as there are heights and widths.
struct TableShape {
    std::vector<double> ColumnWidths;
    std::vector<double> RowHeights;
    ReportAlign Position = ReportAlign::Left;
};

class CTTable;

/// Text, pictures and tables one below another, as they are written: the body of a report, its
/// title, or one cell of a table. While a table is open, what is written goes into its selected
/// cell.
class PrintFlow {
public:
    explicit PrintFlow(const TextStyle& style = {}) : m_style(style) {}

    void SetFontStyle(int style);
    void SetFontSize(float size);
    void SetAlignment(ReportAlign alignment);
    /// A line feed ends the line.
    void AddText(const QString& text);
    /// Ends the line; each further one adds a blank line.
    void NewLine();
    void AddPicture(const QImage& picture, const QSizeF& size, ReportAlign alignment);
    /// Ends an open table.
    void NewPage(PageTurn turn);
    /// Nothing while a table is open. Cells are left-aligned until told otherwise.
    void BeginTable(const TableShape& shape);
    /// From 0; a cell that the table doesn't have changes nothing.
    void SelectCell(int row, int column);
    void EndTable();

    bool IsEmpty() const { return m_objects.empty(); }
    const std::vector<std::unique_ptr<CPrintObject>>& Objects() const { return m_objects; }
    void Layout(LayoutArea& area) const;
    void WriteToWord(CWordReport& word) const;

    /// SetAlignment behind NewLine still reaches the line that was ended.
    bool AlignsEndedLine = true;

private:
    void Append(std::unique_ptr<CPrintObject> object);
    CParagraph& AppendParagraph();

    std::vector<std::unique_ptr<CPrintObject>> m_objects;
    TextStyle m_style;
    ReportAlign m_alignment = ReportAlign::Left;
    CParagraph* m_paragraph = nullptr; ///< the last object, if it is one
    CTTable* m_table = nullptr;        ///< the last object, while it is an open table
    bool m_lineEnded = false;
};
