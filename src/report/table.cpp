#include "report/table.h"

#include "report/word_report.h"

#include <numeric>

CTTable::CTTable(const TableShape& shape, const TextStyle& style) : m_shape(shape) {
    const size_t count = shape.RowHeights.size() * shape.ColumnWidths.size();
    m_cells.reserve(count);
    for (size_t i = 0; i < count; ++i)
        m_cells.emplace_back(style);
}

void CTTable::SelectCell(int row, int column) {
    const auto columns = int(m_shape.ColumnWidths.size());
    if (row >= 0 && row < int(m_shape.RowHeights.size()) && column >= 0 && column < columns)
        m_selected = size_t(row * columns + column);
}

void CTTable::Layout(LayoutArea& area) const {
    const auto& widths = m_shape.ColumnWidths;
    const double left =
        area.AlignedLeft(std::accumulate(widths.begin(), widths.end(), 0.0), m_shape.Position);
    auto cell = m_cells.begin();
    for (const double wanted : m_shape.RowHeights) {
        area.MakeRoom(wanted);
        const double height = std::min(wanted, area.Room());
        double x = left;
        for (const double width : widths) {
            LayoutArea box(area.Page(), {x, area.Y(), width, height}, area.Fonts(),
                           LayoutArea::Clipped);
            (cell++)->Layout(box);
            x += width;
        }
        area.Advance(height);
    }
}

void CTTable::WriteToWord(CWordReport& word) const {
    word.BeginTable(m_shape.ColumnWidths, m_shape.Position);
    auto cell = m_cells.begin();
    for (const double height : m_shape.RowHeights) {
        word.BeginRow(height);
        for (size_t column = 0; column < m_shape.ColumnWidths.size(); ++column) {
            (cell++)->WriteToWord(word);
            word.EndCell();
        }
        word.EndRow();
    }
    word.EndTable();
}
