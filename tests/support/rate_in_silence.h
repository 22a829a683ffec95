#pragma once

#include "foundation/registry.h"
#include "support/connected_instrument.h"
#include "ui/progress.h"

#include <QTest>

/// The A-scans a second that a screen stores which `open` opens, and which hears nothing for so
/// long while it counts them. What is `held` up meanwhile comes afterwards.
inline double RateDespiteSilence(ConnectedInstrument& instrument, const QString& key,
                                 const std::function<const QWidget*()>& open, int milliseconds,
                                 bool held) {
    CRegistry stored("KAVORN\\PELVISTA\\" + key);
    stored.WriteInt("ProcessedAScans", 0);
    const QWidget* screen = open();
    const auto isCounting = [&] { return screen->findChild<CProgressDlg*>() != nullptr; };
    EXPECT_TRUE(WaitUntil(isCounting));
    QTest::qWait(300);
    if (held)
        instrument.Simulator.Order(QString("still %1").arg(milliseconds));
    else
        instrument.FallSilent(milliseconds);
    EXPECT_TRUE(WaitUntil([&] { return !isCounting(); }));
    int32_t count = 0;
    stored.ReadInt("ProcessedAScans", count);
    return count / 3.0;
}
