#pragma once

#include "report/layout_area.h"

class CWordReport;

/// One thing in the flow of a report. It can put itself on pages and write itself into a Word
/// document, as often as wanted.
class CPrintObject {
public:
    virtual ~CPrintObject() = default;
    virtual void Layout(LayoutArea& area) const = 0;
    virtual void WriteToWord(CWordReport& word) const = 0;
    virtual bool IsPageBreak() const { return false; }
    virtual bool IsBlankLine() const { return false; }
};

class CNewPage : public CPrintObject {
public:
    explicit CNewPage(PageTurn turn) : m_turn(turn) {}
    void Layout(LayoutArea& area) const override { area.NewPage(m_turn); }
    void WriteToWord(CWordReport& word) const override;
    bool IsPageBreak() const override { return true; }

private:
    PageTurn m_turn;
};

/// Text in one or several styles, broken into lines. Without text it is a blank line.
class CParagraph : public CPrintObject {
public:
    CParagraph(const TextStyle& style, ReportAlign alignment)
        : m_style(style), m_alignment(alignment) {}

    void AppendText(const QString& text, const TextStyle& style);
    void SetAlignment(ReportAlign alignment) { m_alignment = alignment; }
    bool IsBlankLine() const override { return m_runs.empty(); }

    void Layout(LayoutArea& area) const override;
    void WriteToWord(CWordReport& word) const override;

private:
    struct TextRun {
        QString Text;
        TextStyle Style;
    };
    TextStyle m_style; ///< of the blank line
    ReportAlign m_alignment;
    std::vector<TextRun> m_runs;
};

class CPicture : public CPrintObject {
public:
    CPicture(const QImage& picture, const QSizeF& size, ReportAlign alignment)
        : m_picture(picture), m_size(size), m_alignment(alignment) {}
    void Layout(LayoutArea& area) const override;
    void WriteToWord(CWordReport& word) const override;

private:
    QImage m_picture;
    QSizeF m_size;
    ReportAlign m_alignment;
};
