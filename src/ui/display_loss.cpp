#include "ui/display_loss.h"

#include <QGuiApplication>
#include <QLibrary>
#include <QThread>

#include <utility>

static std::function<void()> atLoss;
static QtMessageHandler writeMessage = nullptr;

/// The words of Qt's platform plugins, which have no other sign for it.
static bool TellsOfTheLoss(const QString& message) {
    return message.startsWith(QLatin1String("The X11 connection broke")) ||
           message.startsWith(QLatin1String("The Wayland connection "));
}

/// A window that is hidden or changed speaks to the server. Xlib would end the process there.
static void KeepXlibFromExiting() {
    using Exit = void (*)(void* display, void* data);
    using SetExit = void (*)(void* display, Exit exit, void* data);
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    const auto setExit = SetExit(
        x11 ? QLibrary(QStringLiteral("X11"), 6).resolve("XSetIOErrorExitHandler") : nullptr);
    if (setExit)
        setExit(
            x11->display(), [](void*, void*) {}, nullptr);
}

static void OnQtMessage(QtMsgType type, const QMessageLogContext& context, const QString& text) {
    writeMessage(type, context, text);
    if (!atLoss || !TellsOfTheLoss(text) || QThread::currentThread() != qApp->thread())
        return;
    KeepXlibFromExiting();
    std::exchange(atLoss, {})();
}

DisplayLoss::DisplayLoss(std::function<void()> onLoss) {
    atLoss = std::move(onLoss);
    writeMessage = qInstallMessageHandler(OnQtMessage);
}

DisplayLoss::~DisplayLoss() {
    qInstallMessageHandler(writeMessage);
    atLoss = {};
}
