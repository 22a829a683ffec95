#include "ui/sub_menu.h"

#include "foundation/round.h"
#include "ui/theme.h"

#include <QMouseEvent>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleOption>

/// Pixels of the design in a menu whose letters have grown.
static int Grown(int pixels, const QFont& font) {
    return RoundToInt(double(pixels) * font.pixelSize() / MenuFont().pixelSize());
}

namespace {
class ListStyle : public QProxyStyle {
public:
    int pixelMetric(PixelMetric metric, const QStyleOption* option,
                    const QWidget* widget) const override {
        switch (metric) {
        case PM_MenuPanelWidth:
            return 1;
        case PM_MenuHMargin:
        case PM_MenuVMargin:
        case PM_MenuDesktopFrameWidth:
            return 0;
        default:
            return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }

    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                           const QWidget* widget) const override {
        const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        if (type != CT_MenuItem || !item)
            return QProxyStyle::sizeFromContents(type, option, size, widget);
        if (item->menuItemType == QStyleOptionMenuItem::Separator)
            return {size.width(), Grown(10, item->font)};
        const QFontMetrics metrics(item->font);
        const bool opens = item->menuItemType == QStyleOptionMenuItem::SubMenu;
        return {metrics.size(Qt::TextShowMnemonic, item->text).width() +
                    Grown(opens ? 25 : 20, item->font),
                metrics.height() + Grown(6, item->font)};
    }

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override {
        if (element == PE_PanelMenu)
            return painter->fillRect(option->rect, ThemeColor(ThemeSubMenu));
        if (element != PE_FrameMenu)
            return QProxyStyle::drawPrimitive(element, option, painter, widget);
        painter->setPen(ThemeColor(ThemeMenuText));
        painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
    }

    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override {
        if (element == CE_MenuEmptyArea)
            return;
        const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        if (element == CE_MenuItem && item)
            DrawItem(*item, *painter);
        else
            QProxyStyle::drawControl(element, option, painter, widget);
    }

private:
    static void DrawItem(const QStyleOptionMenuItem& item, QPainter& painter) {
        const bool enabled = item.state & State_Enabled;
        const bool hot = enabled && item.state & State_Selected;
        const QRect& box = item.rect;
        const QColor color = ThemeColor(!enabled ? ThemeMenuTextDisabled
                                        : hot    ? ThemeMenuHotText
                                                 : ThemeMenuText);
        const int middle = box.center().y();
        const auto grown = [&item](int pixels) { return Grown(pixels, item.font); };
        if (item.menuItemType == QStyleOptionMenuItem::Separator)
            return painter.fillRect(box.left() + 3, middle, box.width() - 6, 1, color);
        painter.fillRect(box, ThemeColor(hot ? ThemeMenuHot : ThemeSubMenu));
        if (item.checked)
            painter.fillRect(box.left() + grown(3), middle - grown(2), grown(5), grown(5), color);
        painter.setFont(item.font);
        painter.setPen(color);
        painter.drawText(box.adjusted(grown(11), 0, 0, 0),
                         Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine |
                             Qt::TextHideMnemonic,
                         item.text);
        if (item.menuItemType != QStyleOptionMenuItem::SubMenu)
            return;
        const int length = grown(3);
        for (int column = 0; column < length; ++column) {
            const int reach = length - 1 - column; // up and down
            painter.fillRect(box.right() - grown(5) + column, middle - reach, 1, 2 * reach + 1,
                             color);
        }
    }
};
} // namespace

CSubMenu::CSubMenu(QWidget* parent) : QMenu(parent) {
    auto* style = new ListStyle;
    style->setParent(this);
    setStyle(style);
    setFont(MenuFont());
}

void CSubMenu::mouseReleaseEvent(QMouseEvent* event) {
    const QAction* item = actionAt(event->position().toPoint());
    if (!item || !item->isSeparator()) // a touch beside an entry doesn't close the list
        QMenu::mouseReleaseEvent(event);
}
