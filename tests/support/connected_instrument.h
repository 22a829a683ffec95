#pragma once

#include "link/instrument_connection.h"
#include "link/instrument_link.h"
#include "link/instrument_startup.h"
#include "simulator/running_simulator.h"
#include "support/wait_until.h"

#include <QTimer>

#include <gtest/gtest.h>

/// A simulated instrument as Operate leaves it: found, connected and ready, with no screen active.
/// Make it after the settings store, the preferences and the channel list are provided; the test
/// program links `simulated_instrument`.
struct ConnectedInstrument {
    explicit ConnectedInstrument(const CSimulatedInstrument::Options& options = {})
        : Simulator(options) {
        EXPECT_EQ(Simulator.Error, "");
        Operate();
    }
    ~ConnectedInstrument() { CurrentInstrument() = {}; }

    /// Also after a lost connection.
    void Operate() {
        CInstrumentSearch search;
        QObject::connect(&search, &CInstrumentSearch::InstrumentFound, [&](const auto& reply) {
            Startup.Begin(reply, Simulator.Address(), CInstrumentStartup::Purpose::Operate);
        });
        bool ready = false;
        QObject::connect(
            &Startup, &CInstrumentStartup::Ended, &search,
            [&](CalibrationAnswer answer) { ready = answer == CalibrationAnswer::Ready; });
        search.SendDiscoveryRequest(QHostAddress(Simulator.Address()));
        EXPECT_TRUE(WaitUntil([&] { return ready; }, 30'000));
    }

    /// As when the program begins anew. The instrument may keep what it was told.
    void Reconnect() {
        Simulator.Order("lose");
        EXPECT_TRUE(WaitUntil([] { return !InstrumentLink().IsConnected(); }));
        Operate();
    }

    /// As the menus do before they lead to a scan.
    static void Calibrate(CalibrationKind kind, CalibrationFile file) {
        std::optional<CalibrationAnswer> answer;
        CalibrationExchange exchange;
        exchange.Start(kind, file, [&](CalibrationAnswer given) { answer = given; });
        EXPECT_TRUE(WaitUntil([&] { return answer.has_value(); }, 30'000));
        EXPECT_EQ(answer, CalibrationAnswer::Ready);
    }
    static void CalibrateForLineScan(CalibrationFile file) {
        const bool timed = CurrentInstrument().HardwareGeneration >= 2;
        Calibrate(timed ? CalibrationKind::TimedLineScan : CalibrationKind::LineScan, file);
    }

    /// Waits for so many more A-scans.
    [[nodiscard]] bool Measures(long count) {
        const auto shots = [&] { return Simulator.Order("shots").toLong(); };
        const long before = shots();
        return WaitUntil([&] { return shots() >= before + count; });
    }
    /// Waits until the instrument has done all that it was told, and the program has heard of that
    /// and of a record behind it.
    [[nodiscard]] bool IsHeardOut() {
        // Means nothing as a channel, nor as the motor's height to the screens that wait here.
        const double sign = ++m_signs;
        const QByteArray bytes = MakePayload(sign);
        InstrumentLink().Send(Command::Command4115, sign);
        if (!WaitUntil([&] { return Simulator.Received(4115).contains(bytes); }) || !Measures(1))
            return false;
        Simulator.Order("send 8208 " + bytes.toHex());
        return WaitUntil([&] { return CurrentInstrument().MotorZ == sign; });
    }

    /// From now on the instrument neither hears nor sends for so long.
    void FallSilent(int milliseconds) {
        if (milliseconds == 0)
            return;
        Simulator.Order("silence on");
        QTimer::singleShot(milliseconds, &Connection, [this] { Simulator.Order("silence off"); });
    }

    RunningSimulator Simulator;
    CInstrumentConnection Connection;
    CInstrumentStartup Startup{Connection};

private:
    int m_signs = 0;
};
