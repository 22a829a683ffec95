#pragma once

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>

#include <functional>

/// Lets events happen until the condition holds; false when it never does.
inline bool WaitUntil(const std::function<bool()>& condition, int milliseconds = 30'000) {
    const QDeadlineTimer deadline(milliseconds);
    while (!condition()) {
        if (deadline.hasExpired())
            return false;
        // Inside a queued call, those that were queued behind it would wait for one more to come.
        QCoreApplication::sendPostedEvents();
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
        QThread::usleep(100);
    }
    return true;
}
