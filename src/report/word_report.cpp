#include "report/word_report.h"

#include "foundation/current.h"
#include "foundation/inch.h"
#include "foundation/language.h"
#include "foundation/round.h"

#include <QBuffer>

/// Word's twentieths of a point. Reports have always been a little larger in Word than on paper.
static QByteArray Twips(double millimetres) {
    constexpr double PointsPerMillimetre = 2.85;
    return QByteArray::number(RoundToInt(millimetres * PointsPerMillimetre * 20));
}

static QByteArray PaperTwips(double millimetres) {
    return QByteArray::number(RoundToInt(millimetres * 1440 / MillimetresPerInch));
}

/// The current language's family 1 to 3.
static QString FamilyOf(int number) {
    const CLDBReader* language = Provide<CLDBReader>::Current();
    return language ? language->FontFamily(number) : QStringLiteral("Liberation Sans");
}

static QByteArray Escaped(const QString& text) {
    QByteArray result;
    for (const QChar c : text) {
        if (c == u'\\' || c == u'{' || c == u'}')
            result += '\\' + QByteArray(1, c.toLatin1());
        else if (c == u'\t')
            result += "\\tab ";
        else if (c.unicode() >= 0x80)
            result += "\\u" + QByteArray::number(int16_t(c.unicode())) + '?';
        else if (c.unicode() >= 0x20)
            result += c.toLatin1();
    }
    return result;
}

static QByteArray AlignmentWord(ReportAlign alignment) {
    // What is justified on paper is left-aligned in Word, where its text will be edited.
    return alignment == ReportAlign::Right    ? "\\qr"
           : alignment == ReportAlign::Centre ? "\\qc"
                                              : "\\ql";
}

CWordReport::CWordReport(const PageSetup& setup) : m_setup(setup), m_family(FamilyOf(1)) {
    BeginSection(setup.Landscape);
    WriteHeader();
}

void CWordReport::BeginSection(bool landscape) {
    const QSizeF paper = m_setup.PaperSize(landscape);
    const QMarginsF& margins = m_setup.Margins;
    m_body += "\\sectd\\sbkpage\\headery280";
    m_body += landscape ? "\\lndscpsxn" : "";
    m_body += "\\pgwsxn" + PaperTwips(paper.width()) + "\\pghsxn" + PaperTwips(paper.height());
    m_body += "\\marglsxn" + Twips(margins.left()) + "\\margrsxn" + Twips(margins.right());
    m_body += "\\margtsxn" + Twips(margins.top()) + "\\margbsxn" + Twips(margins.bottom()) + '\n';
}

/// Later sections take it over.
void CWordReport::WriteHeader() {
    const auto field = [](const char* name) {
        return QByteArray("{\\field{\\*\\fldinst ") + name + "}{\\fldrslt 1}}";
    };
    m_body += "{\\header\\pard\\plain\\ql" + Font(FamilyOf(3), {12}) +
              Escaped(LangText(Text::Page)) + ' ' + field("PAGE") + ' ' +
              Escaped(LangText(Text::Of)) + ' ' + field("NUMPAGES") + "\\par}\n";
}

QByteArray CWordReport::Font(const QString& family, const TextStyle& style) {
    if (!m_families.contains(family))
        m_families.append(family);
    QByteArray result = "\\f" + QByteArray::number(m_families.indexOf(family));
    result += "\\fs" + QByteArray::number(RoundToInt(style.Size * 2));
    if (style.Font & BoldFont)
        result += "\\b";
    if (style.Font & ItalicFont)
        result += "\\i";
    if (style.Font & UnderlinedFont)
        result += "\\ul";
    return result + ' ';
}

// --- Paragraphs

void CWordReport::BeginParagraph(ReportAlign alignment, const TextStyle& style) {
    EndParagraph();
    m_body += "\\pard\\plain" + AlignmentWord(alignment);
    if (m_inTable)
        m_body += alignment == ReportAlign::Left ? "\\intbl\\li40" : "\\intbl";
    BreakPageIfWanted();
    m_body += Font(m_family, style);
    m_inParagraph = true;
    m_behindTable = false;
}

void CWordReport::BreakPageIfWanted() {
    if (std::exchange(m_pageBreak, false))
        m_body += "\\pagebb";
}

void CWordReport::EndParagraph() {
    if (m_inParagraph)
        m_body += "\\par\n";
    m_inParagraph = false;
}

void CWordReport::AddInvisibleParagraph(const char* content) {
    EndParagraph();
    m_body += "\\pard\\plain\\sl-20\\slmult0";
    BreakPageIfWanted();
    m_body += QByteArray("\\fs2 ") + content;
    m_behindTable = false;
}

void CWordReport::AddText(const QString& text, const TextStyle& style) {
    m_body += "{\\plain" + Font(m_family, style) + Escaped(text) + '}';
}

void CWordReport::AddPicture(const QImage& picture, const QSizeF& size) {
    QByteArray png;
    QBuffer buffer(&png);
    if (!buffer.open(QIODevice::WriteOnly) || !picture.save(&buffer, "PNG"))
        return;
    m_body += "{\\pict\\pngblip\\picw" + QByteArray::number(picture.width()) + "\\pich" +
              QByteArray::number(picture.height()) + "\\picwgoal" + Twips(size.width()) +
              "\\pichgoal" + Twips(size.height()) + '\n' + png.toHex() + '}';
}

// --- Tables

void CWordReport::BeginTable(const std::vector<double>& columnWidths, ReportAlign position) {
    EndParagraph();
    if (m_behindTable || m_pageBreak) // two tables with nothing between them would become one
        AddInvisibleParagraph("\\par\n");
    m_columnWidths = columnWidths;
    m_tablePosition = position;
    m_inTable = true;
}

void CWordReport::BeginRow(double height) {
    m_body += "\\trowd\\trgaph0\\trrh" + Twips(height);
    if (m_tablePosition != ReportAlign::Justified)
        m_body += "\\tr" + AlignmentWord(m_tablePosition).mid(1);
    double right = 0;
    for (const double width : m_columnWidths) {
        for (const char side : {'t', 'l', 'b', 'r'})
            m_body += QByteArray("\\clbrdr") + side + "\\brdrs\\brdrw10"; // half a point
        m_body += "\\cellx" + Twips(right += width);
    }
    m_body += '\n';
}

void CWordReport::EndCell() {
    if (!m_inParagraph)
        m_body += "\\pard\\plain\\intbl";
    m_body += "\\cell\n";
    m_inParagraph = false;
}

void CWordReport::EndRow() {
    m_body += "\\row\n";
}

void CWordReport::EndTable() {
    m_inTable = false;
    m_behindTable = true;
}

// --- Pages

void CWordReport::InsertPageBreak() {
    if (m_pageBreak)
        AddInvisibleParagraph("\\par\n");
    m_pageBreak = true;
}

void CWordReport::InsertSectionBreak(bool landscape) {
    AddInvisibleParagraph("\\sect\n");
    BeginSection(landscape);
}

FileWriter CWordReport::End() {
    EndParagraph();
    // A document ends with a paragraph, which might need a page of its own. With nothing but hidden
    // text it has no height.
    if (m_behindTable)
        AddInvisibleParagraph("{\\v  }");
    const QSizeF paper = m_setup.PaperSize(false);
    QByteArray head = "{\\rtf1\\ansi\\ansicpg1252\\uc1\\deff0{\\fonttbl";
    for (qsizetype i = 0; i < m_families.size(); ++i)
        head += "{\\f" + QByteArray::number(i) + "\\fnil " + Escaped(m_families[i]) + ";}";
    head += "}\n\\paperw" + PaperTwips(paper.width()) + "\\paperh" + PaperTwips(paper.height());
    head += "\\revisions\\revprot"; // what is changed afterwards stays marked
    FileWriter file;
    file.WriteBytes(head + '\n');
    file.WriteBytes(m_body);
    file.WriteBytes(QByteArray("}\n"));
    return file;
}
