#include "ui/key_target.h"

#include "ui/brightness.h"
#include "ui/buttons.h"
#include "ui/param_control.h"

#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QMenuBar>

#include <xcb/xproto.h>

/// The scopes that live now, in the order in which they were made.
static std::vector<const KeyTargetScope*>& Scopes() {
    static std::vector<const KeyTargetScope*> scopes;
    return scopes;
}

/// The window at the end of the chain of owners.
static const QWidget* RootWindow(const QWidget* widget) {
    const QWidget* window = widget ? widget->window() : nullptr;
    while (window && window->parentWidget())
        window = window->parentWidget()->window();
    return window;
}

static bool IsOwnedBy(const QWidget* widget, const QWidget* owner) {
    for (; widget; widget = widget->parentWidget())
        if (widget == owner)
            return true;
    return false;
}

KeyTargetScope::KeyTargetScope(const QWidget* window, TargetRef target, const KeyOptions& options)
    : Options(options), m_window(window), m_target(std::move(target)) {
    static uint64_t number = 0;
    m_number = ++number;
    Scopes().push_back(this);
}

KeyTargetScope::~KeyTargetScope() {
    std::erase(Scopes(), this);
}

const KeyTargetScope* KeyTargetScope::InForce(const QWidget* window) {
    const QWidget* root = RootWindow(window);
    const auto& scopes = Scopes();
    const auto last = std::find_if(scopes.rbegin(), scopes.rend(), [root](const auto* scope) {
        return scope->m_window && RootWindow(scope->m_window) == root;
    });
    return root && last != scopes.rend() ? *last : nullptr;
}

TargetRef KeyTargetOf(const QWidget* window) {
    const KeyTargetScope* scope = KeyTargetScope::InForce(window);
    return scope ? scope->m_target : TargetRef();
}

static InstrumentKey MapKeyToInstrumentKey(int key) {
    if (key >= Qt::Key_F1 && key <= Qt::Key_F12)
        return InstrumentKey(key - Qt::Key_F1 + 1);
    switch (key) {
    case Qt::Key_Left:
        return InstrumentKey::Left;
    case Qt::Key_Up:
        return InstrumentKey::Up;
    case Qt::Key_Right:
        return InstrumentKey::Right;
    case Qt::Key_Down:
        return InstrumentKey::Down;
    case Qt::Key_Escape:
        return InstrumentKey::Escape;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return InstrumentKey::Enter;
    }
    return InstrumentKey::None;
}

static bool IsArrow(InstrumentKey key) {
    return key >= InstrumentKey::Left && key <= InstrumentKey::Down;
}
static bool IsFunctionKey(InstrumentKey key) {
    return key >= InstrumentKey::F1 && key <= InstrumentKey::F12;
}

KeyRouter::KeyRouter(QObject* application) : QObject(application) {
    application->installEventFilter(this);
    qApp->installNativeEventFilter(this);
}

bool KeyRouter::eventFilter(QObject* receiver, QEvent* event) {
    if (event->type() == QEvent::ApplicationStateChange &&
        static_cast<QApplicationStateChangeEvent*>(event)->applicationState() !=
            Qt::ApplicationActive) // releases may go to another program now
        m_pressedFor = {}, m_f10Held = false;
    if (event->type() == QEvent::WindowBlocked) // a release that is on its way there gets lost
        m_f10Held = false;
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease)
        return false;
    if (!receiver->isWidgetType())
        return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    const Seen seen{&key, key.type(), key.key(), key.timestamp()};
    const QPointer<QObject> seenBy = std::exchange(m_seenBy, receiver);
    if (seen == m_seen && seenBy && receiver == seenBy->parent())
        return false;
    const bool taken = OnKeyEvent(static_cast<QWidget*>(receiver), key);
    m_seen = taken ? Seen() : seen;
    return taken;
}

/// No modifier of X11 has this bit.
static constexpr uint16_t RepeatedOnX11 = 1 << 15;

/// X11 repeats a key as a release and a press at one moment. Qt marks only some of them, and none
/// has its time any more when a screen reader has heard it first.
bool KeyRouter::nativeEventFilter(const QByteArray& type, void* event, qintptr*) {
    if (type != "xcb_generic_event_t")
        return false;
    auto& key = *static_cast<xcb_key_press_event_t*>(event);
    const int kind = key.response_type & 0x7f;
    if (kind == XCB_KEY_RELEASE)
        m_lastRelease = {key.detail, key.time};
    else if (kind == XCB_KEY_PRESS && key.detail == m_lastRelease.first &&
             key.time - m_lastRelease.second <= 1)
        key.state |= RepeatedOnX11;
    return false;
}

static bool IsRepeated(const QKeyEvent& event) {
    return event.isAutoRepeat() || (event.nativeModifiers() & RepeatedOnX11);
}

/// What a finger that stays on a key would do to the windows that come after the one it meant.
bool KeyRouter::IsStray(InstrumentKey key, const QWidget* window, bool press, bool repeated) {
    QPointer<const QWidget>& wentDownIn = m_wentDownIn[size_t(key)];
    if (press && !repeated) {
        wentDownIn = window;
        return false;
    }
    if (repeated && (key == InstrumentKey::Escape || key == InstrumentKey::Enter))
        return true;
    if (wentDownIn == window || (IsArrow(key) && QApplication::activePopupWidget()))
        return false; // a held arrow may walk through menus
    if (key == InstrumentKey::F10 && !repeated)
        m_f10Held = false;
    return true;
}

/// True when the key must not reach the focused control.
bool KeyRouter::OnKeyEvent(QWidget* receiver, const QKeyEvent& event) {
    const InstrumentKey key = MapKeyToInstrumentKey(event.key());
    if (key == InstrumentKey::None) // a list would look for an entry that begins with the digit
        return event.type() == QEvent::KeyPress && qobject_cast<QComboBox*>(receiver) &&
               CParamControl::TypeIntoSelected(*receiver->window(), event);
    const bool press = event.type() == QEvent::KeyPress;
    const bool repeated = IsRepeated(event);
    if (IsStray(key, receiver->window(), press, repeated))
        return true;
    const KeyTargetScope* scope = KeyTargetScope::InForce(receiver);
    const bool keepsKeys =
        QApplication::activePopupWidget() ||
        (qobject_cast<QMenuBar*>(receiver) && !IsFunctionKey(key)) ||
        (receiver->window()->isModal() && scope && !IsOwnedBy(scope->m_window, receiver->window()));
    // A button that was reached with Tab is pressed by Enter, as everywhere.
    const bool pressesButton = key == InstrumentKey::Enter && HasKeyboardFocus(receiver);
    uint64_t& pressedFor = m_pressedFor[size_t(key)];
    if (!scope || keepsKeys || pressesButton) {
        pressedFor = 0;
        return false;
    }
    if (key == InstrumentKey::F10 && (press || !repeated))
        m_f10Held = press;
    if (!press && repeated) // X11 repeats releases as well
        return scope->Options.ArrowCapture || !IsArrow(key);
    if (press) {
        if (repeated)
            Send(scope->m_target, {MessageId::KeyRepeat, int(key)});
        // The release before this repeat may have passed for the last one, and has counted then.
        if (repeated && IsFunctionKey(key))
            return m_f10Held;
        pressedFor = scope->m_number;
        return Press(key, *scope);
    }
    if (std::exchange(pressedFor, 0) != scope->m_number)
        return false;
    return Release(key, *scope);
}

bool KeyRouter::Press(InstrumentKey key, const KeyTargetScope& scope) {
    // The handlers may end the scope.
    const TargetRef target = scope.m_target;
    const KeyOptions options = scope.Options;
    if (m_f10Held && key != InstrumentKey::F10) {
        m_pressedFor[size_t(InstrumentKey::F10)] = 0; // it served as a modifier
        m_pressedFor[size_t(key)] = 0;
        if (!IsArrow(key)) {
            Send(target, {MessageId::F10Key, int(key)});
        } else if (key == InstrumentKey::Left || key == InstrumentKey::Right) {
            StepBrightness(key == InstrumentKey::Right);
        }
        return true;
    }
    if (IsArrow(key)) {
        if (options.ArrowsOnPress)
            Post(target, {MessageId::InstrumentKey, int(key)});
        return options.ArrowCapture || key == InstrumentKey::Up || key == InstrumentKey::Down;
    }
    return !IsFunctionKey(key) && options.EscEnterCapture;
}

bool KeyRouter::Release(InstrumentKey key, const KeyTargetScope& scope) {
    const TargetRef target = scope.m_target;
    const KeyOptions options = scope.Options;
    if (IsArrow(key)) {
        if (options.ArrowReleases)
            Send(target, {MessageId::ArrowReleased, int(key)});
        if (!options.ArrowsOnPress)
            Send(target, {MessageId::InstrumentKey, int(key)});
        return options.ArrowCapture;
    }
    Send(target, {MessageId::InstrumentKey, int(key)});
    return IsFunctionKey(key) || options.EscEnterCapture;
}
