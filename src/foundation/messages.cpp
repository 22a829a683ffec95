#include "foundation/messages.h"

#include <QCoreApplication>

intptr_t Send(const TargetRef& target, const Message& message) {
    MessageTarget* receiver = target.Get();
    return receiver ? receiver->OnMessage(message) : 0;
}

void Post(const TargetRef& target, Message message) {
    if (QCoreApplication* application = QCoreApplication::instance())
        QMetaObject::invokeMethod(
            application, [target, message = std::move(message)] { Send(target, message); },
            Qt::QueuedConnection);
}
