#pragma once

#include "report/report_page.h"

#include <limits>

class PrintFlow;

enum class PageTurn { Keep, Portrait, Landscape };

/// A box on a page in which print objects are put one below another. It keeps the place where the
/// next one begins. This plain one never ends: a table cell, or the title at the top of a page.
class LayoutArea {
public:
    enum Overflow { Shown, Clipped };
    LayoutArea(ReportPage& page, const QRectF& box, CFontCollection& fonts, Overflow overflow);
    virtual ~LayoutArea() = default;

    double Left() const { return m_box.left(); }
    double Width() const { return m_box.width(); }
    double Y() const { return m_y; }
    /// What is left below; without end where there is no next page.
    double Room() const { return m_end - m_y; }
    /// Nothing that is put here now would be seen.
    bool IsFull() const { return m_overflow == Clipped && m_y >= m_box.bottom(); }
    /// Where a line or picture of this width begins.
    double AlignedLeft(double width, ReportAlign alignment) const;

    /// Turns the page when something of this height fits only there. What fits on no page begins
    /// at the top of one.
    void MakeRoom(double height);
    virtual void NewPage(PageTurn) {}
    void Advance(double height) { m_y += height; }

    ReportPage& Page() { return *m_page; }
    CFontCollection& Fonts() { return m_fonts; }
    void AddText(const QRectF& place, double ascent, const QString& text, const TextStyle& style);
    void AddPicture(const QRectF& place, const QImage& picture);

protected:
    /// For whoever calls Continue before anything is put here.
    explicit LayoutArea(CFontCollection& fonts) : m_fonts(fonts) {}
    void Continue(ReportPage& page, const QRectF& box, double top, double end);

private:
    QRectF ClipFor(const QRectF& place) const;

    ReportPage* m_page = nullptr;
    QRectF m_box;
    CFontCollection& m_fonts;
    Overflow m_overflow = Shown;
    double m_top = 0;
    double m_y = 0;
    double m_end = std::numeric_limits<double>::infinity();
};

/// The pages of a report, each with the title at its top.
class PagedArea : public LayoutArea {
public:
    PagedArea(const PageSetup& setup, const PrintFlow& title, CFontCollection& fonts);

    void NewPage(PageTurn turn) override;
    std::vector<ReportPage> TakePages();

private:
    struct Title {
        ReportPage Page;
        double Height = 0;
    };
    Title LayOutTitle(const PrintFlow& title, bool landscape);
    void BeginPage(bool landscape);
    /// A last page with nothing but the title, as blank lines leave it that no longer fitted
    /// before.
    void DropBlankPage();

    const PageSetup m_setup;
    std::vector<ReportPage> m_pages;
    Title m_titles[2]; ///< portrait, landscape
};
