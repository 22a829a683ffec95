#include "views/scan/segment_tree.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

/// 0 to 100 with 10-20, 30-60 (with 40-50 inside) and 80-90, added out of order.
struct SegmentTreeTest : testing::Test {
    SegmentTreeTest() {
        Tree.AddSegment(0, 100, nullptr);
        Outer = Tree.AddSegment(30, 60, nullptr);
        Tree.AddSegment(80, 90, nullptr);
        Tree.AddSegment(10, 20, nullptr);
        Inner = Tree.AddSegment(40, 50, nullptr);
    }
    std::vector<float> Starts() const {
        std::vector<float> starts;
        Tree.Visit([&](const Segment& s) { starts.push_back(s.Start); });
        return starts;
    }
    CSegmentTree Tree;
    int Outer, Inner;
};

TEST_F(SegmentTreeTest, KeepsSegmentsInOrderAndFindsTheInnermost) {
    EXPECT_THAT(Starts(), ElementsAre(0, 10, 30, 40, 80));
    struct Case {
        float position;
        int id, depth;
    };
    for (const Case& c : {Case{5, 0, 1}, Case{30, Outer, 2}, Case{40, Inner, 3}, Case{50, Inner, 3},
                          Case{55, Outer, 2}, Case{101, -1, 1}}) {
        EXPECT_EQ(Tree.FindIdAt(c.position), c.id) << c.position;
        EXPECT_EQ(Tree.GetDepthAt(c.position), c.depth) << c.position;
    }
}

TEST_F(SegmentTreeTest, RoundedEndsDontHideASegmentBehindTheOneAroundIt) {
    const int last = Tree.AddSegment(52, 60.0001F, nullptr);
    const int first = Tree.AddSegment(29.9999F, 38, nullptr);
    EXPECT_EQ(Tree.FindIdAt(59), last);
    EXPECT_EQ(Tree.FindIdAt(31), first);
    EXPECT_EQ(Tree.GetDepthAt(31), 3);
}

TEST_F(SegmentTreeTest, ANewSegmentEndsAtItsNeighbours) {
    struct Case {
        float position, lower, upper;
    };
    for (const Case& c :
         {Case{5, 0, 10}, Case{25, 20, 30}, Case{70, 60, 80}, Case{95, 90, 100}, Case{35, 30, 40},
          Case{55, 50, 60}, Case{45, 40, 50}, Case{120, 120, 120}}) {
        EXPECT_EQ(Tree.GetLowerBound(c.position), c.lower) << c.position;
        EXPECT_EQ(Tree.GetUpperBound(c.position), c.upper) << c.position;
    }
}

TEST_F(SegmentTreeTest, NumbersBeginAgainWhenTheLastSegmentIsGone) {
    Tree.EraseSegment(Outer);
    EXPECT_THAT(Starts(), ElementsAre(0, 10, 80));
    EXPECT_EQ(Tree.AddSegment(30, 40, nullptr), Inner + 1);
    Tree.EraseSegment(0);
    EXPECT_FALSE(Tree.IsEmpty());
    Tree.RemoveAllButBase();
    EXPECT_EQ(Tree.AddSegment(30, 40, nullptr), 1);
    Tree.Clear();
    EXPECT_EQ(Tree.AddSegment(0, 50, nullptr), 0);
}

} // namespace
