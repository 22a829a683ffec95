#include "platform/awake.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingReply>

static QDBusPendingCall TellDesktop(const QString& method, const QVariantList& arguments) {
    const QString service = QStringLiteral("org.freedesktop.ScreenSaver");
    QDBusMessage call = QDBusMessage::createMethodCall(
        service, QStringLiteral("/org/freedesktop/ScreenSaver"), service, method);
    call.setArguments(arguments);
    return QDBusConnection::sessionBus().asyncCall(call);
}

KeepAwake::KeepAwake()
    : m_wish(
          TellDesktop(QStringLiteral("Inhibit"), {QCoreApplication::applicationName(),
                                                  QStringLiteral("An instrument is connected")})) {}

KeepAwake::~KeepAwake() {
    // The answer may still be on its way.
    auto* answer = new QDBusPendingCallWatcher(m_wish, qApp);
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, [answer] {
        if (const QDBusPendingReply<uint> number = *answer; number.isValid())
            TellDesktop(QStringLiteral("UnInhibit"), {number.value()});
        answer->deleteLater();
    });
}
