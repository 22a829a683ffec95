// Where the controls of the edit panel lie: wide below a scan, tall beside one.

#include "ui/zoom.h"
#include "views/scan/defects/defect_edit.h"

#include <algorithm>

namespace panel {
constexpr int Edge = 2, Gap = 5;
constexpr int TitleHeight = 17, ButtonHeight = 26;
constexpr QRect StartControl(Edge, Edge + TitleHeight, 200, 40);
constexpr QRect EndControl = StartControl.translated(0, StartControl.height());
constexpr int RightColumn = StartControl.right() + 1 + Gap;
constexpr int StatusWidth = 100;
constexpr QSize Box(40, 22);
constexpr int GroupTitle = 22;

/// The tall panel has up to three rows of boxes, and grows wider only when they are full.
int BoxesInTallRow(size_t count) {
    return std::max(3, int(count + 2) / 3);
}
} // namespace panel

QSize CCTL_DefectEdit::sizeHint() const {
    using namespace panel;
    const int count = int(m_channels.size());
    if (m_tall) {
        const int inRow = BoxesInTallRow(m_channels.size());
        return {std::max(RightColumn - Gap, 80 + inRow * Box.width()) + Edge,
                200 + (count - 1) / inRow * Box.height()};
    }
    const int boxes = Gap + (count + 1) / 2 * (Box.width() + Gap);
    return {RightColumn + std::max(boxes, StatusWidth) + Edge, 147};
}

void CCTL_DefectEdit::SetTall(bool tall) {
    m_tall = tall;
    Layout();
}

void CCTL_DefectEdit::resizeEvent(QResizeEvent*) {
    Layout();
}

void CCTL_DefectEdit::Layout() {
    using namespace panel;
    const QSize size = DesignSize(*this);
    PlaceZoomed(m_title, {Edge, Edge, size.width() - 2 * Edge, TitleHeight});
    PlaceZoomed(m_ends[StartEnd], StartControl);
    PlaceZoomed(m_ends[FarEnd], EndControl);
    m_tall ? LayoutTall(size) : LayoutWide(size);
}

void CCTL_DefectEdit::LayoutWide(const QSize& size) {
    using namespace panel;
    const int top = size.height() - Edge - ButtonHeight;
    const int buttonWidth = (StartControl.width() - 2 * Gap) / 3;
    for (int x = Edge; CSmallButton * button : {&m_apply, &m_undo, &m_delete})
        PlaceZoomed(*button,
                    {std::exchange(x, x + buttonWidth + Gap), top, buttonWidth, ButtonHeight});
    const int columnWidth = size.width() - RightColumn - Edge;
    const QRect group(RightColumn, StartControl.top(), columnWidth, 2 * StartControl.height());
    PlaceZoomed(m_channelGroup, group);
    for (int i = 0; QCheckBox & box : m_channels) {
        const QPoint place(Gap + i / 2 * (Box.width() + Gap), GroupTitle + Gap + i % 2 * 25);
        PlaceZoomed(box, {group.topLeft() + place, Box});
        ++i;
    }
    PlaceZoomed(m_statusLabel, {RightColumn, top - TitleHeight, columnWidth, TitleHeight});
    PlaceZoomed(m_status, {RightColumn, top, columnWidth, ButtonHeight});
}

void CCTL_DefectEdit::LayoutTall(const QSize& size) {
    using namespace panel;
    constexpr int Top = EndControl.bottom() + 1 + Gap, ButtonWidth = 70;
    const int width = size.width() - 2 * Edge;
    PlaceZoomed(m_ends[StartEnd], {StartControl.topLeft(), QSize(width, StartControl.height())});
    PlaceZoomed(m_ends[FarEnd], {EndControl.topLeft(), QSize(width, EndControl.height())});
    const int pitch = (size.height() - Edge - Top - ButtonHeight) / 2;
    for (int y = Top; CSmallButton * button : {&m_apply, &m_undo, &m_delete})
        PlaceZoomed(*button, {Edge, std::exchange(y, y + pitch), ButtonWidth, ButtonHeight});
    constexpr int Left = Edge + ButtonWidth + Gap;
    const int columnWidth = size.width() - Left - Edge;
    PlaceZoomed(m_statusLabel, {Left, Top - Edge, columnWidth, TitleHeight});
    const QRect status(Left, Top - Edge + TitleHeight, columnWidth, ButtonHeight);
    PlaceZoomed(m_status, status);
    const int groupTop = status.bottom() + Gap;
    const QRect group(Left, groupTop, columnWidth, size.height() - Edge - groupTop);
    PlaceZoomed(m_channelGroup, group);
    const int inRow = BoxesInTallRow(m_channels.size());
    for (int i = 0; QCheckBox & box : m_channels) {
        const QPoint place(Gap + i % inRow * Box.width(), GroupTitle + i / inRow * Box.height());
        PlaceZoomed(box, {group.topLeft() + place, Box});
        ++i;
    }
}
