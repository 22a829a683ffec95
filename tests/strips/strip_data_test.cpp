#include "foundation/current.h"
#include "model/preferences.h"
#include "report/texts.h"
#include "signal/strip_column.h"
#include "strips/strip_test_support.h"
#include "support/curve_cases.h"
#include "views/strips/live/strip_placement.h"
#include "views/strips/screen/strip_ruler.h"
#include "views/strips/strip_edit.h"
#include "views/strips/strip_kinds.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

TEST(StripPlacement, GapsAreFilledButNothingRecordedIsLost) {
    const StripPlacement placement{.Step = 1, .Columns = 10};
    StripColumns columns(false, placement.Columns);
    ProbeWay way;
    const auto put = [&](int16_t mark, float position, size_t samples = 4) {
        const std::vector<int16_t> trace(samples, mark);
        CAScan scan{int(samples)};
        scan.SetData(trace, trace);
        return placement.PutAScans(columns, way.Follow({{&scan}}, {{position}}, false), KeepLast);
    };
    // Capitals were recorded, small letters are copies.
    const auto text = [&] {
        std::string marks;
        for (int i = 0; i < columns.Count(); ++i)
            marks += char(columns.Traces(i).First[0] +
                          (columns.State(i) == ColumnState::GapCopy ? 'a' - 'A' : 0));
        return marks;
    };
    EXPECT_EQ(put('A', 2), (ColumnRange{0, 3}));
    put('B', 4);
    put('C', 7);
    EXPECT_EQ(text(), "aaAbBccC");
    EXPECT_EQ(put('D', 1), (ColumnRange{1, 7}));
    EXPECT_EQ(text(), "aDAdBddC");
    put('E', 5);
    put('F', 12);
    EXPECT_EQ(text(), "aDAeBEfCff");
    EXPECT_EQ(put('G', -1).Count() + put('H', 6, 5).Count() + put('I', NAN).Count(), 0);
    put('J', 9);
    EXPECT_EQ(text(), "aDAeBEfCfJ");
}

TEST(StripPlacement, WhatNoProbeHasTouchedStaysEmpty) {
    const std::vector<int16_t> trace(4, 1);
    CAScan scan(4);
    scan.SetData(trace, trace);
    const auto columns = [&](const StripPlacement& placement, std::vector<float> positions,
                             bool imperial = false) {
        StripColumns strip(false, placement.Columns);
        const std::vector<CAScan*> batch(positions.size(), &scan);
        placement.PutAScans(strip, ProbeWay().Follow(batch, positions, imperial), KeepLast);
        std::string states;
        for (int i = 0; i < strip.Count(); ++i)
            states += ".+#"[int(strip.State(i))];
        return states;
    };
    EXPECT_EQ(columns({1, 40}, {0, 10, 21, 22, 45, 46}), "#+++++++++#..........##");
    EXPECT_EQ(columns({1, 40}, {35, 45}), "...................................#++++");
    EXPECT_EQ(columns({1, 40}, {-20, -15, -5, 3}), "+++#");
    // However wide the columns are, the probe's way counts.
    EXPECT_EQ(columns({8, 6}, {7.9F, 16.1F, 23.9F, 39, 40.1F}), "#+#.##");
    EXPECT_EQ(columns({0.08F, 10}, {0, 0.35F, 0.75F}, true), "#+++#....#");
}

TEST(StripPlacement, AColumnKeepsWhatGateATellsForTheWholeScan) {
    struct Case {
        const char* Name;
        StripType Type;
        bool Gate, MissingEchoes;
        int Kept; ///< of the A-scans below
    };
    // In a gate from 20 to 60 mm. All but one lie in the same column.
    constexpr struct {
        float Position, Depth;
    } AScans[] = {{9, 50}, {10, 80}, {11, 30}, {12, 30}, {13, 40}, {40, 25}, {15, 80}};
    for (const Case& rule : {Case{"echo", StripType::Map, true, false, 2},
                             {"missing echo", StripType::Pe, true, true, 1},
                             {"no gate", StripType::Map, false, false, 6},
                             {"TOFD", StripType::Tofd, true, false, 6}}) {
        SCOPED_TRACE(rule.Name);
        const auto inspection = TestInspection({{rule.Type}}, 0, 8);
        Strip& strip = inspection->Strips[0];
        strip.Settings().SetParamValue(Param::aSwitch, rule.Gate);
        strip.Settings().SetParamValue(Param::AlarmLogicA, rule.MissingEchoes);
        strip.Settings().UpdateGates(CPulrec::AllGates);
        std::vector<std::vector<int16_t>> traces;
        ProbeWay way;
        for (const auto& [position, depth] : AScans) {
            traces.push_back(SyntheticTrace(400, {{depth / 100, 0.6}}, TestGain));
            CAScan scan(400);
            scan.SetData(traces.back(), traces.back());
            StripPlacement{.Step = 8, .Columns = 6}.PutAScans(
                *strip.Columns, way.Follow({{&scan}}, {{position}}, false), NextInColumnOf(strip));
        }
        EXPECT_TRUE(std::ranges::equal(strip.Columns->Traces(1).First, traces[size_t(rule.Kept)]));
    }
}

TEST(StripGeometry, BandsMeetAndEveryPixelFindsItsSlotAgain) {
    StripGeometry geometry = {.Origin = -20, .Step = 0.5F, .Slots = 4};
    geometry.Fit(6);
    EXPECT_THAT((std::vector{geometry.ContentOf(0), geometry.ContentOf(1), geometry.ContentOf(2),
                             geometry.ContentOf(3), geometry.ContentOf(4)}),
                ElementsAre(0, 2, 3, 5, 6));
    for (const int count : {1, 77, 560, 40'000})
        for (const bool flipped : {false, true}) {
            geometry = {.Origin = -20, .Step = 0.5F, .Slots = count, .Flipped = flipped};
            geometry.Fit(560);
            geometry.Scroll = geometry.MaxScroll();
            const auto [first, end] = geometry.VisibleSlots();
            EXPECT_EQ(end, count);
            EXPECT_EQ(geometry.EdgeOf(geometry.PositionOf(end)), flipped ? 0 : 560);
            for (int slot = first; slot < end; ++slot)
                ASSERT_EQ(geometry.SlotAtView(geometry.MiddleOf(geometry.PositionOf(slot))), slot);
        }
}

TEST(StripRuler, ItsLabelsFindRoom) {
    EXPECT_EQ(StripRuler::TickStep(200, false), 20);
    EXPECT_EQ(StripRuler::TickStep(600, false), 40);
    EXPECT_EQ(StripRuler::TickStep(10, true), 1);
    EXPECT_EQ(StripRuler::TickStep(45, true), 5);
}

TEST(StripPicture, ThePeBarOfAWallIsAsHighInASegmentWithAnotherGate) {
    const auto inspection = TestInspection({{StripType::Pe, 0, {{0, 200}}}});
    Strip& strip = inspection->Strips[0]; // gate A from 20 to 60 mm, an echo at 30 and one at 80
    for (const auto& [from, gateStart] : {std::pair{100.F, 25.F}, {150.F, 50.F}}) {
        auto settings = AtGain(strip, TestGain);
        settings->SetGateA(gateStart, 45, 30);
        strip.AddSegment(from, from + 30, std::move(settings));
    }
    const StripGeometry geometry = inspection->Geometry(200);
    const QImage picture = DrawStripColumns(strip, {}, geometry, 400);
    const auto top = [&](float position) {
        int row = 0;
        while (row < 400 &&
               picture.pixel(geometry.MiddleOf(position), row) != qRgb(0xA0, 0xA0, 0xA0))
            ++row;
        return row;
    };
    EXPECT_NEAR(top(50), 300, 8); // a quarter of the gate, less a flank
    EXPECT_EQ(top(110), top(50));
    EXPECT_EQ(top(160), 0); // deeper than the strip's own gate
}

TEST(StripPicture, AFlawStandsAtItsPlaceInEveryStripHoweverItLies) {
    const auto inspection = TestInspection({{StripType::Map, -10, {{50, 51}}},
                                            {StripType::Pe, 20, {{50, 51}}},
                                            {StripType::Tofd, 0, {{50, 51}}}});
    StripGeometry geometry = inspection->Geometry(230);
    ASSERT_EQ(geometry.Slots, 230);
    for (const auto& [vertical, flipped] : {std::pair{false, false}, {false, true}, {true, false}})
        for (const Strip& strip : inspection->Strips) {
            geometry.Vertical = vertical;
            geometry.Flipped = flipped;
            const QImage picture = DrawStripColumns(strip, {}, geometry, 100);
            const auto line = [&](float position) {
                return picture.copy(geometry.LineAt(geometry.MiddleOf(position), 100));
            };
            EXPECT_EQ(line(49), line(100));
            EXPECT_NE(line(50), line(100));
            EXPECT_EQ(line(52), line(100));
            EXPECT_EQ(line(-10) == line(100), strip.Entry().Offset == -10);
            EXPECT_EQ(line(219) == line(100), strip.Entry().Offset == 20);
        }
}

TEST(StripPicture, ThePeBarIsTheEchosShareOfTheGate) {
    const auto inspection = TestInspection({{StripType::Pe, 0, {{50, 60}}}});
    const Strip& strip = inspection->Strips[0];
    const auto barAt = [&](int x) {
        const QImage picture = DrawStripColumns(strip, {}, inspection->Geometry(200), 160);
        int bar = 0;
        for (int y = 0; y < 160; ++y)
            bar += picture.pixel(x, y) == qRgb(0xA0, 0xA0, 0xA0);
        return bar;
    };
    EXPECT_NEAR(barAt(55), (29.5 - 20) * 4, 1); // the flank is two samples before the peak
    EXPECT_EQ(barAt(70), 0);
    strip.Settings().At(Param::aWidth).SetMin(0);
    strip.Settings().SetParamValue(Param::aWidth, 0);
    EXPECT_EQ(barAt(55), 0);
}

TEST(StripPicture, PiecesAreThePictureOfTheWhole) {
    for (const StripType type : {StripType::Map, StripType::Pe, StripType::Tofd}) {
        const auto inspection = TestInspection({{type, 0, {{20, 21}, {30, 45}}}}, 100);
        const Strip& strip = inspection->Strips[0];
        const StripGeometry geometry = inspection->Geometry(333);
        const QImage whole = DrawStripColumns(strip, {}, geometry, 51);
        for (int from = 60; from < 160; from += 7)
            ASSERT_EQ(DrawStripColumns(strip, {}, geometry.Piece(from, from + 9), 51),
                      whole.copy(from, 0, 9, 51));
    }
}

TEST(StripPicture, AMapIsFullWaveWhateverTheChannelShows) {
    const auto inspection = TestInspection({{StripType::Map, 0, {{50, 60}}}});
    const Strip& strip = inspection->Strips[0];
    const auto picture = [&] { return DrawStripColumns(strip, {}, inspection->Geometry(200), 80); };
    const QImage fullWave = picture();
    strip.Settings().SetChoice(DisplayMode::RF);
    EXPECT_EQ(picture(), fullWave);
    strip.Settings().SetParamValue(Param::Gain, TestGain - 6);
    EXPECT_NE(picture(), fullWave);
}

TEST(StripPicture, OverTheCurveEchoesOfOneSizeLookAlikeAtAnyDepth) {
    const auto inspection = TestInspection({{StripType::Map, 0, {{50, 60}}}});
    const Strip& strip = inspection->Strips[0];
    const auto draw = [&](bool normalize) {
        return DrawStripColumns(strip, {.NormalizeToDac = normalize}, inspection->Geometry(200),
                                400);
    };
    const auto lookAlike = [&](bool normalize) {
        const QImage picture = draw(normalize);
        return picture.pixel(55, 120) == picture.pixel(55, 319);
    };
    auto& curve = strip.Settings().Curves.DacTable[0];
    std::fill(curve.begin(), curve.begin() + 200, 0.6F);
    std::fill(curve.begin() + 200, curve.end(), 0.9F);
    EXPECT_FALSE(lookAlike(true)); // the curve is off
    strip.Settings().At(Param::DACMode).SetMax(ValueOf(DacMode::Curve));
    strip.Settings().SetChoice(DacMode::Curve);
    EXPECT_TRUE(lookAlike(true));
    EXPECT_FALSE(lookAlike(false));

    // The standard level changes the heights, but not what lies over the curve.
    const QImage overCurve = draw(true), plain = draw(false);
    strip.Settings().StandardLevel = 0.2F;
    strip.Settings().StandardLevelOn = true;
    EXPECT_EQ(draw(true), overCurve);
    EXPECT_NE(draw(false), plain);
}

TEST(StripPicture, AnEchoIsRatedAlikeWhateverGainsShowIt) {
    for (const CurveCase& c : CurveCase::All()) {
        if (c.Curve != CurveCase::Dac && c.Curve != CurveCase::Dbmm)
            continue; // a strip has no colours over the others
        SCOPED_TRACE(testing::PrintToString(c));
        const auto inspection = TestInspection({{.Trace = RatedChannel::Trace(c)}}, 4);
        const Strip& strip = inspection->Strips[0];
        RatedChannel::SetUp(strip.Settings(), c);
        const StripColoring coloring{.NormalizeToDac = true};
        const auto& [low, high] = std::pair(coloring.Colors.MinDBDAC, coloring.Colors.MaxDBDAC);
        const QImage picture = DrawStripColumns(strip, coloring, inspection->Geometry(4), 400);
        const QList<QRgb> colors = ScanColorTable(coloring.Colors, ColorMode::Dac);
        for (const RatedEcho& echo : RatedEchoes) {
            const auto index = colors.indexOf(picture.pixel(2, int(std::lround(echo.Path * 3.99))));
            EXPECT_NEAR(high - (high - low) * float(index) / StripWeakest, echo.AboveCurve, 0.3)
                << echo.Path;
        }
    }
}

TEST(StripDefects, RunsAtOnePlaceAreOneDefect) {
    const auto inspection =
        TestInspection({{StripType::Map, -10, {{-8, -4}, {50, 60}, {100, 150}, {180, 200}}},
                        {StripType::Pe, 20, {{51.5F, 62}, {100, 152.5F}}},
                        {StripType::Tofd, 0, {{70, 80}}}},
                       200, 0.5F);
    EXPECT_THAT(DefectTexts(inspection->DetectDefects()),
                ElementsAre("1: -8--4 in 1", "2: 50-60 in 3", "3: 100-150 in 1",
                            "4: 100-152.5 in 2", "5: 180-190 in 1"));
    inspection->Strips[0].Hidden = true;
    EXPECT_THAT(DefectTexts(inspection->DetectDefects()),
                ElementsAre("1: 51.5-62 in 2", "2: 100-152.5 in 2"));
}

TEST(StripDefects, PitsOfOneStripStaySeveralHoweverCloseTheyLie) {
    const auto inspection =
        TestInspection({{StripType::Map, 0, {{50, 50.5F}, {51.5F, 52}, {100, 101}, {102, 103}}},
                        {StripType::Pe, 0, {{51.5F, 52}, {100, 101}, {102, 103}}}},
                       200, 0.5F);
    EXPECT_THAT(
        DefectTexts(inspection->DetectDefects()),
        ElementsAre("1: 50-50.5 in 1", "2: 51.5-52 in 3", "3: 100-101 in 3", "4: 102-103 in 3"));
}

TEST(StripDefects, TheToleranceIsTwoMillimetresInInchesToo) {
    const auto inspection = TestInspection({{StripType::Map, 0, {{1, 1.2F}, {3, 3.2F}}},
                                            {StripType::Map, 0, {{1.04F, 1.24F}, {3.4F, 3.6F}}}},
                                           5, 0.04F);
    inspection->Imperial = true;
    EXPECT_THAT(DefectTexts(inspection->DetectDefects()),
                ElementsAre("1: 1-1.2 in 3", "2: 3-3.2 in 1", "3: 3.4-3.6 in 2"));
}

TEST(StripDefects, ASearchFindsEveryDefectAnewWhateverWasListed) {
    const auto inspection = TestInspection(
        {{StripType::Map, 0, {{50, 60}, {100, 180}}}, {StripType::Pe, 0, {{20, 30}, {50, 60}}}});
    DefectMap& defects = inspection->Defects;
    AddDefect(defects, {.Start = 110, .End = 111, .Status = DefectStatus::Ignore}); // a speck
    AddDefect(defects, {.Start = 45, .End = 65});
    const FoundDefects& search = inspection->LastSearch;
    EXPECT_FALSE(search.Are(defects) || search.Hold(defects[1]));
    inspection->AutoDetectDefects();
    EXPECT_THAT(DefectTexts(defects),
                ElementsAre("1: 20-30 in 2", "2: 50-60 in 3", "3: 100-180 in 1"));
    for (const auto& [id, defect] : defects)
        EXPECT_EQ(defect.Status, DefectStatus::Note);
    EXPECT_TRUE(search.Are(defects));

    defects[2].Status = DefectStatus::Reject;
    EXPECT_FALSE(search.Are(defects) || search.Hold(defects[2]));
    EXPECT_TRUE(search.Hold(defects[3]));
    defects[2].Status = DefectStatus::Note;
    EXPECT_TRUE(search.Are(defects));
    defects.erase(3);
    EXPECT_FALSE(search.Are(defects));
}

TEST(StripDefects, TheirTableNamesTheSettingsThatTheyWereFoundWith) {
    const Texts texts;
    const auto inspection = TestInspection({{StripType::Map, 0, {{50, 60}}}, {StripType::Tofd}});
    inspection->AutoDetectDefects();
    const QStringList found = inspection->LastSearch.SettingsTexts();
    ASSERT_EQ(found.size(), 1) << "the other strip was not searched";
    CPulrec& settings = inspection->Strips[0].Settings();
    EXPECT_TRUE(found[0].contains("Gain = " + settings.At(Param::Gain).GetValueText()));
    SetStripSettings(inspection->Strips[0], *AtGain(inspection->Strips[0], TestGain - 20));
    EXPECT_EQ(inspection->LastSearch.Settings, found);
    inspection->AutoDetectDefects();
    EXPECT_NE(inspection->LastSearch.Settings, found);
}

TEST(StripSegments, TheInnermostHoldsAlsoBeforeZero) {
    const auto inspection = TestInspection({{StripType::Pe, -100, {{-100, 0}}}});
    Strip& strip = inspection->Strips[0];
    const int32_t quiet = strip.AddSegment(-30, -10, AtGain(strip, TestGain - 20));
    strip.AddSegment(-80, -60, AtGain(strip, TestGain - 20));
    strip.AddSegment(-60, -50, AtGain(strip, TestGain - 20)); // beside it, not inside
    strip.AddSegment(-25, -20, AtGain(strip, TestGain));
    EXPECT_EQ(strip.Segments.GetDepthAt(-55), 2);
    EXPECT_EQ(strip.Segments.GetUpperBound(-90), -80);
    EXPECT_EQ(strip.Segments.GetLowerBound(-40), -50);
    EXPECT_THAT(
        DefectTexts(inspection->DetectDefects()),
        ElementsAre("1: -100--80 in 1", "2: -50--30 in 1", "3: -25--20 in 1", "4: -10-0 in 1"));
    strip.RemoveSegment(quiet);
    EXPECT_EQ(inspection->DetectDefects().size(), 2U);
}

TEST(StripEdits, NewSettingsAndRestoreConcernOneStrip) {
    const auto inspection =
        TestInspection({{StripType::Map, 0, {{50, 60}}}, {StripType::Pe, 0, {{50, 60}}}});
    for (Strip& strip : inspection->Strips)
        strip.AddSegment(100, 120, AtGain(strip, TestGain));
    Strip& first = inspection->Strips[0];
    SetStripSettings(first, *AtGain(first, TestGain - 20));
    EXPECT_FALSE(first.Segments.HasUserSegments());
    EXPECT_TRUE(inspection->Strips[1].Segments.HasUserSegments());
    EXPECT_THAT(DefectTexts(inspection->DetectDefects()), ElementsAre("1: 50-60 in 2"));

    ApplyStripEdit(*inspection, {.Changed = StripEditRecord::Restore});
    EXPECT_FALSE(first.SettingsEdited);
    EXPECT_THAT(DefectTexts(inspection->DetectDefects()), ElementsAre("1: 50-60 in 3"));

    for (const int strip : {0, 1})
        ApplyStripEdit(
            *inspection,
            {.Hidden = true, .StripIndex = strip, .Changed = StripEditRecord::Visibility});
    EXPECT_THAT(inspection->VisibleStrips(), ElementsAre(1));
}

TEST(StripInspection, TheIncrementIsTheLengthOfAColumn) {
    SettingsStore store(QString{});
    const Provide<SettingsStore> provide(store);
    CAppPreferences preferences;
    preferences.Increment = 0;
    EXPECT_EQ(preferences.IncrementLength(), 1);
    preferences.Increment = 3;
    EXPECT_EQ(preferences.IncrementLength(), 2);
    preferences.MeasUnit = LengthUnit::Inches;
    EXPECT_FLOAT_EQ(float(preferences.IncrementLength()), 0.08F);
}

TEST(StripInspection, TheLastColumnIsWholeWhereverTheScanEnds) {
    const auto inspection = TestInspection({{StripType::Map, 0}}, 200, 8);
    for (const auto& [length, columns] : {std::pair(1000, 125), {1001, 126}, {1003, 126}}) {
        inspection->ScanLength.SetValue(inspection->ScanLength.RoundTyped(float(length)));
        EXPECT_EQ(inspection->ScanLength.GetValue(), float(length));
        EXPECT_EQ(inspection->Geometry(560).Slots, columns) << length;
    }
}

TEST(StripInspection, TheScanIsLongEnoughForItsProbes) {
    const auto inspection = TestInspection({{StripType::Map, -61}}, 200, 4);
    inspection->DefineScanParams();
    EXPECT_EQ(inspection->ScanLength.Min(), 124);
    EXPECT_EQ(inspection->ScanLength.GetValue(), 124);
    EXPECT_THAT(inspection->ScanLength.Steps(), ElementsAre(4, 40, 200, 2000));
    EXPECT_EQ(PositionSteps(0.04F, true).size(), 4U); // up to 20 in

    for (const auto& [step, least] : {std::pair(0.5F, 50.F), {4.F, 52.F}, {8.F, 56.F}})
        EXPECT_EQ(TestInspection({{}, {}}, 200, step)->ScanLength.Min(), least);
}

TEST(StripInspection, ALiveScreenGetsBackWhatItCanUse) {
    SettingsStore store(QString{});
    const Provide<SettingsStore> provide(store);
    CRegistry key(QStringLiteral("KAVORN\\PELVISTA\\MultiStripTest\\"));
    const auto before = TestInspection({{}}, 300), after = TestInspection({{}}, 100);
    before->Flip = true;
    before->TimeBased = false;
    for (int palette = 0; palette < ScanPaletteCount; ++palette) {
        before->Coloring.Colors.ColorPaletteNum = palette;
        before->SaveViewSettings(key);
        after->LoadViewSettings(key);
        EXPECT_EQ(after->Coloring.Colors.ColorPaletteNum,
                  palette < StripPaletteCount ? palette : StripPaletteCount - 1);
    }
    EXPECT_EQ(after->ScanLength.GetValue(), 300);
    EXPECT_TRUE(after->Flip && !after->TimeBased);
}
