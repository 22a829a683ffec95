#include "report/printer.h"

#include "report/font_collection.h"
#include "report/word_report.h"

#include <QBuffer>
#include <QPageLayout>
#include <QPainter>
#include <QPdfWriter>

CPrinter::CPrinter() {
    m_title.AlignsEndedLine = false;
}

void CPrinter::SetPageSetup(const PageSetup& setup) {
    if (IsEmpty())
        m_setup = setup;
}

void CPrinter::BeginTitle() {
    m_title = PrintFlow();
    m_title.AlignsEndedLine = false;
    m_current = &m_title;
}

void CPrinter::NewPage(PageTurn turn) {
    if (m_current == &m_body)
        m_body.NewPage(turn);
}

std::vector<ReportPage> CPrinter::Layout() const {
    CFontCollection fonts;
    PagedArea pages(m_setup, m_title, fonts);
    m_body.Layout(pages);
    return pages.TakePages();
}

static QPageLayout PaperLayout(const PageSetup& setup, bool landscape) {
    QPageLayout layout(QPageSize(setup.Letter ? QPageSize::Letter : QPageSize::A4),
                       landscape ? QPageLayout::Landscape : QPageLayout::Portrait, {});
    layout.setMode(QPageLayout::FullPageMode); // the margins are the report's own
    return layout;
}

FileWriter CPrinter::ExportToPdf() const {
    if (IsEmpty())
        return {};
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    QPdfWriter pdf(&buffer);
    pdf.setTitle(QStringLiteral("Pelvista"));
    pdf.setCreator(QStringLiteral("Pelvista"));
    CFontCollection fonts;
    QPainter painter;
    for (const ReportPage& page : Layout()) {
        pdf.setPageLayout(PaperLayout(m_setup, page.Landscape));
        if (!(painter.isActive() ? pdf.newPage() : painter.begin(&pdf)))
            return {};
        page.Draw(painter, m_setup, fonts);
    }
    painter.end();
    FileWriter file;
    file.WriteBytes(bytes);
    return file;
}

FileWriter CPrinter::ExportToWord() const {
    if (IsEmpty())
        return {};
    CWordReport word(m_setup);
    m_title.WriteToWord(word);
    std::vector<const CPrintObject*> blankLines; // at the end of a page, they might need another
    for (const auto& object : m_body.Objects()) {
        if (object->IsBlankLine()) {
            blankLines.push_back(object.get());
            continue;
        }
        if (!object->IsPageBreak())
            for (const CPrintObject* line : blankLines)
                line->WriteToWord(word);
        blankLines.clear();
        object->WriteToWord(word);
        if (object->IsPageBreak())
            m_title.WriteToWord(word);
    }
    return word.End();
}
