#include "ui/scroll_bar.h"

#include <QElapsedTimer>
#include <QTest>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {
/// A bar whose owner follows it, as the curve offsets of a channel do.
struct Bar : CCScrollBar {
    Bar() : CCScrollBar(Qt::Vertical) {
        resize(20, 200);
        SetScrollInfo({.Min = -30, .Max = 39, .Page = 10});
        SetScrollPos(0);
        connect(this, &CCScrollBar::Scroll, this, [this](ScrollCode code) {
            Codes.push_back(code);
            Tracked.push_back(TrackPos());
            if (Follows)
                SetScrollPos(PositionFor(code));
        });
        show();
    }
    void Press(int y) { QTest::mousePress(this, Qt::LeftButton, {}, {10, y}); }
    void Move(int y) { QTest::mouseMove(this, {10, y}); }
    void Release(int y) { QTest::mouseRelease(this, Qt::LeftButton, {}, {10, y}); }
    std::vector<ScrollCode> Codes;
    std::vector<int> Tracked;
    bool Follows = true;
};
using enum ScrollCode;
} // namespace

TEST(ScrollBar, PositionStaysWhereThereIsAPageToShow) {
    Bar bar;
    EXPECT_EQ(bar.SetScrollPos(100), 0);
    EXPECT_EQ(bar.Pos(), 30);
    EXPECT_EQ(bar.SetScrollPos(-100), 30);
    EXPECT_EQ(bar.Pos(), -30);
    bar.SetScrollInfo({.Min = 5, .Max = 4, .Page = 10});
    EXPECT_EQ(bar.GetScrollInfo().Max, 39);
}

TEST(ScrollBar, DraggedThumbTellsWhereItWouldStand) {
    Bar bar;
    bar.Press(89); // the first pixel of the thumb, see below
    bar.Move(89 + 36);
    bar.Move(500);
    bar.Move(600);
    bar.Release(600);
    EXPECT_THAT(bar.Codes, ElementsAre(Track, Track, Track, End));
    EXPECT_THAT(bar.Tracked, ElementsAre(0, 15, 30, 30));
}

TEST(ScrollBar, PartsLieWhereTheRangePutsThem) {
    // Arrows of 17 pixels, a track of 166, a thumb of 22 from 89 on.
    const std::pair<int, ScrollCode> table[] = {
        {16, LineBack}, {17, PageBack},     {88, PageBack},     {89, Track},
        {110, Track},   {111, PageForward}, {182, PageForward}, {183, LineForward}};
    for (const auto& [place, code] : table) {
        Bar bar;
        bar.Press(place);
        bar.Release(place);
        EXPECT_THAT(bar.Codes, ElementsAre(code, End)) << place;
    }
}

TEST(ScrollBar, ThumbOfEverythingCannotMove) {
    Bar bar;
    bar.SetScrollInfo({.Min = 0, .Max = 9, .Page = 10});
    bar.Press(20);
    bar.Move(100);
    bar.Release(100);
    EXPECT_THAT(bar.Codes, ElementsAre(Track, End));
    EXPECT_EQ(bar.Pos(), 0);
}

TEST(ScrollBar, HeldArrowRepeatsAfterADelay) {
    Bar bar;
    QElapsedTimer timer;
    timer.start();
    bar.Press(5);
    ASSERT_TRUE(QTest::qWaitFor([&] { return bar.Codes.size() >= 4; }, 30000));
    EXPECT_GE(timer.elapsed(), 350 + 3 * 50 - 5);
    bar.Release(5);
    EXPECT_EQ(bar.Pos(), -int(bar.Codes.size() - 1));
    EXPECT_EQ(bar.Codes.back(), End);
}

TEST(ScrollBar, PagingEndsWhereTheThumbMeetsThePointer) {
    Bar bar;
    bar.Press(60);
    ASSERT_TRUE(QTest::qWaitFor([&] { return bar.Codes.size() >= 2; }, 30000));
    QTest::qWait(250); // enough for four more pages
    EXPECT_THAT(bar.Codes, ElementsAre(PageBack, PageBack));
    EXPECT_EQ(bar.Pos(), -20);
}

TEST(ScrollBar, DisablingEndsTheRepeat) {
    Bar bar;
    bar.Press(5);
    ASSERT_TRUE(QTest::qWaitFor([&] { return bar.Codes.size() >= 3; }, 30000));
    bar.setEnabled(false);
    const size_t told = bar.Codes.size();
    EXPECT_EQ(bar.Codes.back(), End);
    QTest::qWait(120);
    EXPECT_EQ(bar.Codes.size(), told);
}
