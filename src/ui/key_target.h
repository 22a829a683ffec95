#pragma once

#include "foundation/messages.h"

#include <QAbstractNativeEventFilter>
#include <QObject>
#include <QPointer>

#include <array>

class QKeyEvent;
class QWidget;

/// The keys of the instrument. On a desktop F1 to F12, the arrows, Esc and Enter stand in for
/// them. They reach a screen as MessageId::InstrumentKey, with this as its code.
enum class InstrumentKey {
    None = 0,
    F1 = 1,
    F2,
    F3,
    F4,
    F5,
    F6,
    F7,
    F8,
    F9,
    F10,
    F11,
    F12,
    Left = 13,
    Up = 14,
    Right = 15,
    Down = 16,
    Escape = 17,
    Enter = 18,
};

/// How a key target wants its keys.
struct KeyOptions {
    bool ArrowsOnPress = false;  ///< arrows come when pressed instead of when released
    bool ArrowReleases = false;  ///< a released arrow also sends MessageId::ArrowReleased
    bool ArrowCapture = false;   ///< arrows never reach the focused control
    bool EscEnterCapture = true; ///< neither do Esc and Enter
};

/// Takes the instrument keys of a top-level window, and of the dialogs that it owns, for as long
/// as this object lives; whoever had them before has them again afterwards. Scopes may end in any
/// order. Without a target the keys are taken and ignored.
class KeyTargetScope {
public:
    /// `window` is any widget of the window whose keys are meant.
    KeyTargetScope(const QWidget* window, TargetRef target, const KeyOptions& options = {});
    ~KeyTargetScope();
    KeyTargetScope(const KeyTargetScope&) = delete;
    KeyTargetScope& operator=(const KeyTargetScope&) = delete;

    KeyOptions Options; ///< may change while the scope lives

private:
    friend class KeyRouter;
    friend TargetRef KeyTargetOf(const QWidget* window);
    static const KeyTargetScope* InForce(const QWidget* window);

    QPointer<const QWidget> m_window;
    TargetRef m_target;
    uint64_t m_number; ///< tells it from a later scope at the same address
};

/// Who gets the instrument keys of the window that this widget belongs to.
TargetRef KeyTargetOf(const QWidget* window);

/// Turns keys into instrument keys and sends them to the key target of the window with the focus.
/// The application has one. Menus, opened lists, and modal dialogs that did not take the keys get
/// theirs untouched. One rule holds for all windows: Esc and Enter never repeat, and a key counts
/// only in the window in which it went down.
class KeyRouter : public QObject, public QAbstractNativeEventFilter {
public:
    explicit KeyRouter(QObject* application);

    bool eventFilter(QObject* receiver, QEvent* event) override;
    bool nativeEventFilter(const QByteArray& type, void* event, qintptr*) override;
    static bool IsF10Held() { return m_f10Held; }

private:
    bool IsStray(InstrumentKey key, const QWidget* window, bool press, bool repeated);
    bool OnKeyEvent(QWidget* receiver, const QKeyEvent& event);
    bool Press(InstrumentKey key, const KeyTargetScope& scope);
    bool Release(InstrumentKey key, const KeyTargetScope& scope);

    /// The scope that had the keys when each key went down; 0 for none. A release that belongs to
    /// somebody else's press reaches nobody.
    std::array<uint64_t, 19> m_pressedFor{};
    std::array<QPointer<const QWidget>, 19> m_wentDownIn;
    std::pair<uint8_t, uint32_t> m_lastRelease; ///< which key of the keyboard, and when
    static inline bool m_f10Held = false;

    /// The event that was decided last: it comes again for each parent that it climbs to.
    struct Seen {
        const QKeyEvent* Event = nullptr;
        int Type = 0, Key = 0;
        uint64_t Time = 0;
        bool operator==(const Seen&) const = default;
    } m_seen;
    QPointer<QObject> m_seenBy;
};
