#include "ui/page_menu.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "model/channel/pulrec.h"
#include "ui/fitting_text.h"
#include "ui/theme.h"

#include <QMouseEvent>
#include <QPainter>

static constexpr Text PageTexts[CMenuControl::PageCount] = {
    Text::General, Text::Pulser, Text::Receiver, Text::GateA,
    Text::GateB,   Text::Alarms, Text::DacPage,  Text::MeasurePage};

CMenuControl::CMenuControl(QWidget* parent) : QWidget(parent) {
    setAttribute(Qt::WA_OpaquePaintEvent);
}

QRect CMenuControl::PageRect(int page) const {
    const int left = page * width() / PageCount, right = (page + 1) * width() / PageCount;
    return {left, 0, right - left, height()};
}

void CMenuControl::SelectPage(int page) {
    if (page < 0 || page >= PageCount)
        return;
    m_selected = page;
    update();
    if (QAccessible::isActive()) {
        QAccessibleEvent change(this, QAccessible::DescriptionChanged);
        QAccessible::updateAccessibility(&change);
    }
    m_channel->SelectPage(page);
    emit PageSelected(page);
}

QString CMenuControl::SpokenName() const {
    return LangText(Text::ParameterPages);
}

QString CMenuControl::SpokenValue() const {
    return LangText(PageTexts[m_selected]);
}

void CMenuControl::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return;
    for (int page = 0; page < PageCount; ++page)
        if (page != m_selected && PageRect(page).contains(event->position().toPoint()))
            return SelectPage(page);
}

void CMenuControl::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), ThemeColor(ThemePanel));
    QStringList texts;
    for (const Text text : PageTexts)
        texts << LangText(text);
    painter.setFont(
        FittingFont(UiPixelFont(RoundToInt(height() * 0.5)), texts, width() / PageCount - 4));
    for (int page = 0; page < PageCount; ++page) {
        const QRect tab = PageRect(page);
        const bool selected = page == m_selected;
        painter.fillRect(tab, ThemeGradient(selected ? ThemePageSelected : ThemePage, 2,
                                            tab.topLeft(), tab.bottomLeft()));
        painter.setPen(ThemeColor(selected ? ThemePageTextSelected : ThemePageText));
        DrawFittingText(painter, tab.adjusted(2, 0, -2, 0), texts[page]);
    }
}
