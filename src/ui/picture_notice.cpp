#include "ui/picture_notice.h"

#include "foundation/round.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QEvent>
#include <QStyle>

#include <algorithm>

PictureNotice::PictureNotice(QWidget& picture) : QLabel(&picture) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setStyleSheet(QStringLiteral("background: #ffe000; color: black; border: 1px solid black;"));
    setWordWrap(true);
    setAlignment(Qt::AlignCenter);
    hide();
    picture.installEventFilter(this);
}

void PictureNotice::Say(const QString& text, Qt::Alignment side) {
    if (text == this->text() && side == m_side)
        return;
    m_side = side;
    setText(text);
    setVisible(!text.isEmpty());
    Place();
    raise();
}

bool PictureNotice::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::Resize)
        Place();
    return false;
}

void PictureNotice::Place() {
    const double zoom = ZoomOf(*parentWidget());
    const int edge = RoundToInt(25 * zoom);
    setFont(UiFont(10 * zoom));
    setContentsMargins(edge / 3, edge / 6, edge / 3, edge / 6);
    const QRect room = parentWidget()->contentsRect().adjusted(edge, 0, -edge, 0);
    const int width = std::min(sizeHint().width(), room.width());
    const QSize size(width, heightForWidth(width));
    setGeometry(QStyle::alignedRect(Qt::LeftToRight, m_side | Qt::AlignVCenter, size, room));
}
