#include "devtools/samples/sample_inspections.h"
#include "views/scan/settings_edit.h"

#include <gtest/gtest.h>

class SettingsEdit : public testing::Test {
protected:
    float GainAt(int column) const {
        return scan->GetSettingsAt(column).GetParamFloat(Param::Gain);
    }
    void SetGain(int column, float gain) {
        scan->SelectSettingsAt(column);
        ScanSettingsEdit edit(*scan, column);
        edit.Settings().ChangeParamValue(Param::Gain, gain);
        edit.Commit();
    }

    CPulrec channel;
    std::unique_ptr<BScanData> scan = Record(SampleInspections().front(), channel);
};

TEST_F(SettingsEdit, SettingsPickedInASegmentBecomeThoseOfTheWholeScan) {
    scan->PendingSegment.emplace().End = 100;
    SetGain(50, 36);
    EXPECT_EQ(GainAt(50), 36);
    EXPECT_EQ(GainAt(400), 30);
    EXPECT_FALSE(scan->MapSettingsChanged);

    SetGain(50, 24);
    EXPECT_FALSE(scan->Segments().HasUserSegments());
    EXPECT_EQ(GainAt(400), 24);
    EXPECT_TRUE(scan->MapSettingsChanged);
}

TEST_F(SettingsEdit, WhatASegmentHasIsApprovedAsItIsShown) {
    scan->PendingSegment.emplace().End = 100;
    SetGain(50, 12);
    SetGain(50, 12);
    EXPECT_FALSE(scan->Segments().HasUserSegments());
    EXPECT_EQ(GainAt(50), 12);
    EXPECT_EQ(GainAt(400), 12);
}

TEST_F(SettingsEdit, TheStandardLevelIsUndoneSoThatTheGainCanBeSeen) {
    channel.StandardLevelOn = true;
    channel.StandardLevel = 0.4F; // half the back wall
    scan->ReevaluateColumns();
    ScanSettingsEdit edit(*scan, 10);
    CPulrec& settings = edit.Settings();
    const auto height = [&] { return settings.CurrentAScan().GateA.PeakAmp; };
    const float gain = settings.GetParamFloat(Param::Gain);
    EXPECT_NEAR(gain, 24, 1);
    EXPECT_NEAR(height(), 0.4, 0.03);
    settings.ChangeParamValue(Param::Gain, gain + 6);
    EXPECT_NEAR(height(), 0.8, 0.06);
    EXPECT_EQ(GainAt(10), 30);
}
