#include "devtools/gallery/channel_sample.h"
#include "devtools/gallery/gallery.h"

#include <QTest>

#include <gtest/gtest.h>

/// The whole road from a key or a touch to the trace on the screen.
TEST(ChannelWindow, TraceAnswersToTheOperator) {
    const GalleryHouse house;
    ChannelSample window;
    window.show();
    CPulrec& channel = window.Channel();
    const auto seenHeight = [&] { return channel.CurrentAScan().GateA.PeakAmp; };

    QTest::keyClick(&window, Qt::Key_F6); // freeze
    ASSERT_EQ(channel.Freeze, FreezeMode::Frozen);
    const float frozen = seenHeight();
    ASSERT_GT(frozen, 0);
    QTest::qWait(150);
    EXPECT_EQ(seenHeight(), frozen) << "a frozen A-scan still moves";

    // The gain is the first page's first parameter.
    const float gain = channel.GetParamFloat(Param::Gain);
    QTest::keyClick(&window, Qt::Key_F1);
    QTest::keyClick(&window, Qt::Key_Left);
    EXPECT_LT(channel.GetParamFloat(Param::Gain), gain);
    EXPECT_LT(seenHeight(), frozen);

    auto* pages = window.findChild<CMenuControl*>();
    QTest::mouseClick(pages, Qt::LeftButton, {}, {pages->width() - 20, 10});
    EXPECT_EQ(channel.CurrentPage(), 7);

    QTest::keyClick(&window, Qt::Key_Escape);
    EXPECT_FALSE(window.isVisible());
}
