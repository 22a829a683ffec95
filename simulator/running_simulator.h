#pragma once

#include "simulator/simulated_instrument.h"

#include <QCoreApplication>
#include <QSemaphore>
#include <QThread>

/// A loopback address of this process alone, so that tests and tours run side by side with the
/// instrument's fixed ports. `last` gives one process several.
inline QHostAddress OwnAddress(int last = 0) {
    const auto process = uint32_t(QCoreApplication::applicationPid());
    return QHostAddress(127u << 24 | (1 + process % 250) << 16 | (process / 250 % 250) << 8 |
                        uint32_t(1 + last));
}

/// A simulated instrument on a thread of its own. SIMULATOR_HABITS="cycles 2.5, noise 5" gives
/// those habits to all that a test starts.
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

    /// Puts a question to the instrument on its thread:
    /// Ask([](auto& instrument) { return instrument.ZeroCalibrations(); }).
    template <class Question>
    auto Ask(Question question) {
        std::decay_t<decltype(question(*m_instrument))> answer{};
        QMetaObject::invokeMethod(
            m_instrument, [&] { answer = question(*m_instrument); }, Qt::BlockingQueuedConnection);
        return answer;
    }
    QString Order(const QString& line) {
        return Ask([&](auto& instrument) { return instrument.Order(line); });
    }
    ChannelSetup Channel(int number = 1) {
        return Ask([&](auto& instrument) { return instrument.Channel(number); });
    }
    /// The payloads of the commands with this code, oldest first.
    QList<QByteArray> Received(int32_t code) {
        QList<QByteArray> payloads;
        for (const auto& command : Ask([](auto& instrument) { return instrument.Commands(); }))
            if (command.Code == code)
                payloads << command.Payload;
        return payloads;
    }
    QString Address() const { return m_options.Address.toString(); }
    QString Error; ///< why it does not run

private:
    void run() override {
        CSimulatedInstrument instrument(m_options);
        for (const QString& habit : qEnvironmentVariable("SIMULATOR_HABITS").split(','))
            instrument.TakeHabit(habit);
        m_instrument = &instrument;
        instrument.Start(&Error);
        m_ready.release();
        exec();
    }

    CSimulatedInstrument::Options m_options;
    CSimulatedInstrument* m_instrument = nullptr;
    QSemaphore m_ready;
};
