#include "setup/microphone_signal.h"

#include <QTest>

#include <gtest/gtest.h>

namespace {

CLinkDataRecord Record(std::array<int32_t, 4> travelTimes = {}) {
    CLinkDataRecord record;
    record.flags = 1;
    record.travelTimes = travelTimes;
    return record;
}

TEST(MicrophoneSignal, NoSingleRecordTellsAPlaceOrThatItIsLost) {
    MicrophoneSignal signal;
    const auto take = [&](const CLinkDataRecord& record, bool heard = true) {
        return signal.Take(record, heard);
    };
    EXPECT_FALSE(take(Record({1900, 2500})));
    EXPECT_FALSE(take(Record({1902, 2501})));
    EXPECT_FALSE(take(Record({1901, 2502})));
    EXPECT_FALSE(take(Record(), false));
    EXPECT_FALSE(take(Record({2200, 9})));
    EXPECT_FALSE(take(Record({1901, 2501})));
    EXPECT_TRUE(signal.Present);
    EXPECT_EQ(signal.Times(), (std::array{1901, 2501, 0, 0}));

    QTest::qWait(600);
    take(Record({3000, 4000})); // somewhere else by now
    EXPECT_EQ(signal.Times(), (std::array{3000, 4000, 0, 0}));

    EXPECT_FALSE(take(Record(), false));
    QTest::qWait(600); // no records come
    EXPECT_FALSE(take(Record(), false));
    EXPECT_TRUE(QTest::qWaitFor([&] { return take(Record(), false); }, 10'000));
    EXPECT_FALSE(signal.Present);
    EXPECT_TRUE(take(Record({3000, 4000})));
    EXPECT_TRUE(take({}, false)) << "the instrument itself is lost";
}

} // namespace
