// A plate with known flaws behind water that rises and falls before, during and after the scan. For
// a while the surface lies outside its gate. Every column and every cell is right or empty, live
// and in the file.

#include "model/echo_curve.h"
#include "signal/gain_table.h"
#include "simulator/area_specimens.h"
#include "support/hand_desk.h"
#include "support/line_scan_desk.h"
#include "support/motor_desk.h"
#include "support/strips_desk.h"
#include "support/synthetic_ascan.h"
#include "support/tofd_desk.h"
#include "views/scan/scan_input.h"
#include "views/strips/fft/fft_inspection.h"
#include "views/strips/fft/strip_spectra.h"
#include "views/strips/output/strip_hand_over.h"

namespace {

struct Stretch {
    int From, To; ///< millimetres along the scan
    const char* Water;
    bool HasSurface = true;
};
constexpr Stretch Way[] = {{0, 30, "water 10"},
                           {30, 60, "water 8.5"}, // with an inclusion
                           {60, 76, "water 13.5", false},
                           {76, 104, "water 10.4"}}; // with another one

/// What a scan says of one place.
struct Reading {
    double Position;
    std::optional<double> Depth;
    bool Empty = false; ///< not even an A-scan without an echo: the place can be scanned again
};

/// With the interface gate from 8 to 14.4 microseconds: 5.9 to 10.7 mm of water.
void TurnOnInterfaceGate(CPulrec& channel) {
    channel.SetIEGateTimes(8, 14.4F);
    channel.ChangeParamValue(Param::IEActive, 1);
    ASSERT_EQ(channel.GetParamFloat(Param::IEEnd), 14.4F);
}

/// What older programs put into their files: no surface, and an echo like that of a wall.
std::vector<int16_t> TraceWithoutSurface(int samples) {
    std::vector<int16_t> trace(static_cast<size_t>(samples));
    trace[trace.size() / 5] = PackSample(int32_t(CSpecimen::BackWallLevel));
    return trace;
}
constexpr int InVain = 68; ///< where that happened

/// What the instrument leaves open, in millimetres: a sample, and in a viewed gate, whose trace
/// doesn't hold the surface, what lies between a flank and its crest.
struct Resolution {
    double Sample, Early = 0, Late = 0;
    double Less() const { return Sample + Early; }
    double More() const { return Sample + Late; }

    static Resolution OfView(int generation, double sample) {
        return {sample, generation < 2 ? 0.15 : 0, 0.075};
    }
};

/// Where an inclusion ends, a part of the sound passes it.
void ExpectTrue(const Reading& reading, const CSpecimen& plate, double across,
                const Resolution& resolution) {
    const double x = reading.Position, depth = reading.Depth.value_or(0);
    const auto inclusion = plate.InclusionDepth(x, across);
    const bool whole =
        inclusion && plate.InclusionDepth(x - 4, across) && plate.InclusionDepth(x + 4, across);
    const double wall = plate.Thickness(x, across);
    const bool flawed = inclusion && (whole || depth < (*inclusion + wall) / 2);
    const double real = flawed ? *inclusion : wall;
    EXPECT_GT(depth, real - resolution.Less()) << "at " << x;
    EXPECT_LT(depth, real + resolution.More()) << "at " << x;
}

void ExpectTrueOrEmpty(const std::vector<Reading>& readings, const Resolution& resolution) {
    constexpr double Edge = 1.5; // of a stretch: an A-scan stands for half the way to the next one
    const CSpecimen plate;
    int empty = 0;
    for (const Reading& reading : readings) {
        const auto stretch = std::ranges::find_if(Way, [&](const Stretch& s) {
            return reading.Position > s.From + Edge && reading.Position < s.To - Edge;
        });
        const bool inside = stretch != std::end(Way);
        if (inside) {
            EXPECT_EQ(reading.Depth.has_value(), stretch->HasSurface) << "at " << reading.Position;
            EXPECT_EQ(reading.Empty, !stretch->HasSurface) << "at " << reading.Position;
        }
        if (reading.Depth)
            ExpectTrue(reading, plate, 0, resolution);
        else
            ++empty;
    }
    EXPECT_GT(empty, 5);
}

using ChangingWater = testing::TestWithParam<int>;
INSTANTIATE_TEST_SUITE_P(Generation, ChangingWater, testing::Values(1, 2),
                         testing::PrintToStringParamName());

// --- Line scans

std::vector<Reading> ReadingsOf(const BScanData& scan) {
    std::vector<Reading> readings;
    for (int i = 0; i < scan.GetAScanCount(); ++i)
        if (const double position = scan.IndexToPosition(float(i)); position < Way[3].To)
            readings.push_back(
                {position, scan.GetDepth(i) < 0 ? std::nullopt : std::optional(scan.GetDepth(i)),
                 !scan.GetAScan(i)->HasSamples() || scan.GetAScan(i)->SurfaceMissing});
    return readings;
}

/// It has # for what has no depth.
std::vector<Reading> ReadingsOfTable(const QString& table) {
    constexpr int Positions = 7, Depths = 8; // lines
    const QStringList lines = table.split(u'\n');
    const QStringList positions = lines.value(Positions).split(u',');
    const QStringList depths = lines.value(Depths).split(u',');
    std::vector<Reading> readings;
    for (int i = 1; i + 1 < positions.size(); ++i) // a comma ends the line
        if (const double position = positions[i].toDouble(); position < Way[3].To)
            readings.push_back(
                {position,
                 depths[i] == "#" ? std::nullopt : std::optional(depths.value(i).toDouble()),
                 depths[i] == "#"});
    return readings;
}

TEST_P(ChangingWater, ABScan) {
    constexpr Resolution resolution{50.0 / 400};
    BScanDesk desk({.Generation = int16_t(GetParam())});
    desk.Order("water 7");
    GetActivePulrec().SetChoice(MeasuringMode::Peak);
    TurnOnInterfaceGate(GetActivePulrec());
    desk.Open();
    desk.Order(Way[0].Water);
    desk.BeginScan();
    for (const Stretch& stretch : Way) {
        desk.Order(stretch.Water);
        desk.MoveTo(stretch.To);
    }
    desk.Press(InstrumentKey::F8);
    BScanData& live = desk.Screen->Scan();
    ExpectTrueOrEmpty(ReadingsOf(live), resolution);
    const auto old = TraceWithoutSurface(live.GetAScan(10)->SampleCount());
    CAScan ofOldFile(int(old.size()));
    ofOldFile.SetData(old, old);
    live.AddAScans(std::array{PlacedAScan{&ofOldFile, InVain, InVain}});
    ASSERT_GT(live.GetDepth(live.PositionToColumn(InVain)), 0);
    desk.Order("water 9");
    PulserOperator::Settle();
    const auto scan = desk.SaveAndRead();
    ASSERT_TRUE(scan);
    ExpectTrueOrEmpty(ReadingsOf(*scan), resolution);
}

std::vector<Reading> ReadingsOf(const Strip& strip) {
    std::vector<Reading> readings;
    const std::vector<ColumnResult> results = strip.EvaluateAllSamples();
    for (int i = 0; i < strip.Count(); ++i) {
        const ColumnResult& result = results[size_t(i)];
        EXPECT_EQ(result.HasData, strip.HasSampleData(i));
        readings.push_back({strip.MiddleOf(i),
                            result.Echo ? std::optional(double(result.Depth)) : std::nullopt,
                            !result.HasData});
    }
    return readings;
}

template <class Kind>
void ExpectTrueStrips(StripsDesk& desk, const char* file, const StripFileFormat& format,
                      const Resolution& resolution) {
    desk.Order("water 7");
    for (CChannelSettingsEntry* entry : desk.House.channels.CollectActiveChannels()) {
        entry->Settings->ChangeParamValue(Param::aWidth, 12);
        entry->Settings->ChangeParamValue(Param::aThreshold, 10);
        TurnOnInterfaceGate(*entry->Settings);
    }
    desk.Open<Kind>();
    desk.Order(Way[0].Water);
    desk.BeginScan();
    const float step = desk.Screen->Inspection().Step;
    for (const Stretch& stretch : Way) {
        desk.Order(stretch.Water);
        desk.Sweep(int(stretch.From / step), int(stretch.To / step) - 1);
    }
    desk.Press(InstrumentKey::F8);
    ExpectTrueOrEmpty(ReadingsOf(desk.StripAt(0)), resolution);
    StripColumns& columns = *desk.StripAt(0).Columns;
    const auto old = TraceWithoutSurface(columns.SampleCount());
    columns.PutAScan({old, old}, int(InVain / step));
    desk.Order("water 9");
    const auto scan = desk.SaveAndRead(file, format);
    ASSERT_TRUE(scan);
    ExpectTrueOrEmpty(ReadingsOf(scan->Strips[0]), resolution);
    if (scan->Strips[0].Type() != StripType::Pe)
        return;
    const auto opened = BScanData::FromScanInput(PrepareViewParams(*scan, scan->Strips[0], {}));
    ASSERT_TRUE(opened);
    ExpectTrueOrEmpty(ReadingsOf(*opened), resolution);
    ExpectTrueOrEmpty(ReadingsOfTable(opened->ExportText({})), resolution);
}

TEST_P(ChangingWater, AStrip) {
    for (const StripType type : {StripType::Pe, StripType::Map}) {
        SCOPED_TRACE(int(type));
        StripsDesk desk({.Generation = int16_t(GetParam())});
        desk.House.channels.GetChannel(1)->StripType = int(type);
        desk.House.channels.GetChannel(2)->Active = false;
        ExpectTrueStrips<CDLG_MultiStrip>(desk, "MSS00001.lmss", MultiStripFormat, {25.0 / 400});
    }
}

TEST_P(ChangingWater, AnFdbScan) {
    StripsDesk desk({.Generation = int16_t(GetParam())});
    desk.SetUpForSpectra();
    desk.House.channels.GetChannel(2)->Active = false;
    ExpectTrueStrips<CDLG_FDBScan>(desk, "FDB00001.lfdb", FdbScanFormat, {20.0 / 400});
}

/// The probe rings at 5 MHz, whatever the gate leaves of the samples.
TEST_P(ChangingWater, TheFrequenciesOfAnFdbScan) {
    for (const float range : {20.0F, 80.0F}) {
        StripsDesk desk({.Generation = int16_t(GetParam())});
        desk.SetUpForSpectra();
        CPulrec& channel = GetActivePulrec();
        channel.ChangeParamValue(Param::Range, range);
        channel.SetParamValue(Param::PulseWidth, 12); // 100 ns
        desk.Order("water 10");
        TurnOnInterfaceGate(channel);
        ShowEchoes(channel, {{0.5, 0.5}}, 30); // a file's from another kind of scan, up to now
        desk.Open<CDLG_FDBScan>();
        desk.BeginScan();
        desk.Sweep(5, 10);
        desk.Press(InstrumentKey::F8);
        const auto expectTrue = [](const CPulrec& settings, const Strip& strip) {
            const auto found = StripSpectra(settings).Measure(strip.Traces(7), 0, 20);
            EXPECT_NEAR(found.Main.Frequency, 5, 0.5);
        };
        CPulrec& live = desk.StripAt(1).Settings();
        expectTrue(live, desk.StripAt(1));
        live.At(Param::HighFFT).SetMax(20); // older programs went farther than the samples
        live.SetParamValue(Param::HighFFT, 20);
        const auto saved = desk.SaveAndRead("FDB00001.lfdb", FdbScanFormat);
        ASSERT_TRUE(saved);
        EXPECT_TRUE(saved->Strips[1].Settings().GetFFTBandIndices());
        expectTrue(saved->Strips[1].Settings(), saved->Strips[1]);
        FftInspection view(*saved, saved->Strips[1]);
        expectTrue(view.Current(), view.Spectra());
        view.RestoreSettings();
        expectTrue(view.Current(), view.Spectra());
    }
}

// --- A curve that was recorded without the interface gate, and scans that begin with a dry probe

/// Straight from 80 % at 15 microseconds to 20 % at 35.
void RecordCurve(CPulrec& channel, DacMode mode) {
    const float gain = channel.GetParamFloat(Param::Gain);
    for (size_t i = 0; const auto& [time, height] : {std::pair(15.0F, 0.8F), {35.0F, 0.2F}})
        channel.Curves.DacPoints[0][i++] = {
            .Time = time, .Gain = gain, .SampleLevel = CGainTable::SampleLevel(height, gain)};
    channel.At(Param::DACPoints).SetMax(MaxDacPoints);
    channel.SetParamValue(Param::DACPoints, 2);
    channel.ChangeParamValue(Param::DACMode, ValueOf(mode));
}
double RecordedCurveAt(double time) {
    return std::min(0.8 - 0.03 * (time - 15), 0.8);
}

template <class Kind>
void ExpectCurveInStrips(StripsDesk& desk, const char* file, const StripFileFormat& format) {
    desk.House.channels.GetChannel(2)->Active = false;
    desk.Order("water 13.5"); // its surface comes too late
    RecordCurve(GetActivePulrec(), DacMode::Curve);
    TurnOnInterfaceGate(GetActivePulrec());
    desk.Open<Kind>();
    desk.BeginScan();
    desk.Order("water 10"); // after 13.5 microseconds
    desk.Sweep(10, 12);
    desk.Order("water 8"); // the curve comes along
    desk.Sweep(13, 14);
    desk.Press(InstrumentKey::F8);
    const auto saved = desk.SaveAndRead(file, format);
    ASSERT_TRUE(saved);
    for (const Strip* strip : {&desk.StripAt(0), &saved->Strips[0]}) {
        const std::vector<float> curve = EchoCurve(strip->Settings()).Heights(400);
        const double duration = strip->Settings().GetDisplayWindow().Duration();
        for (const int sample : {100, 300})
            EXPECT_NEAR(curve[size_t(sample)], RecordedCurveAt(13.5 + sample / 399.0 * duration),
                        0.01)
                << sample;
    }
}

TEST_P(ChangingWater, ACurveInAStrip) {
    StripsDesk desk({.Generation = int16_t(GetParam())});
    ExpectCurveInStrips<CDLG_MultiStrip>(desk, "MSS00001.lmss", MultiStripFormat);
}

TEST_P(ChangingWater, ACurveInAnFdbScan) {
    StripsDesk desk({.Generation = int16_t(GetParam())});
    desk.SetUpForSpectra();
    ExpectCurveInStrips<CDLG_FDBScan>(desk, "FDB00001.lfdb", FdbScanFormat);
}

TEST_P(ChangingWater, ACurveInATofdScan) {
    TofdDesk desk({.Generation = int16_t(GetParam())});
    CPulrec& channel = GetActivePulrec();
    desk.Order("water 10"); // the lateral wave comes too late
    RecordCurve(channel, DacMode::Tcg);
    channel.SetIEGateTimes(17, 24);
    channel.ChangeParamValue(Param::IEThreshold, 30);
    channel.ChangeParamValue(Param::IEActive, 1);
    desk.Open();
    desk.BeginScan();
    desk.Order("water 2"); // after 20.2 microseconds
    desk.MoveTo(40);
    desk.Press(InstrumentKey::F8);
    const auto saved = desk.SaveAndRead();
    ASSERT_TRUE(saved);
    for (const auto& table : {desk.Shown().TcgTable, saved->TcgTable, // of picture and A-scan
                              saved->BaseSettings().Curves.TcgTable})
        for (const int point : {50, 200})
            EXPECT_NEAR(0.8 / table[size_t(point)], RecordedCurveAt(20.2 + point / 399.0 * 20),
                        0.01)
                << point;
}

// --- C-scans, on the patch

std::vector<Reading> ReadingsOf(const CScanData& scan, int column) {
    std::vector<Reading> readings;
    for (int row = 0; row < scan.Grid().Rows; ++row)
        readings.push_back({scan.Grid().MiddleOf({row, column}).Length,
                            scan.Distance({row, column}),
                            scan.Volume().Strongest({row, column}) == LevelNotDrawn});
    return readings;
}

/// The middle of the slice that holds the strongest echo.
double DepthOfPeak(const CScanData& scan, CScanCell cell) {
    const auto levels = scan.Volume().Levels(cell);
    const auto slice = std::ranges::min_element(levels) - levels.begin();
    return scan.Grid().DepthStart + (double(slice) + 0.5) * double(scan.Grid().DepthStep);
}

TEST_P(ChangingWater, AScanByHand) {
    constexpr int Column = 4; // through an inclusion
    constexpr Resolution resolution{25.0 / 400};
    HandDesk desk(HandPatch, int16_t(GetParam()));
    desk.Order("water 7");
    TurnOnInterfaceGate(GetActivePulrec());
    GetActivePulrec().ChangeParamValue(Param::aWidth, 12);
    // The surface's first half wave reaches its gate, an inclusion's doesn't reach the other one.
    GetActivePulrec().ChangeParamValue(Param::IEThreshold, 5);
    GetActivePulrec().ChangeParamValue(Param::aThreshold, 25);
    desk.Begin();
    const double across = desk.Scan().Grid().MiddleOf({0, Column}).Width;
    const auto scanRows = [&](const char* water, std::initializer_list<int> rows) {
        desk.Order(water);
        for (const int row : rows)
            desk.PutProbe(desk.Scan().Grid().MiddleOf({row, Column}).Length, Edge + across);
        desk.PutProbe(50, 300);
    };
    scanRows("water 10", {1, 2, 3});
    scanRows("water 13.5", {4, 5, 6});
    scanRows("water 8.5", {5, 7, 8});
    const CSpecimen plate(PlatePatch(), 0);
    const auto expectTrue = [&](const CScanData& scan) {
        const std::vector<Reading> readings = ReadingsOf(scan, Column);
        for (int row = 0; row < 10; ++row) {
            const bool seen = row != 0 && row != 4 && row != 6 && row != 9;
            EXPECT_EQ(readings[size_t(row)].Depth.has_value(), seen) << row;
            EXPECT_EQ(readings[size_t(row)].Empty, !seen) << row;
            if (!seen)
                continue;
            const Reading& reading = readings[size_t(row)];
            ExpectTrue(reading, plate, across, resolution);
            ExpectTrue({reading.Position, DepthOfPeak(scan, {row, Column})}, plate, across,
                       resolution);
        }
    };
    expectTrue(desk.Scan());
    const auto old = TraceWithoutSurface(desk.Scan().SampleCount());
    const_cast<CScanData&>(desk.Scan()).AddRecord({Column, 6}, {old, old});
    ASSERT_TRUE(desk.Scan().Distance({6, Column}));
    desk.Order("water 11");
    const auto reopened = desk.SaveAndRead();
    ASSERT_TRUE(reopened);
    expectTrue(*reopened);

    const QString rated = desk.ProposedPath();
    JobContext job;
    reopened->SetGain(33);
    ASSERT_EQ(PrepareSave(*reopened, rated, CScanSavedFrom::PostProcessing)(job).Code,
              ResultCode::Ok);
    const auto again = OpenCScan(desk.Kind, rated, job).Data;
    ASSERT_TRUE(again);
    EXPECT_EQ(again->GainChange(), 33);
    EXPECT_FALSE(again->Distance({6, Column})) << "there was no surface";
    EXPECT_TRUE(again->Distance({5, Column}));
}

/// Its cells take whatever the motor meets in them, and a little beside them.
TEST_P(ChangingWater, AMotorisedScan) {
    const CScanSample sample = MotorPatch();
    const auto& setup = std::get<CMotorXYScanSettings>(sample.Setup);
    MotorDesk desk(sample, int16_t(GetParam()));
    desk.Order("water 10");
    TurnOnInterfaceGate(GetActivePulrec());
    desk.Open();
    desk.StartAndRecord();
    const auto place = [](auto& simulator) { return simulator.ProbePosition(); };
    const auto drive = [&] { // over three cells, however busy the machine is
        const double from = desk.Instrument.Simulator.Ask(place);
        ASSERT_TRUE(
            desk.Soon([&] { return std::abs(desk.Instrument.Simulator.Ask(place) - from) > 14; }));
    };
    drive();
    desk.Order("water 13.5");
    drive();
    desk.Order("water 8.5");
    ASSERT_TRUE(desk.Ends());

    const CSpecimen plate(sample.Plate, 0);
    // A sample, rounded to a slice of depth. At the rim of a pocket, whose echo is that of two
    // depths, a tenth of a wavelength besides, towards the thinner side.
    constexpr Resolution resolution{1.5 * 25.0 / 400, 0.12};
    const auto expectTrue = [&](const CScanData& scan) {
        const double cell = scan.Grid().RowSize;
        size_t empty = 0;
        for (int column = 0; column < 12; ++column)
            for (int row = 0; row < 8; ++row) {
                const auto depth = scan.Distance({row, column});
                empty += !depth;
                double least = INFINITY, most = 0;
                for (double dx = -0.5; dx < cell + 0.5; dx += 0.5)
                    for (double dy = -0.5; dy < cell + 0.5; dy += 0.5) {
                        const double x = setup.OffsetX + column * cell + dx;
                        const double y = setup.OffsetY + row * cell + dy;
                        const double real =
                            plate.InclusionDepth(x, y).value_or(plate.Thickness(x, y));
                        least = std::min(least, real);
                        most = std::max(most, real);
                    }
                EXPECT_TRUE(!depth || (*depth > least - resolution.Less() &&
                                       *depth < most + resolution.More()))
                    << *depth << " in row " << row << ", column " << column << ", which has "
                    << least << " to " << most;
            }
        EXPECT_GT(empty, 0u);
        EXPECT_LT(empty, scan.Grid().CellCount()); // how many depends on the machine
    };
    expectTrue(desk.Scan());
    desk.Order("water 11");
    const auto reopened = desk.SaveAndRead();
    ASSERT_TRUE(reopened);
    expectTrue(*reopened);
}

// --- Gate A fills the display, and goes on counting from the surface

/// On the pulser/receiver screen.
void ViewGateA() {
    CPulrecDlg screen;
    screen.SetUp({});
    screen.show();
    screen.Channel().SetGateAView(true);
    ASSERT_TRUE(WaitUntil([&] { return screen.Channel().InGateView(); }));
}

TEST_P(ChangingWater, AViewedGateByHand) {
    HandDesk desk(HandPatch, int16_t(GetParam()));
    desk.Order("water 10");
    TurnOnInterfaceGate(GetActivePulrec());
    ViewGateA();
    desk.Begin();
    const CSpecimen plate(PlatePatch(), 0);
    const CScanGrid grid = desk.Scan().Grid();
    for (const auto& [water, row] : {std::pair{"water 10", 4}, {"water 8.5", 1}}) {
        desk.Order(water);
        const CScanPlace place = grid.MiddleOf({row, 4});
        desk.PutProbe(place.Length, Edge + place.Width);
        ExpectTrue({place.Length, desk.Scan().Distance({row, 4})}, plate, place.Width,
                   Resolution::OfView(GetParam(), grid.DepthStep));
    }
    desk.PutProbe(50, 300);
    const auto reopened = desk.SaveAndRead();
    ASSERT_TRUE(reopened);
    for (const int row : {1, 4})
        EXPECT_EQ(reopened->Distance({row, 4}), desk.Scan().Distance({row, 4}));
}

TEST_P(ChangingWater, AViewedGateInAStrip) {
    StripsDesk desk({.Generation = int16_t(GetParam())});
    desk.House.channels.GetChannel(1)->StripType = int(StripType::Pe);
    desk.House.channels.GetChannel(2)->Active = false;
    GetActivePulrec().ChangeParamValue(Param::aWidth, 12);
    desk.Order("water 10");
    TurnOnInterfaceGate(GetActivePulrec());
    ViewGateA();
    desk.Open();
    desk.BeginScan();
    desk.Sweep(40, 60);
    desk.Press(InstrumentKey::F8);
    const auto scan = desk.SaveAndRead();
    ASSERT_TRUE(scan);
    for (const Strip* strip : {&desk.StripAt(0), &scan->Strips[0]}) {
        int seen = 0;
        for (const Reading& reading : ReadingsOf(*strip)) {
            if (reading.Empty)
                continue;
            ExpectTrue(reading, CSpecimen(), 0, Resolution::OfView(GetParam(), 12.0 / 400));
            ++seen;
        }
        EXPECT_GE(seen, 20);
    }
}

} // namespace
