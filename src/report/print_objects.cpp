#include "report/print_objects.h"

#include "report/font_collection.h"
#include "report/word_report.h"

#include <algorithm>

// --- Lines

namespace {

/// A word, or a part of one, as it stands in a line.
struct TextFragment {
    QString Text;
    const CFontCollection::Entry* Font;
    double Width = 0;
    double Spacing = 0; ///< behind it
};

struct TextLine {
    std::vector<TextFragment> Fragments;
    double Width = 0;
    double Height = 0;
    double Ascent = 0;
    bool Stretched = false;

    void Add(TextFragment fragment) {
        Width += fragment.Width + fragment.Spacing;
        Height = std::max(Height, fragment.Font->LineHeight());
        Ascent = std::max(Ascent, fragment.Font->Ascent());
        Fragments.push_back(std::move(fragment));
    }
    void DropLastSpacing() {
        Width -= Fragments.back().Spacing;
        Fragments.back().Spacing = 0;
    }
    /// Widens the gaps between the words until the line fills the width.
    void Justify(double width) {
        double gaps = 0;
        for (const TextFragment& fragment : Fragments)
            gaps += fragment.Spacing;
        if (gaps <= 0)
            return;
        for (TextFragment& fragment : Fragments)
            fragment.Spacing *= 1 + (width - Width) / gaps;
        Width = width;
        Stretched = true;
    }
};

/// Fills lines word by word.
class LineBreaker {
public:
    LineBreaker(double width, bool justified) : m_width(width), m_justified(justified) {}

    void AddRun(QStringView rest, const CFontCollection::Entry& font) {
        const double space = font.Width(QStringLiteral(" "));
        while (true) {
            while (rest.startsWith(u' '))
                rest = rest.mid(1);
            if (rest.isEmpty())
                return;
            const qsizetype end = rest.indexOf(u' ');
            const QStringView word = end < 0 ? rest : rest.first(end);
            rest = rest.mid(word.size());
            AddWord(word.toString(), font, end < 0 ? 0 : space);
        }
    }
    /// The last line keeps its natural gaps.
    std::vector<TextLine> Finish() {
        EndLine(false);
        return std::move(m_lines);
    }

private:
    void AddWord(QString word, const CFontCollection::Entry& font, double spacing) {
        double width = font.Width(word);
        if (m_line.Width + width > m_width)
            EndLine(m_justified);
        while (width > m_width && word.size() > 1) {
            const qsizetype part = PartThatFits(word, font);
            if (part == word.size())
                break;
            const QString first = word.first(part);
            m_line.Add({first, &font, font.Width(first)});
            EndLine(false);
            word.remove(0, part);
            width = font.Width(word);
        }
        m_line.Add({word, &font, width, spacing});
    }
    /// At least one character, so that nothing is lost in a box that is too narrow.
    qsizetype PartThatFits(const QString& word, const CFontCollection::Entry& font) const {
        qsizetype part = word.size() - 1;
        while (part > 1 && font.Width(word.first(part)) > m_width)
            --part;
        return word[part - 1].isHighSurrogate() ? part + 1 : part;
    }
    void EndLine(bool justify) {
        if (m_line.Fragments.empty())
            return;
        m_line.DropLastSpacing();
        if (justify)
            m_line.Justify(m_width);
        m_lines.push_back(std::exchange(m_line, {}));
    }

    const double m_width;
    const bool m_justified;
    TextLine m_line;
    std::vector<TextLine> m_lines;
};

} // namespace

/// Words in one font are put down together, so that they can be underlined and searched for as
/// the text that they are; in a stretched line each has its own place.
static void PutLine(LayoutArea& area, const TextLine& line, ReportAlign alignment) {
    double x = area.AlignedLeft(line.Width, alignment);
    for (size_t i = 0; i < line.Fragments.size(); ++i) {
        const TextFragment* last = &line.Fragments[i];
        const double left = x;
        QString text = last->Text;
        while (!line.Stretched && last->Spacing > 0 && i + 1 < line.Fragments.size() &&
               line.Fragments[i + 1].Font == last->Font) {
            x += last->Width + last->Spacing;
            last = &line.Fragments[++i];
            text += u' ' + last->Text;
        }
        x += last->Width;
        area.AddText({left, area.Y(), x - left, line.Height}, line.Ascent, text, last->Font->Style);
        x += last->Spacing;
    }
}

// --- Paragraphs

void CParagraph::AppendText(const QString& text, const TextStyle& style) {
    if (m_runs.empty() || m_runs.back().Style != style)
        m_runs.push_back({text, style});
    else
        m_runs.back().Text += text;
}

void CParagraph::Layout(LayoutArea& area) const {
    LineBreaker breaker(area.Width(), m_alignment == ReportAlign::Justified);
    for (const TextRun& run : m_runs)
        breaker.AddRun(run.Text, area.Fonts().FindOrAddFont(run.Style));
    const std::vector<TextLine> lines = breaker.Finish();
    if (lines.empty()) {
        const double height = area.Fonts().FindOrAddFont(m_style).LineHeight();
        area.MakeRoom(height);
        area.Advance(height);
    }
    for (const TextLine& line : lines) {
        if (area.IsFull())
            return;
        area.MakeRoom(line.Height);
        PutLine(area, line, m_alignment);
        area.Advance(line.Height);
    }
}

void CParagraph::WriteToWord(CWordReport& word) const {
    word.BeginParagraph(m_alignment, m_style);
    for (const TextRun& run : m_runs)
        word.AddText(run.Text, run.Style);
}

// --- Pictures and page breaks

void CPicture::Layout(LayoutArea& area) const {
    area.MakeRoom(m_size.height());
    const double left = area.AlignedLeft(m_size.width(), m_alignment);
    area.AddPicture({QPointF(left, area.Y()), m_size}, m_picture);
    area.Advance(m_size.height());
}

void CPicture::WriteToWord(CWordReport& word) const {
    word.BeginParagraph(m_alignment, {});
    word.AddPicture(m_picture, m_size);
}

void CNewPage::WriteToWord(CWordReport& word) const {
    if (m_turn == PageTurn::Keep)
        word.InsertPageBreak();
    else
        word.InsertSectionBreak(m_turn == PageTurn::Landscape);
}
