#pragma once

#include <QPointer>
#include <QSemaphore>
#include <QWidget>

#include <functional>
#include <optional>

/// Somebody who works with the running program as an inspector does: looks for a control, clicks
/// it, types, and waits for what comes. The mouse and the keys are those of the X server, so the
/// window manager and the event loop have their say. Lives on a thread of its own. Where something
/// does not come in time the tour ends with a picture of the screen and an error.
class Operator : QObject {
public:
    /// An area of a window. Where the window lies only the X server knows for sure: with a slow
    /// window manager, Qt goes on believing a new dialog to be in the corner of the screen.
    struct Spot {
        QPointer<QWidget> Window;
        WId WindowId;
        QRect Area;
        bool operator==(const Spot&) const = default;
    };
    /// Where something is; nothing while it isn't there. Called on the GUI thread.
    using Place = std::function<std::optional<Spot>()>;

    explicit Operator(QString pictureFolder) : m_folder(std::move(pictureFolder)) {}

    /// The control with this id, in a window of this class.
    static Place Control(const char* window, int id);
    /// The window itself, or any widget in it of this class.
    static Place Widget(const char* className);
    /// A visible button, label or field with exactly this text.
    static Place Text(const QString& text);
    /// A row of a list or tree that begins with this text.
    static Place Row(const QString& text);

    /// An entry of a menu that is open, or of a menu bar.
    static Place Entry(const QString& text);

    void Click(const Place& place, int button = 1) { ClickAt(place, {0.5, 0.5}, button); }
    void DoubleClick(const Place& place);
    /// Opens one menu after the other, by their texts.
    void Choose(const QStringList& entries);
    /// At a part of the width and height.
    void ClickAt(const Place& place, QPointF part, int button = 1);
    void MoveTo(const Place& place, QPointF part);
    void Drag(const Place& place, QPointF from, QPointF to);
    /// Keys wait until the window in which something was found last has the focus.
    void Type(const QString& text);
    /// For paths. Typed, they would open and close a list of completions, and each time the keys
    /// are lost until the window manager has given the focus back.
    void Paste(const QString& text);
    /// As xdotool names them: "Escape", "ctrl+s".
    void Key(const QString& key);

    void WaitFor(const Place& place) { Find(place); }
    void WaitUntil(const QString& what, const std::function<bool()>& condition);
    /// Runs on the GUI thread, between two events.
    static void Ask(const std::function<void()>& question);
    void Pause(int milliseconds);

    /// The whole screen, as "01 browser.png" and so on.
    void Picture(const QString& name);
    const QString& Folder() const { return m_folder; }

private:
    Spot Find(const Place& place);
    void MoveMouse(const Place& place, QPointF part);
    bool PointAt(const Spot& spot, QPointF part);
    void Press(const QStringList& arguments, int presses = 1);
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void WaitForFocus();
    void Run(const QStringList& arguments);
    [[noreturn]] void Fail(const QString& reason);

    const QString m_folder;
    int m_pictures = 0;
    QPoint m_mouse;
    QPointer<QWidget> m_window; ///< in which something was found last
    QSemaphore m_presses;       ///< of mouse buttons, that have reached the program
};
