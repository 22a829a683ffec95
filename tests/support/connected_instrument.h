#pragma once

#include "link/instrument_connection.h"
#include "link/instrument_startup.h"
#include "simulator/running_simulator.h"
#include "support/wait_until.h"

#include <gtest/gtest.h>

/// A simulated instrument as Operate leaves it: found, connected and ready, with no screen active.
/// Make it after the settings store, the preferences and the channel list are provided; the test
/// program links `simulated_instrument`.
struct ConnectedInstrument {
    explicit ConnectedInstrument(const CSimulatedInstrument::Options& options = {})
        : Simulator(options) {
        EXPECT_EQ(Simulator.Error, "");
        CInstrumentSearch search;
        QObject::connect(&search, &CInstrumentSearch::InstrumentFound, [&](const auto& reply) {
            Startup.Begin(reply, Simulator.Address(), CInstrumentStartup::Purpose::Operate);
        });
        bool ready = false;
        QObject::connect(&Startup, &CInstrumentStartup::Ended, &search,
                         [&](CalibrationAnswer answer) { ready = IsReady(answer); });
        search.SendDiscoveryRequest(QHostAddress(Simulator.Address()));
        EXPECT_TRUE(WaitUntil([&] { return ready; }, 30'000));
    }
    ~ConnectedInstrument() { CurrentInstrument() = {}; }

    RunningSimulator Simulator;
    CInstrumentConnection Connection;
    CInstrumentStartup Startup{Connection};
};
