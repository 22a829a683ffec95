#pragma once

#include "foundation/registry.h"
#include "support/connected_instrument.h"
#include "ui/progress.h"
#include "ui/screen.h"
#include "views/live/rate_measurement.h"

/// A live screen along a line whose time passes only when the test says so, however busy the
/// machine is.
template <class Screen>
struct SteppedLineScreen : Screen {
    explicit SteppedLineScreen(ScanStage kind) {
        this->SetUp({.Scan = kind});
        this->show();
    }
    LiveTime Now() const override { return Time; }
    bool IsCounting() const { return this->template findChild<CProgressDlg*>() != nullptr; }

    /// The A-scans a second that it stores below `key`, when it hears nothing for a while as it
    /// counts them.
    double RateDespite(ConnectedInstrument& instrument, const char* silence, const char* end,
                       const QString& key) {
        using namespace std::chrono_literals;
        while (!IsCounting() && instrument.IsHeardOut())
            Time += 1s;
        instrument.Simulator.Order(silence);
        EXPECT_TRUE(WaitUntil([] { return !HearsInstrument(); }));
        Time += 5s;
        instrument.Simulator.Order(end);
        EXPECT_TRUE(WaitUntil([] { return HearsInstrument(); }) && instrument.Measures(600));
        Time += 3s;
        EXPECT_TRUE(WaitUntil([this] { return !IsCounting(); }));
        int32_t count = 0;
        CRegistry("KAVORN\\PELVISTA\\" + key).ReadInt("ProcessedAScans", count);
        return count / 3.0;
    }

    LiveTime Time{};
};
