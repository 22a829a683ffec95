#include "ui/menu_bar.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "ui/sub_menu.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QPointer>
#include <QProxyStyle>
#include <QStyleOption>

static constexpr int Border = 2;   ///< around the entries of the bar
static constexpr int EntryGap = 5; ///< between them

namespace {
class BarStyle : public QProxyStyle {
public:
    int pixelMetric(PixelMetric metric, const QStyleOption* option,
                    const QWidget* widget) const override {
        const int gap = Grown(EntryGap, widget), border = Grown(Border, widget);
        switch (metric) {
        case PM_MenuBarItemSpacing:
            return gap;
        case PM_MenuBarHMargin:
            return border - gap; // there is a gap before the first entry, too
        case PM_MenuBarVMargin:
            return border;
        case PM_MenuBarPanelWidth:
            return 0;
        default:
            return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }

    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                           const QWidget* widget) const override {
        if (type == CT_MenuBarItem)
            return size + QSize(Grown(8, widget), Grown(6, widget));
        return QProxyStyle::sizeFromContents(type, option, size, widget);
    }

    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override {
        if (element == CE_MenuBarEmptyArea)
            return painter->fillRect(option->rect, ThemeColor(ThemeBackground));
        const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        if (element != CE_MenuBarItem || !item)
            return QProxyStyle::drawControl(element, option, painter, widget);
        const bool enabled = item->state & State_Enabled;
        const bool hot = enabled && item->state & State_Selected;
        painter->fillRect(item->rect, ThemeColor(ThemeMenuItem));
        if (hot)
            painter->fillRect(item->rect.adjusted(1, 1, -1, -1), ThemeColor(ThemeMenuHot));
        painter->setFont(widget->font());
        painter->setPen(ThemeColor(!enabled ? ThemeMenuTextDisabled
                                   : hot    ? ThemeMenuHotText
                                            : ThemeMenuText));
        painter->drawText(item->rect, Qt::AlignCenter | Qt::TextSingleLine | Qt::TextHideMnemonic,
                          item->text);
    }

private:
    static int Grown(int length, const QWidget* bar) {
        return RoundToInt(length * (bar ? ZoomOf(*bar) : 1));
    }
};
} // namespace

CMyMenuBar::CMyMenuBar(QWidget* parent) : QMenuBar(parent) {
    setNativeMenuBar(false);
    auto* style = new BarStyle;
    style->setParent(this);
    setStyle(style);
    setFont(MenuFont());
    setContextMenuPolicy(Qt::PreventContextMenu);
}

void CMyMenuBar::PlaceOnTop() {
    UpdateFont();
    setGeometry(0, 0, parentWidget()->width(), sizeHint().height());
}

void CMyMenuBar::UpdateFont() {
    SetZoomedFont(*this, MenuFont());
    for (CSubMenu* list : findChildren<CSubMenu*>())
        list->setFont(font());
}

/// Either button opens a list.
static QMouseEvent AsLeftButton(const QMouseEvent& event) {
    return {event.type(),   event.position(),  event.globalPosition(), Qt::LeftButton,
            Qt::LeftButton, event.modifiers(), event.pointingDevice()};
}

void CMyMenuBar::mousePressEvent(QMouseEvent* event) {
    QMouseEvent left = AsLeftButton(*event);
    QMenuBar::mousePressEvent(&left);
}

void CMyMenuBar::mouseReleaseEvent(QMouseEvent* event) {
    QMouseEvent left = AsLeftButton(*event);
    QMenuBar::mouseReleaseEvent(&left);
}

void CMyMenuBar::keyPressEvent(QKeyEvent* event) {
    QMenuBar::keyPressEvent(event);
    if (!activeAction()) // Qt keeps the focus where nobody had it before
        clearFocus();
}

/// Qt would leave the bar highlighted, and in charge of the keys, until a second Esc.
void CMyMenuBar::GiveKeysBack() {
    if (QApplication::activePopupWidget() || window()->focusWidget() != this)
        return;
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    keyPressEvent(&escape);
}

void CMyMenuBar::SetMenu(const std::vector<MenuEntry>& entries) {
    // Qt comes back to the entry that it is running, whose dialog may still be open.
    clear();
    for (CSubMenu* list : findChildren<CSubMenu*>(Qt::FindDirectChildrenOnly)) {
        list->setParent(nullptr, list->windowFlags());
        m_replaced.emplace_back(list);
    }
    for (QAction* entry : findChildren<QAction*>(Qt::FindDirectChildrenOnly)) {
        entry->setParent(nullptr);
        m_replaced.emplace_back(entry);
    }
    if (m_commandsRunning == 0)
        m_replaced.clear();
    AddEntries(this, entries);
    UpdateFont();
}

static constexpr char TextIdProperty[] = "textId";

static QString Escaped(QString text) {
    return text.replace(u'&', QStringLiteral("&&"));
}

void CMyMenuBar::AddEntries(QWidget* menu, const std::vector<MenuEntry>& entries) {
    for (const MenuEntry& entry : entries) {
        QAction* action;
        if (entry.Items.empty()) {
            action = new QAction(menu);
            action->setSeparator(entry.TextId == Text::NoText && entry.Id == 0);
            connect(action, &QAction::triggered, this, [this, action, id = entry.Id] {
                if (action->isCheckable())
                    action->toggle(); // back again
                const QPointer self(this);
                ++m_commandsRunning;
                emit Command(id);
                if (self)
                    --m_commandsRunning;
            });
        } else {
            auto* subMenu = new CSubMenu(menu);
            AddEntries(subMenu, entry.Items);
            action = subMenu->menuAction();
            if (menu == this)
                connect(subMenu, &QMenu::aboutToHide, this, &CMyMenuBar::GiveKeysBack,
                        Qt::QueuedConnection);
        }
        action->setText(Escaped(LangText(entry.TextId)));
        action->setProperty(TextIdProperty, int(entry.TextId));
        action->setData(entry.Id);
        menu->addAction(action);
    }
}

void CMyMenuBar::changeEvent(QEvent* event) {
    QMenuBar::changeEvent(event);
    if (event->type() != QEvent::LanguageChange)
        return;
    UpdateFont();
    for (QAction* action : findChildren<QAction*>())
        if (const int text = action->property(TextIdProperty).toInt())
            action->setText(Escaped(LangText(Text(text))));
}

QAction* CMyMenuBar::Find(int id) const {
    if (id == 0)
        return nullptr;
    for (QAction* action : findChildren<QAction*>())
        if (action->data().toInt() == id)
            return action;
    return nullptr;
}

void CMyMenuBar::SetItemText(int id, const QString& text) {
    QAction* item = Find(id);
    if (!item || text.trimmed().isEmpty())
        return;
    item->setText(Escaped(text.trimmed()));
    item->setProperty(TextIdProperty, {}); // each file dialog looks like a change of language
}

void CMyMenuBar::ShowItem(int id, bool on) {
    if (QAction* item = Find(id))
        item->setVisible(on);
}

void CMyMenuBar::EnableItem(int id, bool on) {
    if (QAction* item = Find(id))
        item->setEnabled(on);
}

void CMyMenuBar::CheckItem(int id, bool on) {
    if (QAction* item = Find(id)) {
        item->setCheckable(true);
        item->setChecked(on);
    }
}

bool CMyMenuBar::IsItemChecked(int id) const {
    const QAction* item = Find(id);
    return item && item->isChecked();
}
