#pragma once

#include <QAbstractButton>
#include <QBasicTimer>

/// What the toolkit's buttons have in common: they command once per click, or again and again
/// while they are held.
class CHoldButton : public QAbstractButton {
    Q_OBJECT
public:
    explicit CHoldButton(QWidget* parent = nullptr);

    /// With an interval the first Command comes when the button goes down and the click at the
    /// end gives none. 0 turns it off.
    void SetAutoRepeat(int milliseconds);

    /// The operator came here with the Tab key: the button shows it, and Enter presses it.
    bool HasKeyboardFocus() const { return m_keyboardFocus; }
    /// Shows the focus however it came here: for a row of buttons with nothing else to focus.
    void SetAlwaysShowsFocus() { m_alwaysShowsFocus = true; }

signals:
    void Command();
    /// A held button was let go, or disabled.
    void RepeatEnd();

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    bool event(QEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    void StartRepeat();
    void EndRepeat();

    int m_interval = 0;
    bool m_keyboardFocus = false;
    bool m_alwaysShowsFocus = false;
    QBasicTimer m_timer; ///< runs while the button repeats
};

/// Whether the widget is a button that Enter presses.
bool HasKeyboardFocus(const QWidget* widget);

/// The general button of every dialog and control: text, icon or both on a raised face.
class CSmallButton : public CHoldButton {
    Q_OBJECT
public:
    explicit CSmallButton(QWidget* parent = nullptr) : CHoldButton(parent) {}
    explicit CSmallButton(const QString& text, QWidget* parent = nullptr);

    /// The icon is drawn at this size, above the text if there is one.
    void SetIcon(const QIcon& icon, int width, int height);
    /// Shows the pressed face also while the button isn't held.
    void SetPressed(bool latched);
    bool IsPressed() const { return m_latched; }
    void SetFontSize(double points);
    /// Gives buttons that stand together one size, at which all their texts fit. To be called
    /// when they have their places.
    static void SetCommonFontSize(std::initializer_list<CSmallButton*> buttons, double points);
    /// Diameter of the rounded corners; 0 for square ones.
    void SetCornerSize(int size);

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void DrawContent(QPainter& painter, const QColor& color) const;

    bool m_latched = false;
    double m_fontSize = 8;
    int m_cornerSize = 0;
};

/// The big button of the menu screens: a text, with the number of its key in a square if it has
/// one, or a picture.
class CLargeButton : public CHoldButton {
    Q_OBJECT
public:
    explicit CLargeButton(QWidget* parent = nullptr) : CHoldButton(parent) {}
    explicit CLargeButton(const QString& text, QWidget* parent = nullptr);

    void SetBadge(int number); ///< 0 for none
    void SetFontSize(double points);
    /// In place of the text; drawn at its own size.
    void SetImage(const QPixmap& image);

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void DrawText(QPainter& painter, const QRect& face, const QColor& color) const;

    int m_badge = 0;
    double m_fontSize = 18;
    QPixmap m_image;
};

/// What a scroll button or bar asks for; the numbers go into messages.
enum class ScrollCode {
    LineBack = 0,
    LineForward = 1,
    PageBack = 2,
    PageForward = 3,
    Track = 5, ///< the thumb is being dragged
    End = 8,
};

/// A small arrow beside a scan view that scrolls it while it is held: by lines, after ten of them
/// by pages. Disabled until its owner knows that there is something to scroll to.
class CScrollButton : public CHoldButton {
    Q_OBJECT
public:
    static constexpr int Size = 15;

    explicit CScrollButton(Qt::ArrowType direction, QWidget* parent = nullptr);

    QSize sizeHint() const override;

signals:
    void Scroll(ScrollCode code);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    Qt::ArrowType m_direction;
    int m_repeats = 0;
};
