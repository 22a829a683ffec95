#include "report/layout_area.h"

#include "report/print_flow.h"

static constexpr double Tolerance = 0.001; // mm; sums of row heights are not exact

LayoutArea::LayoutArea(ReportPage& page, const QRectF& box, CFontCollection& fonts,
                       Overflow overflow)
    : m_page(&page), m_box(box), m_fonts(fonts), m_overflow(overflow), m_top(box.top()),
      m_y(box.top()) {}

void LayoutArea::Continue(ReportPage& page, const QRectF& box, double top, double end) {
    m_page = &page;
    m_box = box;
    m_top = m_y = top;
    m_end = end;
}

double LayoutArea::AlignedLeft(double width, ReportAlign alignment) const {
    const double rest = Width() - width;
    if (alignment == ReportAlign::Right)
        return Left() + rest;
    return alignment == ReportAlign::Centre ? Left() + rest / 2 : Left();
}

void LayoutArea::MakeRoom(double height) {
    if (height > Room() + Tolerance && m_y > m_top)
        NewPage(PageTurn::Keep);
}

QRectF LayoutArea::ClipFor(const QRectF& place) const {
    const QRectF seen = m_box.adjusted(-Tolerance, -Tolerance, Tolerance, Tolerance);
    return m_overflow == Shown || seen.contains(place) ? QRectF() : m_box;
}

void LayoutArea::AddText(const QRectF& place, double ascent, const QString& text,
                         const TextStyle& style) {
    m_page->Texts.push_back({place.topLeft() + QPointF(0, ascent), text, style, ClipFor(place)});
}

void LayoutArea::AddPicture(const QRectF& place, const QImage& picture) {
    m_page->Pictures.push_back({place, picture, ClipFor(place)});
}

// --- Pages

PagedArea::PagedArea(const PageSetup& setup, const PrintFlow& title, CFontCollection& fonts)
    : LayoutArea(fonts),
      m_setup(setup), m_titles{LayOutTitle(title, false), LayOutTitle(title, true)} {
    BeginPage(setup.Landscape);
}

PagedArea::Title PagedArea::LayOutTitle(const PrintFlow& title, bool landscape) {
    Title result;
    result.Page.Landscape = landscape;
    LayoutArea area(result.Page, {QPointF(), m_setup.TextArea(landscape)}, Fonts(), Shown);
    title.Layout(area);
    result.Height = area.Y();
    return result;
}

void PagedArea::BeginPage(bool landscape) {
    DropBlankPage();
    const Title& title = m_titles[landscape];
    m_pages.push_back(title.Page);
    const QRectF box(QPointF(), m_setup.TextArea(landscape));
    Continue(m_pages.back(), box, title.Height, box.height());
}

void PagedArea::NewPage(PageTurn turn) {
    BeginPage(turn == PageTurn::Keep ? Page().Landscape : turn == PageTurn::Landscape);
}

void PagedArea::DropBlankPage() {
    if (m_pages.size() < 2)
        return;
    const ReportPage& last = m_pages.back();
    const ReportPage& title = m_titles[last.Landscape].Page;
    if (last.Texts.size() == title.Texts.size() && last.Pictures.size() == title.Pictures.size())
        m_pages.pop_back();
}

std::vector<ReportPage> PagedArea::TakePages() {
    DropBlankPage();
    return std::move(m_pages);
}
