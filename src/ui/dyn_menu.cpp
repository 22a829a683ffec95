#include "ui/dyn_menu.h"

#include "foundation/round.h"
#include "ui/fitting_text.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QMouseEvent>
#include <QPainter>

CDynMenu::CDynMenu(QWidget* parent) : QWidget(parent) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setFocusPolicy(Qt::TabFocus);
}

void CDynMenu::SetItems(const QStringList& texts) {
    m_texts = texts;
    update();
}

void CDynMenu::SetSelected(int item) {
    m_selected = item;
    update();
}

void CDynMenu::SetFontSize(int pixels) {
    m_fontSize = pixels;
    update();
}

QRect CDynMenu::ItemRect(int item) const {
    const int count = int(m_texts.size());
    const int itemWidth = width() / count;
    const int left = item * itemWidth;
    return {left, 0, item == count - 1 ? width() - left : itemWidth, height()};
}

void CDynMenu::Choose(int item) {
    if (item == m_selected || item < 0 || item >= m_texts.size())
        return;
    SetSelected(item);
    emit SelChanged(item);
}

void CDynMenu::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return;
    for (int item = 0; item < m_texts.size(); ++item)
        if (ItemRect(item).contains(event->position().toPoint()))
            return Choose(item);
}

void CDynMenu::keyPressEvent(QKeyEvent* event) {
    if (m_keyboardFocus && event->key() == Qt::Key_Left)
        Choose(m_selected - 1);
    else if (m_keyboardFocus && event->key() == Qt::Key_Right)
        Choose(m_selected + 1);
    else
        QWidget::keyPressEvent(event);
}

void CDynMenu::focusInEvent(QFocusEvent* event) {
    m_keyboardFocus =
        event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason;
    update();
}

void CDynMenu::focusOutEvent(QFocusEvent*) {
    m_keyboardFocus = false;
    update();
}

void CDynMenu::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const QColor background = ThemeColor(ThemePageTextSelected);
    painter.fillRect(rect(), background);
    if (m_texts.isEmpty())
        return;
    const int pixels = RoundToInt(m_fontSize > 0 ? m_fontSize * ZoomOf(*this) : 0.55 * height());
    painter.setFont(FittingFont(UiPixelFont(pixels), m_texts, ItemRect(0).width() - 4));
    for (int item = 0; item < m_texts.size(); ++item) {
        const QRect box = ItemRect(item);
        const bool selected = item == m_selected;
        painter.fillRect(box, ThemeGradient(selected ? ThemePageSelected : ThemePage, 2,
                                            box.topLeft(), box.bottomLeft()));
        painter.setPen(selected ? background : ThemeColor(ThemePageText));
        DrawFittingText(painter, box.adjusted(2, 0, -2, 0), m_texts[item]);
        if (selected && m_keyboardFocus)
            painter.drawRect(box.adjusted(2, 2, -3, -3));
    }
}
