// Where the controls of the edit panel lie: wide below a scan, tall beside one.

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

void CCTL_DefectEdit::resizeEvent(QResizeEvent*) {
    using namespace panel;
    m_title.setGeometry(Edge, Edge, width() - 2 * Edge, TitleHeight);
    m_ends[StartEnd].setGeometry(StartControl);
    m_ends[FarEnd].setGeometry(EndControl);
    m_tall ? LayoutTall() : LayoutWide();
}

void CCTL_DefectEdit::LayoutWide() {
    using namespace panel;
    const int top = height() - Edge - ButtonHeight;
    const int buttonWidth = (StartControl.width() - 2 * Gap) / 3;
    for (int x = Edge; CSmallButton * button : {&m_apply, &m_undo, &m_delete})
        button->setGeometry(std::exchange(x, x + buttonWidth + Gap), top, buttonWidth,
                            ButtonHeight);
    const int columnWidth = width() - RightColumn - Edge;
    m_channelGroup.setGeometry(RightColumn, StartControl.top(), columnWidth,
                               2 * StartControl.height());
    for (int i = 0; QCheckBox & box : m_channels) {
        const QPoint place(Gap + i / 2 * (Box.width() + Gap), GroupTitle + Gap + i % 2 * 25);
        box.setGeometry({m_channelGroup.pos() + place, Box});
        ++i;
    }
    m_statusLabel.setGeometry(RightColumn, top - TitleHeight, columnWidth, TitleHeight);
    m_status.setGeometry(RightColumn, top, columnWidth, ButtonHeight);
}

void CCTL_DefectEdit::LayoutTall() {
    using namespace panel;
    constexpr int Top = EndControl.bottom() + 1 + Gap, ButtonWidth = 70;
    for (CParamControl& control : m_ends)
        control.resize(width() - 2 * Edge, control.height());
    const int pitch = (height() - Edge - Top - ButtonHeight) / 2;
    for (int y = Top; CSmallButton * button : {&m_apply, &m_undo, &m_delete})
        button->setGeometry(Edge, std::exchange(y, y + pitch), ButtonWidth, ButtonHeight);
    constexpr int Left = Edge + ButtonWidth + Gap;
    const int columnWidth = width() - Left - Edge;
    m_statusLabel.setGeometry(Left, Top - Edge, columnWidth, TitleHeight);
    m_status.setGeometry(Left, Top - Edge + TitleHeight, columnWidth, ButtonHeight);
    const int groupTop = m_status.geometry().bottom() + Gap;
    m_channelGroup.setGeometry(Left, groupTop, columnWidth, height() - Edge - groupTop);
    const int inRow = BoxesInTallRow(m_channels.size());
    for (int i = 0; QCheckBox & box : m_channels) {
        const QPoint place(Gap + i % inRow * Box.width(), GroupTitle + i / inRow * Box.height());
        box.setGeometry({m_channelGroup.pos() + place, Box});
        ++i;
    }
}
