#pragma once

#include "simulator/simulated_instrument.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QHostAddress>
#include <QSemaphore>
#include <QThread>

#include <functional>

/// Lets events happen until the condition holds; false when it never does.
inline bool WaitUntil(const std::function<bool()>& condition, int milliseconds = 5000) {
    const QDeadlineTimer deadline(milliseconds);
    while (!condition()) {
        if (deadline.hasExpired())
            return false;
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
        QThread::usleep(100);
    }
    return true;
}

/// A loopback address of this test process alone, so that tests run side by side with the
/// instrument's fixed ports. `last` gives one process several.
inline QHostAddress OwnAddress(int last = 0) {
    const auto process = uint32_t(QCoreApplication::applicationPid());
    return QHostAddress(127u << 24 | (1 + process % 250) << 16 | (process / 250 % 250) << 8 |
                        uint32_t(1 + last));
}

/// A simulated instrument on a thread of its own.
class RunningSimulator : public QThread {
public:
    explicit RunningSimulator(CSimulatedInstrument::Options options = {}) : m_options(options) {
        if (m_options.Address.isNull())
            m_options.Address = OwnAddress();
        start();
        m_ready.acquire();
    }
    ~RunningSimulator() override {
        quit();
        wait();
    }

    QString Order(const QString& line) {
        QString answer;
        QMetaObject::invokeMethod(
            m_instrument, [&] { answer = m_instrument->Order(line); },
            Qt::BlockingQueuedConnection);
        return answer;
    }
    QString Address() const { return m_options.Address.toString(); }
    QString Error; ///< why it does not run

private:
    void run() override {
        CSimulatedInstrument instrument(m_options);
        m_instrument = &instrument;
        instrument.Start(&Error);
        m_ready.release();
        exec();
    }

    CSimulatedInstrument::Options m_options;
    CSimulatedInstrument* m_instrument = nullptr;
    QSemaphore m_ready;
};
