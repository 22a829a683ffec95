#pragma once

#include "foundation/registry.h"
#include "support/connected_instrument.h"
#include "ui/progress.h"
#include "ui/screen.h"
#include "views/live/live_ascan.h"
#include "views/live/rate_measurement.h"

/// The time that passes with what a live screen has heard, however busy the machine is: a second
/// for 100 A-scans, and none in a pause.
inline LiveTime TimeOfHeard(const Message& message) {
    const auto* record = message.Data<const CLinkDataRecord*>();
    const CChannelAScans* item =
        record && HearsInstrument() ? ActiveChannelItem(**record) : nullptr;
    return item ? item->scans.size() * std::chrono::milliseconds(10) : LiveTime();
}

/// A live screen along a line that lives by that time.
template <class Screen>
struct SteppedLineScreen : Screen {
    explicit SteppedLineScreen(ScanStage kind) {
        this->SetUp({.Scan = kind});
        this->show();
    }
    LiveTime Now() const override { return Time; }
    intptr_t OnMessage(const Message& message) override {
        if (this->Acquisition().Waiting() < 1) // else the instrument only has to answer
            Time += TimeOfHeard(message);
        return Screen::OnMessage(message);
    }
    bool IsCounting() const { return this->template findChild<CProgressDlg*>() != nullptr; }

    /// The A-scans a second that it stores below `key`, when it hears nothing for a while as it
    /// counts them.
    double RateDespite(ConnectedInstrument& instrument, const char* silence, const char* end,
                       const QString& key) {
        EXPECT_TRUE(WaitUntil([this] { return IsCounting(); }));
        instrument.Simulator.Order(silence);
        EXPECT_TRUE(WaitUntil([] { return !HearsInstrument(); }));
        Time += std::chrono::seconds(5);
        instrument.Simulator.Order(end);
        EXPECT_TRUE(WaitUntil([this] { return !IsCounting(); }));
        int32_t count = 0;
        CRegistry("KAVORN\\PELVISTA\\" + key).ReadInt("ProcessedAScans", count);
        return count / 3.0;
    }

    LiveTime Time{};
};
