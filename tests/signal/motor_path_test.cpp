#include "signal/motor_path.h"

#include <cmath>
#include <gmock/gmock.h>
#include <set>

using testing::ElementsAre;
using Point = MOTOR_POINT;

TEST(MotorPath, Patterns) {
    MotorScan scan{
        .Pattern = ScanPattern::Width, .Origin = {}, .Width = 10, .Length = 20, .Pitch = 10};
    EXPECT_THAT(BuildPath(scan), ElementsAre(Point{0, 0, 1}, Point{10, 0}, Point{10, 10},
                                             Point{0, 10}, Point{0, 20}));
    scan = {
        .Pattern = ScanPattern::Length, .Origin = {1, 2}, .Width = 15, .Length = 20, .Pitch = 10};
    EXPECT_THAT(BuildPath(scan), ElementsAre(Point{1, 2, 1}, Point{1, 22}, Point{11, 22},
                                             Point{11, 2}, Point{16, 2}));
    scan = {.Pattern = ScanPattern::Spiral, .Origin = {}, .Width = 100, .Length = 100, .Pitch = 10};
    const auto spiral = BuildPath(scan);
    ASSERT_EQ(spiral.size(), 22u);
    EXPECT_THAT(std::vector(spiral.end() - 6, spiral.end()),
                ElementsAre(Point{30, 40}, Point{60, 40}, Point{60, 60}, Point{40, 60},
                            Point{40, 50}, Point{60, 50}));

    for (const double pitch : {0.0, -1.0, 1e-9, std::nan("")}) {
        scan.Pitch = pitch;
        EXPECT_TRUE(BuildPath(scan).empty()) << pitch;
    }
    scan.Pitch = 10;
    scan.Pattern = ScanPattern(3);
    EXPECT_TRUE(BuildPath(scan).empty());
}

TEST(MotorPath, ASpiralLeavesNoCellOut) {
    for (const auto& [width, length] :
         {std::pair{8, 8}, {9, 9}, {20, 8}, {8, 20}, {9, 20}, {20, 9}})
        for (const double pitch : {1.0, 0.7}) {
            const MotorScan scan{
                ScanPattern::Spiral, {}, double(width), double(length), pitch, 10, true};
            const std::vector<MOTOR_POINT> path = BuildPath(scan);
            std::set<std::pair<int, int>> cells;
            for (size_t i = 1; i < path.size(); ++i)
                for (int step = 0; step <= 400; ++step) {
                    const double x = std::lerp(path[i - 1].x, path[i].x, step / 400.0);
                    const double y = std::lerp(path[i - 1].y, path[i].y, step / 400.0);
                    // The far edges belong to the last cells.
                    cells.insert(
                        {std::min(int(x + 1e-6), width - 1), std::min(int(y + 1e-6), length - 1)});
                }
            EXPECT_EQ(cells.size(), size_t(width * length))
                << width << 'x' << length << ' ' << pitch;
        }
}

TEST(MotorPath, LinesFartherApartThanCellsLeaveSomeOut) {
    using enum ScanPattern;
    constexpr double Inch = 25.4;
    const struct {
        ScanPattern Pattern;
        double Width, Length, Pitch, Index;
        bool LeavesOut;
    } cases[] = {{Width, 60, 60, 1, 1, false},
                 {Width, 60, 60, 1.1, 1, true},
                 {Length, 60, 60, 12.7, 2.54, true},
                 {Length, 2.4 * Inch, 2 * Inch, 0.1 * Inch, double(0.1F) * Inch, false},
                 {Width, 3, 3, 1.2, 1, false}, // 0, 1.2 and 2.4
                 {Width, 200, 3, 1.2, 1, false},
                 {Length, 200, 3, 1.2, 1, true},
                 {Spiral, 60, 50, 1, 1, false},
                 {Spiral, 60, 50, 0.7, 1, false},
                 {Spiral, 60, 50, 2, 1, true}};
    for (const auto& c : cases)
        EXPECT_EQ(LeavesCellsOut({c.Pattern, {}, c.Width, c.Length, c.Pitch}, c.Index), c.LeavesOut)
            << int(c.Pattern) << ' ' << c.Pitch;
}

TEST(MotorPath, TimeEstimate) {
    const struct {
        ScanPattern Pattern;
        bool Encoder;
        double EnteredPitch, Seconds;
    } cases[] = {
        {ScanPattern::Width, false, 3, 60.0 / 20},
        {ScanPattern::Width, false, 1, 3 * (1.03 + 0.385 / 15)},
        {ScanPattern::Width, true, 3, 20.0 / 20 + 40.0 / 10},
        {ScanPattern::Length, true, 3, 40.0 / 20 + 20 / 3.448},
    };
    for (const auto& c : cases) {
        const MotorScan scan{c.Pattern, {}, 20, 20, 10, 20, c.Encoder};
        EXPECT_NEAR(EstimateScanTime(scan, BuildPath(scan), c.EnteredPitch), c.Seconds, 1e-9);
    }
}

TEST(MotorPath, SizesBecomeMultiplesOfTheIndex) {
    EXPECT_DOUBLE_EQ(SnapToIndex(519, 5, 520), 520);
    EXPECT_DOUBLE_EQ(SnapToIndex(519, 7, 520), 518);
    EXPECT_DOUBLE_EQ(SnapToIndex(70, double(0.7F), 520), 70);
    EXPECT_DOUBLE_EQ(SnapToIndex(520, double(0.1F), 520), 520);
}
