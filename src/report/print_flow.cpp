#include "report/print_flow.h"

#include "report/table.h"

void PrintFlow::SetFontStyle(int style) {
    m_style.Font = style;
    if (m_table)
        m_table->SelectedCell().SetFontStyle(style);
}

void PrintFlow::SetFontSize(float size) {
    m_style.Size = size;
    if (m_table)
        m_table->SelectedCell().SetFontSize(size);
}

void PrintFlow::SetAlignment(ReportAlign alignment) {
    m_alignment = alignment;
    if (m_table)
        m_table->SelectedCell().SetAlignment(alignment);
    else if (m_paragraph && (AlignsEndedLine || !m_lineEnded))
        m_paragraph->SetAlignment(alignment);
}

void PrintFlow::AddText(const QString& text) {
    if (const qsizetype end = text.indexOf(u'\n'); end >= 0) {
        AddText(text.first(end));
        NewLine();
        AddText(text.mid(end + 1));
    } else if (text.isEmpty()) {
        return;
    } else if (m_table) {
        m_table->SelectedCell().AddText(text);
    } else {
        CParagraph& paragraph = m_paragraph && !m_lineEnded ? *m_paragraph : AppendParagraph();
        m_lineEnded = false;
        paragraph.AppendText(text, m_style);
    }
}

void PrintFlow::NewLine() {
    if (m_table)
        m_table->SelectedCell().NewLine();
    else if (m_lineEnded)
        AppendParagraph();
    m_lineEnded = true;
}

void PrintFlow::AddPicture(const QImage& picture, const QSizeF& size, ReportAlign alignment) {
    if (m_table)
        m_table->SelectedCell().AddPicture(picture, size, alignment);
    else
        Append(std::make_unique<CPicture>(picture, size, alignment));
}

void PrintFlow::NewPage(PageTurn turn) {
    m_table = nullptr;
    Append(std::make_unique<CNewPage>(turn));
}

void PrintFlow::BeginTable(const TableShape& shape) {
    if (m_table || shape.RowHeights.empty() || shape.ColumnWidths.empty())
        return;
    auto table = std::make_unique<CTTable>(shape, m_style);
    CTTable* open = table.get();
    Append(std::move(table));
    m_table = open;
}

void PrintFlow::SelectCell(int row, int column) {
    if (m_table)
        m_table->SelectCell(row, column);
}

void PrintFlow::EndTable() {
    m_table = nullptr;
    m_lineEnded = true;
}

void PrintFlow::Append(std::unique_ptr<CPrintObject> object) {
    m_objects.push_back(std::move(object));
    m_paragraph = nullptr;
    m_lineEnded = true;
}

CParagraph& PrintFlow::AppendParagraph() {
    auto paragraph = std::make_unique<CParagraph>(m_style, m_alignment);
    CParagraph* current = paragraph.get();
    Append(std::move(paragraph));
    m_paragraph = current;
    return *current;
}

void PrintFlow::Layout(LayoutArea& area) const {
    for (const auto& object : m_objects) {
        if (area.IsFull())
            return;
        object->Layout(area);
    }
}

void PrintFlow::WriteToWord(CWordReport& word) const {
    for (const auto& object : m_objects)
        object->WriteToWord(word);
}
