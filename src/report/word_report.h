#pragma once

#include "foundation/file_writer.h"
#include "report/report_page.h"

#include <QByteArray>
#include <QStringList>

/// A document for Word, written from front to back: rich text, which Word and LibreOffice open
/// under the name .doc as well. The pages carry their number in a header.
class CWordReport {
public:
    explicit CWordReport(const PageSetup& setup);

    /// Ends the one before. `style` gives a paragraph without text its height.
    void BeginParagraph(ReportAlign alignment, const TextStyle& style);
    void AddText(const QString& text, const TextStyle& style);
    void AddPicture(const QImage& picture, const QSizeF& size);

    /// Tables have thin lines around their cells. Rows grow with their content.
    void BeginTable(const std::vector<double>& columnWidths, ReportAlign position);
    void BeginRow(double height);
    void EndCell();
    void EndRow();
    void EndTable();

    void InsertPageBreak();
    /// A new page of this orientation.
    void InsertSectionBreak(bool landscape);

    FileWriter End();

private:
    void BeginSection(bool landscape);
    void WriteHeader();
    void EndParagraph();
    void BreakPageIfWanted();
    /// One that takes no room, where the format wants a paragraph.
    void AddInvisibleParagraph(const char* content);
    QByteArray Font(const QString& family, const TextStyle& style);

    const PageSetup m_setup;
    const QString m_family;
    QStringList m_families;
    QByteArray m_body;
    std::vector<double> m_columnWidths;
    ReportAlign m_tablePosition = ReportAlign::Left;
    bool m_inTable = false;
    bool m_inParagraph = false;
    bool m_behindTable = false;
    bool m_pageBreak = false; ///< the next paragraph begins a page
};
