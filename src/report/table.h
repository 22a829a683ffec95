#pragma once

#include "report/print_flow.h"

/// A grid of fixed sizes that goes on on the next page between two rows. Cells don't grow: what
/// doesn't fit is cut off. On paper it has no lines of its own.
class CTTable : public CPrintObject {
public:
    CTTable(const TableShape& shape, const TextStyle& style);

    void SelectCell(int row, int column);
    PrintFlow& SelectedCell() { return m_cells[m_selected]; }

    void Layout(LayoutArea& area) const override;
    void WriteToWord(CWordReport& word) const override;

private:
    TableShape m_shape;
    std::vector<PrintFlow> m_cells; ///< row by row
    size_t m_selected = 0;
};
