#include "ui/display_loss.h"

#include <QGuiApplication>
#include <QLibrary>
#include <QThread>

#include <X11/Xlib.h>
#include <csignal>
#include <cstdlib>
#include <utility>

static std::function<void()> atLoss;
static QtMessageHandler writeMessage = nullptr;

/// The words of Qt's platform plugins, which have no other sign for it.
static bool TellsOfTheLoss(const QString& message) {
    return message.startsWith(QLatin1String("The X11 connection broke")) ||
           message.startsWith(QLatin1String("The Wayland connection "));
}

static void EndAtLoss() {
    if (!atLoss)
        return;
    std::exchange(atLoss, {})();
    std::_Exit(1); // the callers of open dialogs must not go on
}

/// What nobody can send any more fills Xlib's buffer, or it has none, and Xlib crashes on a full
/// one.
static int MakeRoomInBuffer(Display* display) {
    constexpr int SmallestBuffer = 2048;
    auto* const it = _XPrivDisplay(display);
    const auto begin = it->private12;
    it->private13 = begin; // the next free byte
    it->private14 = begin + SmallestBuffer;
    return 0;
}

/// A window that is shown, hidden or changed speaks to the server. Xlib would end the process
/// there, in the midst of whatever is being saved: it must leave that to Qt's event loop.
static void KeepXlibFromExiting() {
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    QLibrary xlib(QStringLiteral("X11"), 6);
    const auto onError = decltype(&XSetIOErrorHandler)(xlib.resolve("XSetIOErrorHandler"));
    const auto onExit = decltype(&XSetIOErrorExitHandler)(xlib.resolve("XSetIOErrorExitHandler"));
    static const auto afterEach = decltype(&XSetAfterFunction)(xlib.resolve("XSetAfterFunction"));
    if (!x11 || !x11->display() || !onError || !onExit || !afterEach)
        return;
    onError([](Display* display) {
        afterEach(display, MakeRoomInBuffer);
        MakeRoomInBuffer(display);
        if (Provide<OpenGlStart>::Current())
            EndAtLoss();
        return 0;
    });
    onExit(
        x11->display(), [](Display*, void*) {}, nullptr);
}

/// By way of libICE Qt speaks with the session manager. Without that the desktop ends, too.
static void KeepIceFromExiting() {
    using OnError = void (*)(void* connection);
    QLibrary ice(QStringLiteral("ICE"), 6);
    if (const auto onError = (OnError(*)(OnError))ice.resolve("IceSetIOErrorHandler"))
        onError([](void*) { EndAtLoss(); });
}

static void OnQtMessage(QtMsgType type, const QMessageLogContext& context, const QString& text) {
    writeMessage(type, context, text);
    if (!TellsOfTheLoss(text))
        return;
    if (QThread::currentThread() == qApp->thread())
        EndAtLoss();
    else // one of Qt's own, which ends the process as soon as this returns
        QMetaObject::invokeMethod(qApp, EndAtLoss, Qt::BlockingQueuedConnection);
}

DisplayLoss::DisplayLoss(std::function<void()> onLoss) {
    atLoss = std::move(onLoss);
    KeepXlibFromExiting();
    KeepIceFromExiting();
    std::signal(SIGPIPE, SIG_IGN); // who reads Qt's warning may have gone with the display
    writeMessage = qInstallMessageHandler(OnQtMessage);
}

DisplayLoss::~DisplayLoss() {
    qInstallMessageHandler(writeMessage);
    atLoss = {};
}
