// What the program makes of the virtual plate and weld, against what is true of them.

#include "devtools/samples/strips_samples.h"
#include "model/preferences.h"
#include "views/bscan/bscan_data.h"
#include "views/strips/output/strip_hand_over.h"
#include "views/strips/strip_edit.h"
#include "views/strips/strip_kinds.h"
#include "views/tofd/tofd_data.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

class StripSamples : public testing::Test {
protected:
    ~StripSamples() override { GetAppPreferences().MeasUnit = LengthUnit::Millimetres; }

    /// By way of its file.
    std::unique_ptr<StripInspection> Open(const StripSample& sample) const {
        const QString path = WriteStripSample(sample, m_folder.path());
        GetAppPreferences().MeasUnit =
            sample.Imperial ? LengthUnit::Inches : LengthUnit::Millimetres;
        JobContext context;
        return OpenStripFile(path, sample.Format(), context).Data;
    }
    /// The PE strip's gate takes the back wall in.
    std::unique_ptr<StripInspection> OpenWithThickness() const {
        StripSample sample = PlateStrips();
        sample.Probes[1].GateEnd = 13;
        return Open(sample);
    }

    static constexpr double OneSample = 25.0 / 399;
    const CSpecimen plate;

private:
    QTemporaryDir m_folder;
};

TEST_F(StripSamples, BothProbesFindEachFlawAtItsPlace) {
    const auto scan = Open(PlateStrips());
    ASSERT_TRUE(scan);
    std::vector<float> middles;
    for (const auto& [id, defect] : scan->DetectDefects()) {
        EXPECT_EQ(defect.ChannelMask, 3u) << id;
        middles.push_back((defect.Start + defect.End) / 2);
    }
    ASSERT_EQ(middles.size(), 4u);
    EXPECT_NEAR(middles[0], 50, 0.5);
    EXPECT_NEAR(middles[1], 95, 0.5);
    EXPECT_NEAR(middles[2], 180, 2);
    EXPECT_NEAR(middles[3], 255, 0.5);
}

TEST_F(StripSamples, ThePeBarAndTheBScanFollowThePlate) {
    const auto scan = OpenWithThickness();
    ASSERT_TRUE(scan);
    const Strip& strip = scan->Strips[1];
    constexpr int Thickness = 1100; // 100 pixels for each millimetre of the gate
    const StripGeometry geometry = scan->Geometry(1);
    const QImage picture =
        DrawStripColumns(strip, scan->Coloring, geometry.Piece(0, geometry.Extent), Thickness);
    const auto bscan = BScanData::FromScanInput(PrepareViewParams(*scan, strip, {}));
    ASSERT_TRUE(bscan);
    const std::vector<ColumnResult> results = strip.EvaluateAllSamples();
    for (int column = 1; column < strip.Count() - 1; ++column) {
        const float position = strip.PositionOf(column);
        if (plate.InclusionDepth(position))
            continue;
        int top = 0;
        while (top < Thickness &&
               picture.pixel(geometry.MiddleOf(position), top) != qRgb(0xA0, 0xA0, 0xA0))
            ++top;
        const double truth = plate.Thickness(position), depth = results[size_t(column)].Depth;
        EXPECT_NEAR(depth, truth, OneSample) << position;
        if (position < 40) { // elsewhere the dots may hide its top
            EXPECT_NEAR(2 + (Thickness - top) / 100.0, depth, 0.02) << position;
        }
        const int there = bscan->PositionToColumn(strip.MiddleOf(column));
        EXPECT_NEAR(bscan->GetDepth(there), depth, 0.001) << position;
    }
}

/// In one stretch the gain hides the flaws, in another it shows what the strip's own does not.
TEST_F(StripSamples, TheBScanSeesInEachSegmentWhatTheStripSees) {
    const auto scan = Open(PlateStrips());
    ASSERT_TRUE(scan);
    Strip& strip = scan->Strips[1];
    strip.Settings().SetParamValue(Param::Gain, 16);
    for (const auto& [start, end, gain] : {std::tuple{80.F, 120.F, 30.F}, {240.F, 270.F, 10.F}}) {
        auto settings = std::make_unique<CPulrec>();
        settings->CopyFrom(strip.Settings());
        settings->SetParamValue(Param::Gain, gain);
        strip.AddSegment(start, end, std::move(settings));
    }
    const auto bscan = BScanData::FromScanInput(PrepareViewParams(*scan, strip, {}));
    ASSERT_TRUE(bscan);
    const std::vector<ColumnResult> results = strip.EvaluateAllSamples();
    EXPECT_TRUE(results[size_t(strip.ColumnAt(95))].Echo);
    for (int column = 1; column < strip.Count() - 1; ++column) {
        const int there = bscan->PositionToColumn(strip.MiddleOf(column));
        EXPECT_EQ(bscan->GetDepth(there) > 0, results[size_t(column)].Echo)
            << strip.PositionOf(column);
    }
}

TEST_F(StripSamples, TheBScanShowsTheFirstEchoAlsoWhereTheStripMeasuresTheHighest) {
    const auto scan = Open(PlateStrips());
    ASSERT_TRUE(scan);
    Strip& strip = scan->Strips[1];
    strip.Settings().SetParamValue(Param::aWidth, 13); // the back wall is in the gate, too
    strip.Settings().SetChoice(MeasuringMode::Peak);
    strip.Settings().UpdateGates(CPulrec::AllGates);
    const auto bscan = BScanData::FromScanInput(PrepareViewParams(*scan, strip, {}));
    ASSERT_TRUE(bscan);
    EXPECT_NEAR(bscan->GetDepth(bscan->PositionToColumn(95)), 7.5, 0.5);
}

TEST_F(StripSamples, AnotherViewGetsTheRecordedAndTheEditedSettings) {
    const auto scan = Open(WeldStrips());
    ASSERT_TRUE(scan);
    Strip& strip = scan->Strips[0];
    CPulrec louder;
    louder.CopyFrom(strip.Settings());
    louder.SetParamValue(Param::Gain, 36);
    SetStripSettings(strip, louder);
    auto quiet = std::make_unique<CPulrec>();
    quiet->CopyFrom(louder);
    quiet->SetParamValue(Param::Gain, 20);
    strip.AddSegment(3, 4, std::move(quiet));

    const auto tofd = TofdData::FromScanInput(PrepareViewParams(*scan, strip, {}));
    ASSERT_TRUE(tofd);
    EXPECT_EQ(tofd->OwnSettings().GetParamFloat(Param::Gain), 30);
    EXPECT_EQ(tofd->BaseSettings().GetParamFloat(Param::Gain), 36);
    EXPECT_TRUE(tofd->MapSettingsChanged);
    for (const auto& [position, gain] : {std::pair(2.9F, 36), {3.1F, 20}, {3.9F, 20}, {4.1F, 36}})
        EXPECT_EQ(tofd->GetSettingsAt(tofd->PositionToColumn(position)).GetParamInt(Param::Gain),
                  gain)
            << position;
    EXPECT_NEAR(tofd->ProbeSeparation, 80 / 25.4, 1e-4);
    EXPECT_TRUE(tofd->GetDepthScale());
    EXPECT_TRUE(std::ranges::equal(tofd->Traces(tofd->PositionToColumn(5)).First,
                                   strip.Traces(strip.ColumnAt(5)).First));

    scan->TimeBased = true;
    scan->ScanLength.SetValue(41);
    EXPECT_TRUE(BScanData::FromScanInput(PrepareViewParams(*scan, scan->Strips[1], {})))
        << "only a live B-scan by time ends after 40 inches";
}

TEST_F(StripSamples, CoarseGrainLowersTheMainFrequency) {
    const auto scan = Open(FdbScanSample());
    ASSERT_TRUE(scan);
    const auto spectra = EvaluateSpectra(*scan);
    for (int column = 0; column < spectra->Spectra().Count(); ++column) {
        const float position = spectra->Spectra().PositionOf(column);
        if (plate.InclusionDepth(position) || plate.Thickness(position) < 12)
            continue;
        const auto& [main, narrow, wide] = spectra->Frequencies.at(size_t(column));
        EXPECT_NEAR(main.Frequency, position >= 110 && position < 140 ? 3.3 : 5, 0.2) << position;
        EXPECT_TRUE(std::ranges::is_sorted(
            std::array{0.0F, wide.Lower.Frequency, narrow.Lower.Frequency, main.Frequency - 0.3F,
                       main.Frequency + 0.3F, narrow.Upper.Frequency, wide.Upper.Frequency}))
            << position;
    }
}

} // namespace
