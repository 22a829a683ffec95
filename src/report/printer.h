#pragma once

#include "foundation/file_writer.h"
#include "report/print_flow.h"

/// A report in the making: a title that stands at the top of every page, and a body of text,
/// pictures and tables. Fill it, then bring it onto paper or into a file, as often as wanted.
class CPrinter {
public:
    CPrinter();

    /// Holds from the first thing in the body on.
    void SetPageSetup(const PageSetup& setup);
    const PageSetup& GetPageSetup() const { return m_setup; }

    /// What is written until EndTitle is the title, in place of an earlier one.
    void BeginTitle();
    void EndTitle() { m_current = &m_body; }

    // What is written goes behind what is there; while a table is open, into its selected cell.
    void SetFontStyle(int style) { m_current->SetFontStyle(style); } ///< ReportFontStyle bits
    void SetFontSize(float size) { m_current->SetFontSize(size); }
    void SetAlignment(ReportAlign alignment) { m_current->SetAlignment(alignment); }
    void AddText(const QString& text) { m_current->AddText(text); }
    void NewLine() { m_current->NewLine(); }
    void AddPicture(const QImage& picture, const QSizeF& size,
                    ReportAlign alignment = ReportAlign::Left) {
        m_current->AddPicture(picture, size, alignment);
    }
    void BeginTable(const TableShape& shape) { m_current->BeginTable(shape); }
    void SelectCell(int row, int column) { m_current->SelectCell(row, column); }
    void EndTable() { m_current->EndTable(); }
    /// Ends a table; a title has no pages.
    void NewPage(PageTurn turn = PageTurn::Keep);

    /// True without a body; then there is nothing to print.
    bool IsEmpty() const { return m_body.IsEmpty(); }
    std::vector<ReportPage> Layout() const;

    FileWriter ExportToPdf() const;
    FileWriter ExportToWord() const;

private:
    PrintFlow m_body, m_title;
    PrintFlow* m_current = &m_body;
    PageSetup m_setup;
};
