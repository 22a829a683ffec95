#include "setup/section_table.h"

#include "ui/theme.h"
#include "ui/zoom.h"

#include <numeric>

namespace {

constexpr int SectionWidth = 290, SectionGap = 5, SectionTitleHeight = 17;
constexpr int CellWidth = SectionWidth / 2, CellPadding = 3;
constexpr QPoint FirstSection(7, 10);
constexpr int CellTextFlags = Qt::AlignLeft | Qt::AlignVCenter | Qt::TextWordWrap;

QFont CellFont() {
    return UiFont(8, QFont::Normal);
}

std::vector<int> RowHeights(const QStringList& cells) {
    const QFontMetrics metrics(CellFont());
    std::vector<int> heights(size_t(cells.size() + 1) / 2, 16);
    for (size_t i = 0; const QString& cell : cells) {
        const QRect text =
            metrics.boundingRect(0, 0, CellWidth - 2 * CellPadding, 0, CellTextFlags, cell);
        int& height = heights[i++ % heights.size()];
        height = std::max(height, text.height() + 2);
    }
    return heights;
}

int SectionHeight(const SectionTable::Section& section) {
    const std::vector<int> rows = RowHeights(section.Rows);
    return std::accumulate(rows.begin(), rows.end(), SectionTitleHeight + 1);
}

void DrawSection(QPainter& painter, const SectionTable::Section& section, const QPoint& corner) {
    // The cells leave the lines between them.
    painter.fillRect(QRect(corner, QSize(SectionWidth + 1, SectionHeight(section))), Qt::black);
    painter.setPen(Qt::yellow);
    painter.setFont(UiFont(8));
    painter.drawText(QRect(corner + QPoint(5, 0), QSize(SectionWidth - 10, SectionTitleHeight)),
                     Qt::AlignVCenter, section.Title);

    painter.setPen(ThemeColor(ThemeReadoutText));
    painter.setFont(CellFont());
    const std::vector<int> heights = RowHeights(section.Rows);
    const int rows = int(heights.size());
    int top = corner.y() + SectionTitleHeight;
    for (int row = 0; row < rows; top += heights[size_t(row++)]) {
        for (const int column : {0, 1}) {
            const QRect cell(corner.x() + 1 + column * CellWidth, top + 1, CellWidth - 1,
                             heights[size_t(row)] - 1);
            painter.fillRect(cell, QColor((row + column) % 2 == 0 ? 0xF0F0F0 : 0xF8F8F8));
            painter.drawText(cell.adjusted(CellPadding, 0, 1 - CellPadding, 0), CellTextFlags,
                             section.Rows.value(row + column * rows));
        }
    }
}

} // namespace

void SectionTable::SetSections(std::vector<Section> sections) {
    m_sections = std::move(sections);
    m_corners.clear();
    int top = 0, next = FirstSection.y();
    for (const Section& section : m_sections) {
        const int column = int(m_corners.size() % 2);
        if (column == 0)
            top = next;
        m_corners.emplace_back(FirstSection.x() + column * (SectionWidth + SectionGap), top);
        next = std::max(next, top + SectionHeight(section) + SectionGap);
    }
    const int width = m_sections.size() > 1 ? 2 * SectionWidth + SectionGap : SectionWidth;
    m_size = {2 * FirstSection.x() + width, next + SectionGap};
    updateGeometry();
    update();
}

void SectionTable::paintEvent(QPaintEvent*) {
    ZoomedPainter painter(*this);
    painter.fillRect(QRect({}, painter.Size), ThemeColor(ThemeImageBackground));
    for (size_t i = 0; i < m_sections.size(); ++i)
        DrawSection(painter, m_sections[i], m_corners[i]);
}
