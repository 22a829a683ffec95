#include "devtools/samples/cscan_samples.h"
#include "link/data_record.h"
#include "link/encoder_list.h"
#include "views/cscan/control/cscan_ctrl.h"
#include "views/cscan/live/cscan_positions.h"

#include <gtest/gtest.h>

namespace {

enum class Encoders { None, One, Two };

/// 50 x 40 mm from (100, 200), in lines 2 mm apart. X is at input 2, Y at input 0.
MotorPositioning MotorArea(ScanPattern pattern, Encoders encoders) {
    return {.Scan = {.Pattern = pattern,
                     .Origin = {100, 200},
                     .Width = 50,
                     .Length = 40,
                     .Pitch = 2,
                     .UsingEncoder = encoders != Encoders::None},
            .Index = 1,
            .SingleEncoder = encoders != Encoders::Two,
            .XAxis = 2,
            .YAxis = 0,
            .Scales = {0.1F, 0, 0.05F, 0}};
}

/// The motor reports a place in the area; the encoders count this.
CLinkDataRecord MotorRecord(MotorPlace motor, MotorPlace counted = {}, float single = 0) {
    CLinkDataRecord record;
    record.motorStatus = record.encoderConnected = 1;
    record.motorX = 100 + motor.X;
    record.motorY = 200 + motor.Y;
    record.positions = {single};
    record.encoderSamples = {{.positions = {float(counted.Y), 0, float(counted.X), 0}}};
    return record;
}

TEST(MotorPositions, FollowMotorAndEncoders) {
    using enum ScanPattern;
    using enum Encoders;
    const struct {
        const char* What;
        ScanPattern Pattern;
        Encoders Used;
        CLinkDataRecord Record;
        MotorPlace Expected;
    } cases[] = {
        {"the motor alone", Length, None, MotorRecord({3, 7.456}), {3.02, 7.47}},
        {"just before the area", Length, None, MotorRecord({-0.7, 1}), {0, 1.02}},
        {"far before it", Length, None, MotorRecord({-4, 1}), {-3.98, 1.02}},
        {"one that runs back", Length, One, MotorRecord({2, 9}, {}, -9), {2.02, -9}},
        {"X runs back", Length, Two, MotorRecord({}, {-3.75, 8.5}), {-3.75, 8.5}},
        {"its far edges", Width, None, MotorRecord({50, 40}), {49.99, 39.99}},
        {"beyond them", Width, None, MotorRecord({50.05, 9}), {50.07, 9.02}},
        {"one along Y", Length, One, MotorRecord({2, 9}, {}, 8.5), {2.02, 8.5}},
        {"one along X", Width, One, MotorRecord({9, 1.95}, {}, 8.5), {8.5, 2}},
        {"Y runs back", Width, Two, MotorRecord({}, {9, -0.9}), {9, -0.9}},
        {"X on a line", Length, Two, MotorRecord({}, {3.75, 8.5}), {4.02, 8.5}},
        {"Y on a line", Width, Two, MotorRecord({}, {8.5, 3.75}), {8.5, 4.02}},
        {"between lines", Width, Two, MotorRecord({}, {8.5, 3.25}), {8.5, 3.25}},
        {"a spiral snaps both", Spiral, Two, MotorRecord({}, {4.95, 6.95}), {5, 7}},
        {"a tick beyond its far edges",
         Spiral,
         Two,
         MotorRecord({}, {50.05, 40.1}),
         {49.99, 39.99}},
        {"two ticks", Spiral, Two, MotorRecord({}, {50.1, 40.2}), {50.1, 40.2}},
        {"too far to snap", Spiral, Two, MotorRecord({}, {4.93, 6}), {4.93, 6}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.What);
        const auto position = GetAScanPosition(MotorArea(c.Pattern, c.Used), c.Record, 0,
                                               double(c.Record.positions.front()));
        ASSERT_TRUE(position);
        EXPECT_NEAR(position->X, c.Expected.X, 1e-5);
        EXPECT_NEAR(position->Y, c.Expected.Y, 1e-5);
    }
}

TEST(MotorPositions, AreInsideOnAnEdgeThatLiesJustBeforeTheNextCell) {
    MotorPositioning setup = MotorArea(ScanPattern::Spiral, Encoders::Two);
    setup.Scan.Width = 49.95;
    const auto position = GetAScanPosition(setup, MotorRecord({}, {49.95, 9}), 0, 0);
    EXPECT_NEAR(position.value().X, 49.94, 1e-5);
}

TEST(MotorPositions, AreNoneWhereTheRecordHasNone) {
    MotorPositioning setup = MotorArea(ScanPattern::Length, Encoders::Two);
    CLinkDataRecord record = MotorRecord({});
    EXPECT_FALSE(GetAScanPosition(setup, record, 1, 0));
    setup.Scales = {};
    EXPECT_TRUE(GetAScanPosition(setup, record, 0, 0));
    setup.XAxis = 4;
    EXPECT_FALSE(GetAScanPosition(setup, record, 0, 0));

    setup = MotorArea(ScanPattern::Length, Encoders::None);
    record.motorX = std::nan("");
    EXPECT_FALSE(GetAScanPosition(setup, record, 0, 0));
    record = MotorRecord({});
    record.motorStatus = 0;
    EXPECT_FALSE(GetAScanPosition(setup, record, 0, 0));
}

TEST(MotorPositions, AreMillimetresAlsoInInches) {
    const CMotorXYScanSettings inches{.ScanIdx = 0.1F,
                                      .RegionWidth = 2,
                                      .RegionLength = 1,
                                      .ScanPitch = 0.1,
                                      .OffsetX = 100,
                                      .OffsetY = 200,
                                      .UsingEncoder = true,
                                      .SingleEncoder = false,
                                      .XAxisEncoderIndex = 2};
    const auto setup = MotorPositioning::Of(inches, LengthUnit::Inches, CEncoderList());
    const auto position = GetAScanPosition(setup, MotorRecord({}, {4.2, 25.405}), 0, 0);
    ASSERT_TRUE(position);
    EXPECT_NEAR(position->X, 5.08 + 0.02, 1e-5);
    EXPECT_NEAR(position->Y, 25.39, 1e-5);
}

TEST(MotorPositions, StayInSightOfAPlanThatScrolls) {
    const CScanSample sample{
        .Setup = CMotorXYScanSettings{.ScanIdx = 0.1F, .RegionWidth = 60, .RegionLength = 200},
        .GateEnd = 3};
    CScanData scan(sample.Setup, *MakeChannelFor(sample));
    CCTLT_CScan plan;
    plan.resize(570, 541);
    plan.SetData(&scan);
    int scrolls = 0;
    for (int step = 0; step < 400; ++step) {
        const double part = 0.999 - std::abs(step - 200) / 201.0; // there and back
        const QPoint before = plan.Geometry().Scroll;
        plan.TrackProbePosition(CScanProbe{{60 * part, 200 * part}});
        const CScanGeometry g = plan.Geometry();
        ASSERT_TRUE(QRectF(g.Plan).contains(g.PositionOf({200 * part, 60 * part}))) << step;
        scrolls += g.Scroll != before;
    }
    EXPECT_LT(scrolls, 20);
}

} // namespace
