#include "ui/buttons.h"

#include "foundation/language.h"
#include "ui/fitting_text.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QKeyEvent>
#include <QPainter>
#include <QPainterPath>

CHoldButton::CHoldButton(QWidget* parent) : QAbstractButton(parent) {
    setFocusPolicy(Qt::TabFocus); // a touch leaves the focus in the edit that the button serves
    connect(this, &QAbstractButton::pressed, this, &CHoldButton::StartRepeat);
    connect(this, &QAbstractButton::released, this, &CHoldButton::EndRepeat);
    connect(this, &QAbstractButton::clicked, this, [this] {
        if (m_interval == 0)
            emit Command();
    });
}

void CHoldButton::SetAutoRepeat(int milliseconds) {
    m_interval = std::max(milliseconds, 0);
    if (!m_timer.isActive())
        return;
    if (m_interval > 0)
        m_timer.start(m_interval, Qt::PreciseTimer, this);
    else
        EndRepeat();
}

void CHoldButton::StartRepeat() {
    if (m_interval == 0 || m_timer.isActive())
        return;
    m_timer.start(m_interval, Qt::PreciseTimer, this);
    emit Command();
}

void CHoldButton::EndRepeat() {
    if (!m_timer.isActive())
        return;
    m_timer.stop();
    emit RepeatEnd();
}

void CHoldButton::timerEvent(QTimerEvent* event) {
    if (event->timerId() == m_timer.timerId())
        emit Command();
    else
        QAbstractButton::timerEvent(event);
}

void CHoldButton::keyPressEvent(QKeyEvent* event) {
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!enter || !m_keyboardFocus)
        return QAbstractButton::keyPressEvent(event);
    if (m_interval == 0)
        click();
    else
        emit Command();
}

void CHoldButton::focusInEvent(QFocusEvent* event) {
    m_keyboardFocus = m_alwaysShowsFocus || event->reason() == Qt::TabFocusReason ||
                      event->reason() == Qt::BacktabFocusReason;
    QAbstractButton::focusInEvent(event);
}

void CHoldButton::focusOutEvent(QFocusEvent* event) {
    m_keyboardFocus = false;
    QAbstractButton::focusOutEvent(event);
}

bool CHoldButton::event(QEvent* event) {
    // Whatever opened over the window swallows the release.
    if (event->type() == QEvent::WindowDeactivate && isDown()) {
        setDown(false);
        EndRepeat();
    }
    if (event->type() == QEvent::ToolTipChange && text().isEmpty())
        setAccessibleName(toolTip()); // a picture says nothing to a screen reader
    return QAbstractButton::event(event);
}

void CHoldButton::hideEvent(QHideEvent* event) {
    QAbstractButton::hideEvent(event);
    EndRepeat();
}

bool HasKeyboardFocus(const QWidget* widget) {
    const auto* button = qobject_cast<const CHoldButton*>(widget);
    return button && button->HasKeyboardFocus();
}

// --- CSmallButton

CSmallButton::CSmallButton(const QString& text, QWidget* parent) : CHoldButton(parent) {
    setText(text);
}

void CSmallButton::SetIcon(const QIcon& icon, int width, int height) {
    setIcon(icon);
    setIconSize(icon.isNull() ? QSize(0, 0) : QSize(width, height));
}

void CSmallButton::SetPressed(bool latched) {
    m_latched = latched;
    update();
}

void CSmallButton::SetFontSize(double points) {
    m_fontSize = points;
    updateGeometry();
    update();
}

void CSmallButton::SetCornerSize(int size) {
    m_cornerSize = std::max(size, 0);
    update();
}

void CSmallButton::SetCommonFontSize(std::initializer_list<CSmallButton*> buttons, double points) {
    double common = points;
    for (const CSmallButton* button : buttons) {
        const QFont font = UiFont(points);
        const QFont fitting = FittingFont(font, {button->text()}, DesignSize(*button).width() - 6);
        common = std::min(common, points * fitting.pixelSize() / font.pixelSize());
    }
    for (CSmallButton* button : buttons)
        button->SetFontSize(common);
}

QSize CSmallButton::sizeHint() const {
    const QFontMetrics metrics(UiFont(m_fontSize));
    return QSize(metrics.horizontalAdvance(text()) + 16, metrics.height() + 12)
        .expandedTo(iconSize() + QSize(12, 12));
}

void CSmallButton::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const bool pressed = isEnabled() && (isDown() || m_latched);
    const int first = pressed ? ThemeSmallButtonFacePressed : ThemeSmallButtonFace;
    painter.setRenderHint(QPainter::Antialiasing, m_cornerSize > 0);
    painter.setPen(Qt::NoPen);
    const auto fill = [&](int inset, const QBrush& brush) {
        const double radius = std::max(m_cornerSize / 2.0 - inset, 0.0);
        painter.setBrush(brush);
        painter.drawRoundedRect(rect().adjusted(inset, inset, -inset, -inset), radius, radius);
    };
    fill(0, ThemeColor(ThemeSmallButtonOuterLine));
    fill(1, ThemeColor(pressed ? ThemeSmallButtonInnerLinePressed : ThemeSmallButtonInnerLine));
    fill(2, ThemeGradient(first, 3, QPointF(2, 0), QPointF(width() - 2, 0)));

    const QColor color = ThemeColor(!isEnabled() ? ThemeSmallButtonTextDisabled
                                    : pressed    ? ThemeSmallButtonTextPressed
                                                 : ThemeSmallButtonText);
    if (HasKeyboardFocus()) {
        painter.setBrush(Qt::NoBrush);
        painter.setPen(color);
        painter.drawRect(rect().adjusted(3, 3, -4, -4));
    }
    if (pressed)
        painter.translate(1, 1);
    DrawContent(painter, color);
}

void CSmallButton::DrawContent(QPainter& painter, const QColor& color) const {
    const double zoom = ZoomOf(*this);
    painter.setFont(UiFont(m_fontSize * zoom));
    painter.setPen(color);
    const int textHeight = text().isEmpty() ? 0 : painter.fontMetrics().height();
    const QSize picture = icon().isNull() ? QSize(0, 0) : iconSize() * zoom;
    QStringList lines = text().split(u'\n');
    if (int(lines.size()) * textHeight + picture.height() > height())
        lines = {text()};
    int top = (height() - int(lines.size()) * textHeight - picture.height()) / 2;
    if (!icon().isNull()) {
        icon().paint(&painter, (width() - picture.width()) / 2, top, picture.width(),
                     picture.height(), Qt::AlignCenter,
                     isEnabled() ? QIcon::Normal : QIcon::Disabled,
                     isDown() || m_latched ? QIcon::On : QIcon::Off);
        top += picture.height();
    }
    for (const QString& line : std::as_const(lines)) {
        DrawFittingText(painter, QRect(3, top, width() - 6, textHeight), line, TextCut::AtTheEdge);
        top += textHeight;
    }
}

// --- CLargeButton

static constexpr int LargeBorder = 6;

CLargeButton::CLargeButton(const QString& text, QWidget* parent) : CHoldButton(parent) {
    setText(text);
}

void CLargeButton::SetBadge(int number) {
    m_badge = number;
    update();
}

void CLargeButton::SetFontSize(double points) {
    m_fontSize = points;
    updateGeometry();
    update();
}

void CLargeButton::SetImage(const QPixmap& image) {
    m_image = image;
    update();
}

QSize CLargeButton::sizeHint() const {
    const QFontMetrics metrics(UiFont(m_fontSize, QFont::Bold, 2));
    return {metrics.horizontalAdvance(text()) + 4 * LargeBorder + metrics.height(),
            metrics.height() + 4 * LargeBorder};
}

void CLargeButton::paintEvent(QPaintEvent*) {
    ZoomedPainter painter(*this);
    const bool pressed = isEnabled() && isDown();
    const QRect whole({}, painter.Size);
    for (int ring = 0; ring < 3; ++ring)
        painter.fillRect(whole.adjusted(2 * ring, 2 * ring, -2 * ring, -2 * ring),
                         ThemeColor(ThemeFrameOuter - ring));
    const QRect face = whole.adjusted(LargeBorder, LargeBorder, -LargeBorder, -LargeBorder);
    painter.fillRect(face,
                     ThemeGradient(pressed ? ThemeLargeButtonFacePressed : ThemeLargeButtonFace, 3,
                                   face.topLeft(), QPointF(face.left(), face.bottom() + 1)));

    const QColor color = ThemeColor(!isEnabled() ? ThemeLargeButtonTextDisabled
                                    : pressed    ? ThemeLargeButtonTextPressed
                                                 : ThemeLargeButtonText);
    painter.setPen(color);
    if (HasKeyboardFocus())
        painter.drawRect(face.adjusted(2, 2, -3, -3));
    if (pressed)
        painter.translate(1, 1);
    if (m_image.isNull())
        return DrawText(painter, face, color);
    QRect place(QPoint(), m_image.deviceIndependentSize().toSize());
    place.moveCenter(face.center());
    // With all its pixels: QIcon::paint doesn't know that the painter is scaled.
    painter.drawPixmap(place, QIcon(m_image).pixmap(place.size(), m_image.devicePixelRatio(),
                                                    isEnabled() ? QIcon::Normal : QIcon::Disabled));
}

void CLargeButton::DrawText(QPainter& painter, const QRect& face, const QColor& color) const {
    painter.setFont(UiFont(m_fontSize, QFont::Bold, 2));
    if (m_badge == 0)
        return DrawFittingText(painter, face.adjusted(2, 0, -2, 0), text());

    constexpr int gap = 6;
    const QString number = QString::number(m_badge);
    const QFontMetrics metrics = painter.fontMetrics();
    const int side = std::max(metrics.height(), metrics.horizontalAdvance(number) + 3);
    const int textWidth = metrics.horizontalAdvance(text());
    const int left = std::max(face.left() + 1, face.center().x() - (textWidth + side + gap) / 2);
    const QRect square(left, face.center().y() - side / 2, side, side);
    painter.setPen(color);
    painter.drawRect(square.adjusted(0, 0, -1, -1));
    painter.drawText(square, Qt::AlignCenter, number);
    const int textLeft = square.right() + 1 + gap;
    const QRect box(textLeft, face.top(), std::min(textWidth, face.right() - textLeft),
                    face.height());
    DrawFittingText(painter, box, text());
}

// --- CScrollButton

CScrollButton::CScrollButton(Qt::ArrowType direction, QWidget* parent)
    : CHoldButton(parent), m_direction(direction) {
    resize(Size, Size);
    setFocusPolicy(Qt::NoFocus);
    setEnabled(false);
    SetAutoRepeat(100);
    setAccessibleName(LangText(direction == Qt::LeftArrow    ? Text::ToTheLeft
                               : direction == Qt::RightArrow ? Text::ToTheRight
                               : direction == Qt::UpArrow    ? Text::Upwards
                                                             : Text::Downwards));
    connect(this, &CHoldButton::RepeatEnd, this, [this] { m_repeats = 0; });
    connect(this, &CHoldButton::Command, this, [this] {
        const bool forward = m_direction == Qt::RightArrow || m_direction == Qt::DownArrow;
        const bool page = m_repeats++ > 10;
        emit Scroll(ScrollCode((page ? 2 : 0) + (forward ? 1 : 0)));
    });
}

QSize CScrollButton::sizeHint() const {
    return QSize(Size, Size) * ZoomOf(*this);
}

void CScrollButton::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const bool pressed = isEnabled() && isDown();
    painter.fillRect(rect(), ThemeColor(ThemeSmallButtonOuterLine));
    painter.fillRect(rect().adjusted(1, 1, -1, -1),
                     ThemeGradient(pressed ? ThemeLargeButtonFacePressed : ThemeLargeButtonFace, 3,
                                   QPointF(0, 1), QPointF(0, height() - 1)));
    const double angle = m_direction == Qt::UpArrow      ? 0
                         : m_direction == Qt::RightArrow ? 90
                         : m_direction == Qt::DownArrow  ? 180
                                                         : 270;
    const double unit = std::min(width(), height()) / 15.0;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(QRectF(rect()).center());
    painter.rotate(angle);
    painter.scale(unit, unit);
    painter.setPen(Qt::NoPen);
    painter.setBrush(ThemeColor(isEnabled() ? ThemeSmallButtonText : ThemeSmallButtonTextDisabled));
    const QPointF arrow[] = {{0, -3.2}, {4, 2}, {-4, 2}};
    painter.drawPolygon(arrow, 3);
}
