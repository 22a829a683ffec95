#include "ascan/ascan_painter.h"
#include "link/calibration_exchange.h"
#include "model/channel/channel_list.h"
#include "platform/settings_store.h"
#include "setup/zero_calibration.h"
#include "support/connected_instrument.h"
#include "support/dialog_script.h"

TEST(ZeroCalibration, CalibratesOnOpeningAndOnRequestAndStopsTheInstrumentHoweverItEnds) {
    SettingsStore settings;
    const Provide<SettingsStore> provideSettings{settings};
    ChannelsSettingsManager channels;
    const Provide<ChannelsSettingsManager> provide{channels};
    ConnectedInstrument instrument;
    const ActiveScreenScope menu({}, {1});
    bool ready = false;
    CalibrationExchange exchange;
    exchange.Start(CalibrationKind::AScans, CalibrationFile::Main,
                   [&](CalibrationAnswer answer) { ready = answer == CalibrationAnswer::Ready; });
    ASSERT_TRUE(WaitUntil([&] { return ready; }));

    CZeroCalib dialog;
    dialog.Create();
    const auto& view = dialog.Control<CAScanPainter>(CZeroCalib::Trace).View();
    EXPECT_TRUE(WaitUntil([&] { return !view.Drawing.Trace.empty(); }));
    instrument.Simulator.Order("silence on");
    EXPECT_TRUE(WaitUntil([&] { return view.Drawing.Trace.empty(); }, 20'000));
    instrument.Simulator.Order("silence off");
    dialog.Control<QAbstractButton>(CZeroCalib::Calibrate).click();
    PressKeys(dialog, {InstrumentKey::Escape});
    EXPECT_TRUE(WaitUntil([&] {
        return instrument.Simulator.Received(int(Command::Calibration)).last() == QByteArray(1, 0);
    }));
    EXPECT_EQ(instrument.Simulator.Ask([](auto& s) { return s.ZeroCalibrations(); }), 2);
}
