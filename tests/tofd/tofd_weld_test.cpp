// What is measured on the samples, against what the virtual weld is like.

#include "devtools/samples/tofd_samples.h"
#include "foundation/persistence.h"
#include "model/preferences.h"
#include "views/tofd/tofd_file.h"
#include "views/tofd/tofd_layout.h"

#include <QTemporaryDir>

#include <array>
#include <gtest/gtest.h>

namespace {

class TofdWeld : public testing::Test {
protected:
    void TearDown() override { GetAppPreferences().MeasUnit = LengthUnit::Millimetres; }

    void Load(const TofdSample& sample) {
        m_unit = sample.Imperial ? 25.4 : 1;
        GetAppPreferences().MeasUnit =
            sample.Imperial ? LengthUnit::Inches : LengthUnit::Millimetres;
        Open(WriteTofdSample(sample, m_folder.path()));
    }
    void Open(const QString& path) {
        JobContext context;
        TofdOpened opened = OpenTofd(path, context);
        if (opened.Code != ResultCode::Ok)
            throw std::runtime_error("not opened");
        m_scan = std::move(opened.Data);
    }
    void SaveAndOpen() {
        JobContext context;
        const QString path = m_folder.filePath("again.ltfd");
        ASSERT_EQ(PrepareSave(*m_scan, path)(context).Code, ResultCode::Ok);
        Open(path);
    }

    /// The probe delay of the saved file for programs that know nothing of a column of the zero
    /// line.
    float DelayForOthers() const {
        FileReader file(FileReader::LoadBytes(m_folder.filePath("again.ltfd")));
        const ObjectSizeFrame frame(file);
        int16_t version = 0;
        CPulrec settings;
        settings.Recorded = true;
        EXPECT_EQ(ReadVersionHeader(file, TofdLayout::ClassName, version), HeaderResult::Ok);
        EXPECT_EQ(settings.ReadRecord(file, {}), ResultCode::Ok);
        return settings.GetParamFloat(Param::ProbeDelay);
    }

    int ColumnAt(double mm) const { return m_scan->PositionToIndex(float(mm / m_unit)); }
    /// Of the highest amplitude; with a negative sign, the lowest.
    int PeakSample(int column, int from, int to, int sign) const {
        const auto line = m_scan->Amplitudes(column);
        return int(std::ranges::max_element(line.begin() + from, line.begin() + to, {},
                                            [sign](int v) { return v * sign; }) -
                   line.begin());
    }
    int LateralWaveAt(int column) const { return PeakSample(column, 170, 230, 1); }
    /// The depth of the middle of the rows that show the strongest level between two depths.
    double ShownDepth(int column, double from, double to, int sign) const {
        int best = INT_MIN, first = 0, last = 0;
        for (int row = 0; row < m_scan->ImageRows(); ++row) {
            const double depth = m_scan->RowToDepth(row).value_or(-1) * m_unit;
            const int level = sign * m_scan->ShownPicture().pixelIndex(column, row);
            if (depth < from || depth > to || level < best)
                continue;
            first = level > best ? row : first;
            last = row;
            best = level;
        }
        return (*m_scan->RowToDepth(first) + *m_scan->RowToDepth(last)) / 2 * m_unit;
    }
    /// The strongest amplitude around the lateral wave.
    int StrongestAtSurface(int column) const {
        const auto line = m_scan->Amplitudes(column);
        const auto [low, high] = std::minmax_element(line.begin() + 185, line.begin() + 220);
        return std::max(-*low, *high);
    }
    TofdWindow Surface() const {
        return {0, m_scan->GetAScanCount() - 1, m_scan->RowToSample(48), m_scan->RowToSample(72),
                m_scan->IsFlipped() ? 550 - 121 : 121}; // where the wander is none
    }

    QTemporaryDir m_folder;
    std::unique_ptr<TofdData> m_scan;
    double m_unit = 1;
};

} // namespace

TEST_F(TofdWeld, TheCrackLiesWhereItIsInBothUnits) {
    for (const size_t sample : {0, 2}) {
        Load(TofdSamples()[sample]);
        ASSERT_EQ(m_scan->SampleCount(), 1600);
        EXPECT_EQ(m_scan->GetDepthScale()->LateralWaveSample, 201);
        const int column = ColumnAt(130);
        EXPECT_NEAR(LateralWaveAt(column), 201, 1);
        const auto depthAt = [&](int c, int from, int to, int sign) {
            return *m_scan->Geometry().DepthOfSample(PeakSample(c, from, to, sign)) * m_unit;
        };
        EXPECT_NEAR(depthAt(column, 235, 280, -1), 12, 0.2);
        EXPECT_NEAR(depthAt(column, 290, 330, 1), 18, 0.2);
        // Beside the crack its tip leaves an arc: 10 mm away it seems 15.6 mm deep.
        for (const double position : {100, 160})
            EXPECT_NEAR(depthAt(ColumnAt(position), 260, 300, -1), 15.6, 0.3);

        m_scan->SetLinearized(true);
        const double row = (*m_scan->RowToDepth(1) - *m_scan->RowToDepth(0)) * m_unit;
        m_scan->SetDisplay({.Contrast = TofdContrast::Soft}); // the back wall is not cut off
        for (const bool saft : {false, true}) {
            m_scan->SetSaft(saft);
            EXPECT_NEAR(ShownDepth(column, 9, 15, -1), 12, row) << saft;
            EXPECT_NEAR(ShownDepth(column, 16, 21, 1), 18, row) << saft;
            EXPECT_NEAR(ShownDepth(column, 27, 33, -1), 30, row) << saft;
        }
    }
}

/// A segment looks on the depth scale as the whole scan would at its gain.
TEST_F(TofdWeld, TheGainOfASegmentCountsOnBothAxes) {
    Load(TofdSamples()[0]);
    m_scan->SetDisplay({.Contrast = TofdContrast::Soft});
    const int first = ColumnAt(100), width = ColumnAt(160) - first;
    const auto piece = [&](int from) { return m_scan->ShownPicture().copy(from, 0, width, 400); };
    const auto raise = [](CPulrec& settings) {
        settings.SetParamValue(Param::Gain, settings.GetParamFloat(Param::Gain) + 12);
    };
    for (const bool linear : {false, true}) {
        m_scan->SetLinearized(linear);
        const QImage weak = piece(first), beside = piece(first + width);
        m_scan->PendingSegment = {.Start = m_scan->IndexToPosition(float(first)),
                                  .End = m_scan->IndexToPosition(float(first + width)),
                                  .Settings = nullptr};
        raise(m_scan->CreatePendingSegmentSettings());
        m_scan->CommitPendingSegment();
        m_scan->Reevaluate();
        const QImage strong = piece(first);
        EXPECT_NE(strong, weak);
        EXPECT_EQ(piece(first + width), beside);

        m_scan->ClearSegments();
        CPulrec before;
        before.CopyFrom(m_scan->BaseSettings());
        raise(m_scan->BaseSettings());
        m_scan->Reevaluate();
        EXPECT_EQ(piece(first), strong);
        m_scan->BaseSettings().CopyFrom(before);
        m_scan->Reevaluate();
    }
}

TEST_F(TofdWeld, StraighteningLevelsTheScanAndRemovalUncoversTheShallowCrack) {
    Load(TofdSamples()[1]);
    const QImage untouched = m_scan->Picture();
    const int lastFilled = 494;
    ASSERT_TRUE(m_scan->IsFilled(lastFilled) && !m_scan->IsFilled(lastFilled + 1));
    const auto spread = [&] {
        std::vector<int> samples;
        for (int column = 0; column <= lastFilled; ++column)
            samples.push_back(LateralWaveAt(column));
        return std::ranges::max(samples) - std::ranges::min(samples);
    };
    EXPECT_GT(spread(), 18);

    ASSERT_TRUE(m_scan->StraightenColumns(Surface()));
    EXPECT_LE(spread(), 3);
    EXPECT_EQ(m_scan->StraightenWindow()->Left, 0);
    EXPECT_EQ(m_scan->StraightenWindow()->Right, lastFilled);
    const QImage straight = m_scan->Picture();

    const int wave = StrongestAtSurface(ColumnAt(50));
    ASSERT_TRUE(m_scan->RemoveLateralWave(Surface()));
    EXPECT_EQ(StrongestAtSurface(Surface().Reference), 0);
    for (const double sound : {10, 50, 170})
        EXPECT_LT(StrongestAtSurface(ColumnAt(sound)), wave / 4) << sound;
    EXPECT_GT(StrongestAtSurface(ColumnAt(228)), wave / 3);

    m_scan->RestoreLateralWave();
    EXPECT_EQ(m_scan->Picture(), straight);
    m_scan->EndStraightening();
    EXPECT_EQ(m_scan->Picture(), untouched);
}

TEST_F(TofdWeld, StraighteningGoesOnBehindAPlaceThatTheProbesHaveJumpedOver) {
    Load(TofdSamples()[1]);
    const auto whole = std::exchange(m_scan, nullptr);
    m_scan = TofdData::CreateMap({.Separation = whole->ProbeSeparation,
                                  .Length = int(whole->ScanLength),
                                  .SampleCount = whole->SampleCount()},
                                 whole->BaseSettings());
    constexpr int LastFilled = 494;
    for (int column = 0; column <= LastFilled; ++column) {
        CAScan taken = *whole->GetAScan(column);
        const float place = whole->IndexToPosition(float(column));
        if (column < 200 || column > 230)
            m_scan->AddAScans({{{&taken, place, place}}});
    }
    SaveAndOpen();
    ASSERT_FALSE(m_scan->IsFilled(200) || m_scan->IsFilled(230));
    ASSERT_TRUE(m_scan->StraightenColumns(Surface()));
    EXPECT_EQ(m_scan->StraightenWindow()->Right, LastFilled);
    EXPECT_NEAR(LateralWaveAt(LastFilled), LateralWaveAt(121), 2);
}

/// Behind a place where the probes have lost the surface there is no wave, only other echoes.
TEST_F(TofdWeld, AStraightenedScanIsOpenedAsItWasSeen) {
    constexpr int Late = 160;
    Load({.Weld = {.Wander = 0.15}, .With = {.Cycles = 2.4}});
    const auto whole = std::exchange(m_scan, nullptr);
    for (const int lost : {240, 270, 300, 330, 400}) {
        m_scan = TofdData::CreateMap({.Separation = whole->ProbeSeparation,
                                      .Length = int(whole->ScanLength),
                                      .SampleCount = whole->SampleCount()},
                                     whole->BaseSettings());
        for (int column = 0; column < m_scan->GetAScanCount(); ++column) {
            const std::span<const int16_t> recorded = whole->GetAScan(column)->GetSamples();
            std::vector<int16_t> trace(recorded.begin(), recorded.end());
            if (column >= lost)
                std::ranges::rotate(trace, trace.begin() + Late);
            CAScan taken(int(trace.size()));
            taken.SetData(trace, trace);
            const float place = whole->IndexToPosition(float(column));
            m_scan->AddAScans({{{&taken, place, place}}});
        }
        SaveAndOpen();
        ASSERT_TRUE(m_scan->StraightenColumns(Surface()));
        const QImage seen = m_scan->Picture();
        SaveAndOpen();
        EXPECT_EQ(m_scan->Picture(), seen) << lost;
    }
}

/// The wave stays where it is, also behind a crack whose tip lay in the window.
TEST_F(TofdWeld, StraighteningDoesNotFollowACrackWithProbesThatRing) {
    const std::vector<CWeldSpecimen::Crack> deep = CWeldSpecimen::Shape().Cracks,
                                            inWave = {{80, 100, 4, 6}}, below = {{80, 100, 8, 12}};
    for (const auto& [cracks, wander, lastSample, reference] : {std::tuple(deep, 0.05, 230, 320),
                                                                {deep, 0.05, 275, 320},
                                                                {deep, 0.05, 275, 500},
                                                                {deep, 0.1, 275, 60},
                                                                {deep, 0.15, 240, 460},
                                                                {inWave, 0.1, 240, 60},
                                                                {inWave, 0.1, 240, 500},
                                                                {below, 0.15, 275, 500},
                                                                {below, 0.5, 230, 121},
                                                                {deep, 0.7, 275, 0}}) {
        const CWeldSpecimen::Shape shape{.Cracks = cracks, .Wander = wander};
        Load({.Weld = shape, .With = {.Cycles = 3}});
        const CWeldSpecimen weld(shape, 7);
        ASSERT_TRUE(m_scan->StraightenColumns({0, 550, 170, lastSample, reference}));
        const auto wanderAt = [&](int column) {
            return weld.WanderAt(double(m_scan->IndexToPosition(float(column)))) * 80;
        };
        for (int column = 0; column < 550; column += 10)
            EXPECT_NEAR(m_scan->ShiftAt(column), wanderAt(column) - wanderAt(reference), 4)
                << column << ' ' << wander << ' ' << lastSample << ' ' << reference;
    }
}

/// Its echo begins within the lateral wave. Behind it the scan went on a cycle aside.
TEST_F(TofdWeld, StraighteningDoesNotSlipAtACrackCloseBelowTheSurface) {
    struct Case {
        double Cycles, Noise, Wander;
        int Reference;
        std::vector<CWeldSpecimen::Crack> Cracks;
    };
    for (const Case& c :
         {Case{
              3, 0, 0.15, 37, {{38, 67, 2.6, 5.8}, {131, 141, 12.4, 17.7}, {214, 240, 12.6, 15.7}}},
          {3, 10, 0.08, 170, {{17, 24, 5.3, 9.8}, {145, 164, 3.1, 5.9}, {236, 242, 14, 19}}},
          {3, 0, 0.08, 510, {{20, 54, 4.5, 8.3}, {125, 148, 3.8, 6.5}, {206, 214, 8, 13.7}}}}) {
        const CWeldSpecimen::Shape shape{.Cracks = c.Cracks, .Wander = c.Wander};
        Load({.Weld = shape, .With = {.Cycles = c.Cycles, .Noise = c.Noise}});
        const CWeldSpecimen weld(shape, 7);
        const auto wanderAt = [&](int column) {
            return weld.WanderAt(double(m_scan->IndexToPosition(float(column)))) * 80;
        };
        const int wave = 201 + int(std::lround(wanderAt(c.Reference)));
        ASSERT_TRUE(m_scan->StraightenColumns({0, 550, wave - 25, wave + 40, c.Reference}));
        for (int column = 0; column <= 550; column += 10)
            EXPECT_NEAR(m_scan->ShiftAt(column), wanderAt(column) - wanderAt(c.Reference), 4)
                << column << ' ' << c.Reference;
    }
}

/// A plate that is a millimetre thinner from somewhere on has its back wall a cycle earlier, and
/// the wave of a probe that rings is almost the same there.
TEST_F(TofdWeld, StraighteningDoesNotFollowTheBackWall) {
    constexpr int From = 290;
    constexpr double Wander = 0.1;
    const CWeldSpecimen weld({.Wander = Wander}, 7);
    const auto record = [&](double thickness) {
        Load({.Weld = {.Thickness = thickness, .Wander = Wander}, .With = {.Cycles = 3}});
        return std::exchange(m_scan, nullptr);
    };
    const auto whole = record(30);
    for (const double thickness : {27, 29, 31}) {
        const auto other = record(thickness);
        m_scan = TofdData::CreateMap({.Separation = whole->ProbeSeparation,
                                      .Length = int(whole->ScanLength),
                                      .SampleCount = whole->SampleCount()},
                                     whole->BaseSettings());
        for (int column = 0; column < m_scan->GetAScanCount(); ++column) {
            CAScan taken = *(column < From ? whole : other)->GetAScan(column);
            const float place = whole->IndexToPosition(float(column));
            m_scan->AddAScans({{{&taken, place, place}}});
        }
        const auto wanderAt = [&](int column) {
            return weld.WanderAt(double(m_scan->IndexToPosition(float(column)))) * 80;
        };
        for (const int reference : {60, 350}) {
            const int wave = 201 + int(std::lround(wanderAt(reference)));
            ASSERT_TRUE(m_scan->StraightenColumns({0, 550, wave - 25, wave + 40, reference}));
            for (int column = 0; column <= 550; column += 10)
                EXPECT_NEAR(m_scan->ShiftAt(column), wanderAt(column) - wanderAt(reference), 4)
                    << column << ' ' << thickness << ' ' << reference;
        }
    }
}

/// In a thick plate it comes after the end of the scan's time.
TEST_F(TofdWeld, StraighteningNeedsNoBackWall) {
    const CWeldSpecimen::Shape shape{.Thickness = 200, .Wander = 0.7};
    Load({.Weld = shape});
    const CWeldSpecimen weld(shape, 7);
    const auto wanderAt = [&](int column) {
        return weld.WanderAt(double(m_scan->IndexToPosition(float(column)))) * 80;
    };
    for (const int reference : {3, 60, 320, 500}) {
        const int wave = 201 + int(std::lround(wanderAt(reference)));
        ASSERT_TRUE(m_scan->StraightenColumns({0, 550, wave - 25, wave + 40, reference}));
        for (int column = 0; column <= 550; column += 10)
            EXPECT_NEAR(m_scan->ShiftAt(column), wanderAt(column) - wanderAt(reference), 4)
                << column << ' ' << reference;
    }
}

/// As where dirt lifts a probe: by one to two and a half cycles from one column to the next.
TEST_F(TofdWeld, StraighteningFollowsACouplingThatJumps) {
    constexpr int From = 290;
    const double wander = 0.1;
    const CWeldSpecimen weld({.Wander = wander}, 7);
    for (const auto& [cycles, thickness] :
         {std::pair(1., 30.), {2, 30}, {3, 30}, {2, 200}, {2.5, 200}}) {
        Load({.Weld = {.Thickness = thickness, .Cracks = {}, .Wander = wander},
              .With = {.Cycles = cycles, .Noise = 10}});
        const auto recorded = std::exchange(m_scan, nullptr);
        for (const int jump : {-40, -20, -12, 12, 20, 40}) {
            m_scan = TofdData::CreateMap({.Separation = recorded->ProbeSeparation,
                                          .Length = int(recorded->ScanLength),
                                          .SampleCount = recorded->SampleCount()},
                                         recorded->BaseSettings());
            for (int column = 0; column < m_scan->GetAScanCount(); ++column) {
                const CAScan still = *recorded->GetAScan(column);
                std::vector<int16_t> trace(still.GetSamples().begin(), still.GetSamples().end());
                if (column >= From)
                    std::ranges::rotate(trace,
                                        jump > 0 ? trace.end() - jump : trace.begin() - jump);
                CAScan moved(int(trace.size()));
                moved.SetData(trace, trace);
                const float place = recorded->IndexToPosition(float(column));
                m_scan->AddAScans({{{&moved, place, place}}});
            }
            const auto timeAt = [&](int column) {
                return weld.WanderAt(double(m_scan->IndexToPosition(float(column)))) * 80 +
                       (column < From ? 0 : jump);
            };
            for (const int reference : {60, 350}) {
                const int wave = 201 + int(std::lround(timeAt(reference)));
                ASSERT_TRUE(m_scan->StraightenColumns({0, 550, wave - 20, wave + 30, reference}));
                for (int column = 0; column <= 550; column += 10) {
                    if (column == From && thickness == 200) // without a back wall it takes a few
                        continue;
                    EXPECT_NEAR(m_scan->ShiftAt(column), timeAt(column) - timeAt(reference), 4)
                        << column << ' ' << jump << ' ' << reference << ' ' << cycles << ' '
                        << thickness;
                }
            }
        }
    }
}

/// As a strip keeps it: half a cycle has two samples, and each shows the strongest of four.
TEST_F(TofdWeld, StraighteningFollowsAWaveOfFewSamples) {
    constexpr int Together = 4;
    constexpr double PerMicrosecond = 80.0 / Together;
    const double wander = 0.15;
    Load({.Weld = {.Wander = wander}});
    const auto recorded = std::exchange(m_scan, nullptr);
    m_scan = TofdData::CreateMap({.Separation = recorded->ProbeSeparation,
                                  .Length = int(recorded->ScanLength),
                                  .SampleCount = recorded->SampleCount() / Together},
                                 recorded->BaseSettings());
    for (int column = 0; column < m_scan->GetAScanCount(); ++column) {
        const std::span<const int16_t> trace = recorded->GetAScan(column)->GetSamples();
        const std::vector<int32_t> values = recorded->Amplitudes(column);
        std::vector<int16_t> kept;
        for (auto from = values.begin(); from != values.end(); from += Together) {
            const auto strongest = std::ranges::max_element(
                from, from + Together, {}, [](int32_t value) { return std::abs(value); });
            kept.push_back(trace[size_t(strongest - values.begin())]);
        }
        CAScan scan(int(kept.size()));
        scan.SetData(kept, kept);
        const float place = recorded->IndexToPosition(float(column));
        m_scan->AddAScans({{{&scan, place, place}}});
    }
    const CWeldSpecimen weld({.Wander = wander}, 7);
    const auto wanderAt = [&](int column) {
        return weld.WanderAt(double(m_scan->IndexToPosition(float(column)))) * PerMicrosecond;
    };
    for (const int reference : {60, 300, 500}) {
        const int wave = 50 + int(std::lround(wanderAt(reference)));
        ASSERT_TRUE(m_scan->StraightenColumns({0, 550, wave - 12, wave + 12, reference}));
        for (int column = 0; column <= 550; column += 10)
            EXPECT_NEAR(m_scan->ShiftAt(column), wanderAt(column) - wanderAt(reference), 1)
                << column << ' ' << reference;
    }
}

/// There each column begins with the lateral wave, but with probes that ring any cycle of it may
/// have been the first to be seen.
TEST_F(TofdWeld, BehindAnInterfaceGateTheBackWallStraightensTheScan) {
    Load({.With = {.Cycles = 2.5}});
    const auto recorded = std::exchange(m_scan, nullptr);
    CPulrec& settings = recorded->BaseSettings();
    settings.SetParamValue(Param::IEActive, 1);
    settings.SetParamValue(Param::ProbeDelay, settings.GetParamFloat(Param::DisplayDelay));
    m_scan = TofdData::CreateMap({.Separation = recorded->ProbeSeparation,
                                  .Length = int(recorded->ScanLength),
                                  .SampleCount = recorded->SampleCount()},
                                 settings);
    constexpr int Flank = 198, Cycle = 16;
    const auto beginsWithCrack = [](int column) { return column % 48 == 47; };
    for (int column = 0; column < m_scan->GetAScanCount(); ++column) {
        const std::span<const int16_t> trace = recorded->GetAScan(column)->GetSamples();
        std::vector<int16_t> begun(trace.begin() + Flank - (column % 3 == 0 ? Cycle : 0) +
                                       (beginsWithCrack(column) ? 70 + column / 5 : 0),
                                   trace.end());
        begun.resize(trace.size());
        CAScan scan(int(trace.size()));
        scan.SetData(begun, begun);
        const float place = recorded->IndexToPosition(float(column));
        m_scan->AddAScans({{{&scan, place, place}}});
    }
    constexpr int Wall = 272, Around = 70;
    for (const auto& [left, right, reference] :
         {std::array{0, 550, 120}, {0, 550, 121}, {100, 200, 120}, {100, 200, 99}}) {
        const TofdWindow window{left, right, Wall - Around, Wall + Around, reference};
        ASSERT_TRUE(m_scan->StraightenColumns(window));
        EXPECT_TRUE(m_scan->IsAlignedAlong(window));
        for (int column = left; column <= right; ++column) {
            if (beginsWithCrack(column))
                continue;
            const int wall = PeakSample(column, Wall - Around, Wall + Around, -1);
            EXPECT_NEAR(m_scan->Geometry().DepthOfSample(wall).value_or(0), 30, 0.15) << column;
        }
    }
}

TEST_F(TofdWeld, AWindowBelowTheLateralWaveIsNoticed) {
    for (const TofdSample& sample : {TofdSamples()[0], TofdSamples()[1]}) {
        Load(sample);
        for (const auto& [firstSample, lastSample, reference, holdsTheWave] :
             {std::tuple(160, 230, 121, true),
              {160, 400, 121, true}, // with the crack
              {240, 400, 240, false}}) {
            const TofdWindow window{0, 550, firstSample, lastSample, reference};
            ASSERT_TRUE(m_scan->RemoveLateralWave(window));
            EXPECT_EQ(m_scan->IsAlignedAlong(window), holdsTheWave) << lastSample;
        }
    }
}

TEST_F(TofdWeld, NoiseCannotBeStraightened) {
    Load(TofdSamples()[0]);
    const QImage untouched = m_scan->Picture();
    EXPECT_FALSE(m_scan->RemoveLateralWave({0, 550, 1200, 1300, 100}));
    EXPECT_FALSE(m_scan->IsStraightened() || m_scan->IsLateralWaveRemoved());
    EXPECT_EQ(m_scan->Picture(), untouched);
}

TEST_F(TofdWeld, MarkingTheZeroLineFindsTheProbeDelay) {
    Load({.FileName = "weld.ltfd", .Finished = 0.02, .ProbeDelay = 30});
    EXPECT_FALSE(m_scan->GetDepthScale());
    m_scan->SetSaft(true);
    EXPECT_FALSE(m_scan->IsLinearized() || m_scan->IsSaftOn());

    EXPECT_EQ(m_scan->MarkZeroLine(3, 1500), TofdData::ZeroLine::NoDepthScale);
    EXPECT_EQ(m_scan->MarkZeroLine(3, LateralWaveAt(3)), TofdData::ZeroLine::Marked);
    EXPECT_NEAR(m_scan->Geometry().ProbeDelay, 4, 0.013);
    EXPECT_NEAR(m_scan->RowToTime(0), 11, 0.013);
    const TofdGeometry found = m_scan->Geometry();
    m_scan->BaseSettings().SetParamValue(Param::Gain, 40);
    m_scan->MapSettingsChanged = true;
    m_scan->RestoreRecordedSettings();
    EXPECT_EQ(m_scan->BaseSettings().GetParamFloat(Param::Gain), 30);
    EXPECT_EQ(m_scan->Geometry(), found);

    m_scan->SetLinearized(true);
    EXPECT_FALSE(m_scan->SetProbeSettings({5920, 4, 200}));
    EXPECT_FALSE(m_scan->IsLinearized());
    EXPECT_EQ(m_scan->MarkZeroLine(3, 201), TofdData::ZeroLine::ImpossibleDelay);
    EXPECT_EQ(m_scan->Geometry().ProbeDelay, 4);
}

TEST_F(TofdWeld, AMarkedZeroLineStaysWhereItIsUntilADelayIsTyped) {
    Load({.Finished = 0.02});
    m_scan->ProbeSeparation = 100; // they are 80 mm apart
    ASSERT_EQ(m_scan->MarkZeroLine(3, LateralWaveAt(3)), TofdData::ZeroLine::Marked);
    const auto correct = [&](float velocity, float separation) {
        SaveAndOpen();
        EXPECT_TRUE(
            m_scan->SetProbeSettings({velocity, m_scan->Geometry().ProbeDelay, separation}));
        return m_scan->Geometry().ProbeDelay;
    };
    EXPECT_NEAR(correct(5920, 80), 4, 0.013);
    EXPECT_NEAR(correct(6000, 80), 4 + 1000 * (80 / 5920.0 - 80 / 6000.0), 0.013);
    EXPECT_NEAR(correct(5920, 80), 4, 0.013);
    EXPECT_GT(correct(5920, 110), 0) << "there is no such delay: the operator's stays";
    ASSERT_TRUE(m_scan->SetProbeSettings({5920, 4.1F, 80}));
    EXPECT_FLOAT_EQ(correct(5920, 81), 4.1F);
}

/// The operator straightens by another column than the one in which he has marked the line.
TEST_F(TofdWeld, AMarkedZeroLineStaysOnTheLateralWaveWhenThatIsStraightened) {
    const auto expectDepth = [this](int column, double depth, const char* when) {
        const int wave = LateralWaveAt(column);
        const int seen = depth > 0 ? PeakSample(column, wave + 35, wave + 80, -1) : wave + 1;
        EXPECT_NEAR(m_scan->Geometry().DepthOfSample(seen).value_or(-1), depth, depth > 0 ? 0.2 : 2)
            << when;
    };
    for (const int reference : {60, 170, 440}) {
        SCOPED_TRACE(reference);
        Load(TofdSamples()[1]); // whose wave wanders by up to 22 samples
        constexpr int Marked = 300;
        ASSERT_EQ(m_scan->MarkZeroLine(Marked, LateralWaveAt(Marked)), TofdData::ZeroLine::Marked);
        const QByteArray marked = EvaluationOf(*m_scan);
        const int wave = LateralWaveAt(reference);
        const TofdWindow window{0, 494, wave - 20, wave + 20, reference};
        ASSERT_TRUE(m_scan->StraightenColumns(window));
        expectDepth(ColumnAt(130), 12, "straightened");
        SaveAndOpen();
        expectDepth(ColumnAt(130), 12, "opened");
        m_scan->ReverseDirection();
        expectDepth(ColumnAt(130), 12, "flipped");
        m_scan->EndStraightening();
        m_scan->ReverseDirection();
        expectDepth(Marked, 0, "as recorded");
        EXPECT_EQ(EvaluationOf(*m_scan), marked);

        ASSERT_TRUE(m_scan->StraightenColumns(window));
        ASSERT_EQ(m_scan->MarkZeroLine(20, LateralWaveAt(20)), TofdData::ZeroLine::Marked);
        expectDepth(ColumnAt(130), 12, "marked again");
        SaveAndOpen();
        expectDepth(ColumnAt(130), 12, "opened again");
        EXPECT_EQ(DelayForOthers(), m_scan->Geometry().ProbeDelay);
        m_scan->EndStraightening();
        expectDepth(20, 0, "marked again, as recorded");
    }
}

TEST_F(TofdWeld, AnyVelocityAndDelayKeepTheTimesOfLinesAndGates) {
    Load({.Finished = 0.02});
    SaveAndOpen();
    EXPECT_TRUE(m_scan->BaseSettings().HasSameSettings(m_scan->OwnSettings()));
    for (const auto& [param, value] :
         {std::pair(Param::aSwitch, 1.0F), {Param::aStart, 41.2F}, {Param::aWidth, 40.0F}})
        m_scan->BaseSettings().SetParamValue(param, value);
    m_scan->BaseSettings().UpdateGates(CPulrec::AllGates);
    const CGainZone gate = m_scan->BaseSettings().GetGainZoneA();
    for (const auto& [velocity, delay] :
         {std::pair(20000.0F, 4.0F), {300, 4}, {5920, 12}, {5920, 20}, {3200, 2}}) {
        m_scan->SetProbeSettings({velocity, delay, 80});
        SaveAndOpen();
        EXPECT_EQ(m_scan->Geometry().Velocity, velocity);
        EXPECT_NEAR(m_scan->Geometry().TimeRange(), 20, 1e-4) << velocity;
        EXPECT_NEAR(m_scan->BaseSettings().GetGainZoneA().Start, gate.Start, 1e-4) << velocity;
        EXPECT_NEAR(m_scan->BaseSettings().GetGainZoneA().End, gate.End, 1e-4) << velocity;
        EXPECT_EQ(m_scan->OwnSettings().GetParamFloat(Param::USVelocity), 5920);
    }
}

TEST_F(TofdWeld, ProcessedFlippedAndSavedItReadsTheSameAndCanBeUndone) {
    Load(TofdSamples()[1]);
    const QImage untouched = m_scan->Picture();
    ASSERT_TRUE(m_scan->SetProbeSettings({6000, 4.1F, 81}));
    EXPECT_NEAR(m_scan->Geometry().TimeRange(), 20, 1e-4);
    m_scan->PendingSegment = {20, 90, nullptr};
    m_scan->CreatePendingSegmentSettings().SetParamValue(Param::Gain, 33);
    m_scan->CommitPendingSegment();
    m_scan->Reevaluate();
    m_scan->SetVerticalZoom(1);
    ASSERT_TRUE(m_scan->StraightenColumns({0, 550, 160, 240, 121}));
    const QImage straight = m_scan->Picture();
    m_scan->RemoveLateralWave({0, 550, 160, 240, 121});
    m_scan->SetSaft(true);
    const QImage depths = m_scan->Picture(), focused = m_scan->ShownPicture();
    const float position = m_scan->IndexToPosition(100);

    m_scan->ReverseDirection();
    EXPECT_EQ(m_scan->Picture(), depths.mirrored(true, false));
    EXPECT_EQ(m_scan->ShownPicture(), focused.mirrored(true, false));
    const std::vector<MeasurementItem> items{
        {300, m_scan->SampleAtRow(300, 68), 300, m_scan->SampleAtRow(300, 103)},
        {270, m_scan->SampleAtRow(270, 70), 340, m_scan->SampleAtRow(340, 70)}};
    m_scan->Measurements = items;
    const TofdGeometry geometry = m_scan->Geometry();

    SaveAndOpen();
    EXPECT_EQ(m_scan->Geometry(), geometry);
    EXPECT_EQ(m_scan->Measurements, items);
    EXPECT_EQ(m_scan->IndexToPosition(450), position);
    EXPECT_EQ(m_scan->ShownPicture(), focused.mirrored(true, false));
    m_scan->SetLinearized(false);
    m_scan->RestoreLateralWave();
    EXPECT_EQ(m_scan->Picture(), straight.mirrored(true, false));
    m_scan->EndStraightening();
    m_scan->SetVerticalZoom(0);
    m_scan->ClearSegments();
    m_scan->Reevaluate();
    m_scan->ReverseDirection();
    EXPECT_EQ(m_scan->Picture(), untouched);
}

TEST_F(TofdWeld, MeasurementsStayOnTheCrackWhateverIsDoneToThePicture) {
    Load(TofdSamples()[0]);
    const CWeldSpecimen weld;
    const auto sampleOf = [&](double depth) { return (weld.TimeOf(depth) - 15) * 1599 / 20; };
    const int left = ColumnAt(110), middle = ColumnAt(130), right = ColumnAt(150);
    m_scan->Measurements = {{middle, sampleOf(12), middle, sampleOf(18)},
                            {left, sampleOf(12), right, sampleOf(12)}};

    // The row in which each end is drawn shows its depth, by way of its time.
    const auto expectEnds = [&](double top, double bottom, const char* after) {
        const double row =
            m_scan->IsLinearized() ? 0.1 : 0.4; // half of one, at 12 mm, where it is largest
        const std::tuple<int, double, double> ends[] = {
            {0, 130, top}, {1, 130, bottom}, {2, 110, top}, {3, 150, top}};
        ASSERT_EQ(m_scan->Measurements.size(), 2U) << after;
        for (const auto& [end, position, depth] : ends) {
            const MeasurementItem& item = m_scan->Measurements[size_t(end / 2)];
            const int column = end % 2 ? item.Column2 : item.Column1;
            const double sample = end % 2 ? item.Sample2 : item.Sample1;
            EXPECT_NEAR(m_scan->IndexToPosition(float(column)), position, 0.3) << after << end;
            EXPECT_NEAR(*m_scan->RowToDepth(m_scan->RowOfSample(column, sample)), depth, row)
                << after << end;
        }
    };
    expectEnds(12, 18, "measuring");
    m_scan->SetLinearized(true);
    expectEnds(12, 18, "linearisation");
    m_scan->ReverseDirection();
    expectEnds(12, 18, "flipping");
    const std::vector<MeasurementItem> measured = m_scan->Measurements;
    SaveAndOpen();
    EXPECT_EQ(m_scan->Measurements, measured) << "between the rows";
    expectEnds(12, 18, "saving");
    m_scan->SetLinearized(false);
    expectEnds(12, 18, "the time axis");
    EXPECT_TRUE(m_scan->StraightenColumns(Surface()));
    m_scan->SetVerticalZoom(2);
    expectEnds(12, 18, "straightening");

    // With a delay of 4.5 microseconds in the probes the same times come from less deep.
    const auto depthWith = [&](double depth) {
        const double halfPath = (weld.TimeOf(depth) - 4.5) * 5.92 / 2;
        return std::sqrt(halfPath * halfPath - 40 * 40);
    };
    ASSERT_TRUE(m_scan->SetProbeSettings({5920, 4.5F, 80}));
    expectEnds(depthWith(12), depthWith(18), "new probes");
    SaveAndOpen();
    EXPECT_EQ(m_scan->Measurements, measured) << "between the samples";
    expectEnds(depthWith(12), depthWith(18), "saving with new probes");
}
