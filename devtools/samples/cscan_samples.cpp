#include "devtools/samples/cscan_samples.h"

#include "devtools/samples/sample_inspections.h"
#include "devtools/samples/sample_unit.h"
#include "foundation/inch.h"
#include "foundation/parallel.h"
#include "views/cscan/cscan_file.h"
#include "views/cscan/cscan_placement.h"

#include <QDir>

namespace {

constexpr float SampleGain = 30;

/// Echoes of a reference reflector every 20 mm.
void RecordDacCurve(CPulrec& channel, const CScanSample& sample) {
    constexpr int Points = 5;
    const bool floor = sample.Kind() == CScanKind::FloorMap;
    for (int i = 0; i < Points; ++i) {
        const double distance = sample.Range * (i + 0.5) / Points;
        channel.Curves.DacPoints[0][size_t(i)] = {
            .Time = float(floor ? sample.Floor.TimeOf(distance)
                                : CSpecimen(sample.Plate, 0).TimeOf(distance)),
            .Gain = SampleGain,
            .SampleLevel = int32_t(FloorSpecimen::LevelAt(distance))};
    }
    channel.At(Param::DACPoints).SetMax(MaxDacPoints);
    channel.SetParamValue(Param::DACPoints, Points);
    channel.SetChoice(DacMode::Curve);
    channel.RebuildDacTable();
}

/// What a camera might have seen: rusty plates and a lap joint.
QByteArray FloorPicture(const CameraFrameSet& format) {
    QByteArray frame;
    for (int y = 0; y < format.Height; ++y)
        for (int x = 0; x < format.Width; ++x) {
            const double seam = (y - 90 - x / 8.0) / 7;
            const double rust = std::sin(x / 23.0 + std::sin(y / 17.0)) * std::sin(y / 31.0);
            const double light = 110 + x / 10.0 - 14 * rust + (seam > 0 ? 18 : 0) +
                                 std::exp(-seam * seam) * (45 + 15 * std::sin(x * 0.9));
            const double colour = 8 + 12 * std::max(rust, 0.0);
            frame.append(char(int(light))).append(char(int(x % 2 ? 128 + colour : 128 - colour)));
        }
    return frame;
}

/// The shots of one line are simulated side by side, and then placed in their order.
template <class Measure>
void RecordLine(CScanPlacement& placement, const std::vector<ProbePosition>& line,
                Measure measure) {
    std::vector<std::array<std::vector<int16_t>, 2>> traces(line.size());
    ParallelFor(line.size(), [&](size_t i) {
        const RawTraces raw = measure(line[i], i);
        traces[i] = {PackSamples(raw.Maximum), PackSamples(raw.Minimum)};
    });
    for (size_t i = 0; i < line.size(); ++i)
        placement.AddAScan(line[i], {traces[i][0], traces[i][1]});
}

void RecordPlate(CScanData& scan, const CScanSample& sample, const PulseSettings& pulse) {
    const CSpecimen plate(sample.Plate, 12);
    const CScanGrid& grid = scan.Grid();
    CScanPlacement placement(scan);
    for (int column = 0; column < grid.Columns; ++column) {
        std::vector<ProbePosition> line;
        for (int i = 0; i < grid.Rows; ++i) { // to and fro
            const CScanPlace place = grid.MiddleOf({column % 2 ? grid.Rows - 1 - i : i, column});
            line.push_back({place.Width - grid.WidthOffset, place.Length});
        }
        RecordLine(placement, line, [&](const ProbePosition& at, size_t i) {
            return plate.Measure(sample.Origin.Length + at.Y, pulse,
                                 size_t(column) * line.size() + i,
                                 sample.Origin.Width + at.X + grid.WidthOffset);
        });
    }
}

/// Along the zero line: once a little behind it, once before it.
void RecordFloor(CScanData& scan, const CScanSample& sample, const PulseSettings& pulse) {
    const auto& setup = std::get<CFloorMapSettings>(sample.Setup);
    const double zero = setup.GetZeroLineOffset(), sign = setup.MicrophonesBehind() ? 1 : -1;
    CScanPlacement placement(scan);
    uint64_t shots = 0;
    for (const double across : {-4.0, 8.0}) {
        std::vector<ProbePosition> line;
        for (int row = 0; row < scan.Grid().Rows; ++row)
            for (const int angle : setup.ProbeSwiveling ? std::vector{-10, 0, 10} : std::vector{0})
                line.push_back(
                    {sign * (across - zero), scan.Grid().MiddleOf({row, 0}).Length, angle});
        RecordLine(placement, line, [&](const ProbePosition& at, size_t i) {
            return sample.Floor.Measure({at.Y, across, double(at.Angle)}, pulse, shots + i);
        });
        shots += line.size();
    }
    scan.CameraFrames.Frames = {FloorPicture(scan.CameraFrames)};
}

std::vector<CScanSample> MakeSamples() {
    const PipeSpecimen pipe;
    CSpecimen::Shape underWedge = PlatePatch();
    underWedge.WaterPath = 1;
    return {
        {"Tank 12 - shell plate 4, patch A.lxyc", CXYScanSettings{.USVelocity = 343}},
        {.FileName = "Line 7 - pipe, 200 mm.lxyc",
         .Setup = CXYScanSettings{.ScanIdx = 2,
                                  .RegionWidth = 40,
                                  .CurvatureDiameter = pipe.Diameter,
                                  .USVelocity = 343,
                                  .IsCurvatureDiameterOn = true},
         .Plate = pipe.Wall,
         .GateEnd = 11},
        {.FileName = "Tank 12 - shell plate 4, patch A (attenuation).lxyc",
         .Setup =
             CXYScanSettings{.ScanMethod = InspectionTechnique::Attenuation, .USVelocity = 343},
         .GateStart = 11},
        {.FileName = "Tank 12 - shell plate 4, patch A (inches).lxyc",
         .Setup =
             CXYScanSettings{
                 .ScanIdx = 0.05F, .BaseWidth = 4, .RegionWidth = 2.5, .USVelocity = 343},
         .Imperial = true,
         .Plate = underWedge},
        {.FileName = "Tank 12 - shell plate 4, motorised.mxyc",
         .Setup =
             CMotorXYScanSettings{
                 .ScanIdx = 0.5F, .RegionWidth = 24, .RegionLength = 300, .ScanPitch = 0.5},
         .Plate = {.Noise = 0}, // which keeps the file small
         .Origin = {0, -12}},
        {.FileName = "Tank 12 - floor, annular plate 2.lfmc",
         .Setup = CFloorMapSettings{.base = 200,
                                    .ProbeSwiveling = true,
                                    .ZeroLineOffsetOnTheShell = 60,
                                    .Range = 100,
                                    .NormalizeToDAC = true},
         .Range = 100,
         .GateStart = 10,
         .GateEnd = 95},
    };
}

} // namespace

const std::vector<CScanSample>& CScanSamples() {
    static const std::vector<CScanSample> samples = MakeSamples();
    return samples;
}

std::unique_ptr<CPulrec> MakeChannelFor(const CScanSample& sample) {
    constexpr float ShortestPulse = 2; // the item of 50 ns
    const auto unit = UseSampleUnit(sample.Imperial);
    auto channel = std::make_unique<CPulrec>();
    const bool floor = sample.Kind() == CScanKind::FloorMap;
    const auto length = [&](double millimetres) {
        return float(sample.Imperial ? millimetres / MillimetresPerInch : millimetres);
    };
    const std::pair<Param, float> values[] = {
        {Param::USVelocity, length(floor ? sample.Floor.Velocity : sample.Plate.Velocity)},
        {Param::Range, length(sample.Range)},
        {Param::DisplayDelay, 0},
        {Param::ProbeDelay, float(CSpecimen(sample.Plate, 0).TimeOf(0))},
        {Param::PulseWidth, ShortestPulse},
        {Param::Gain, SampleGain},
        // The echoes' main peak points up.
        {Param::Display, ValueOf(floor ? DisplayMode::FullWave : DisplayMode::Positive)},
        {Param::aSwitch, 1},
        {Param::aStart, length(sample.GateStart)},
        {Param::aWidth, length(sample.GateEnd - sample.GateStart)},
        {Param::aThreshold, 15},
        {Param::MeasValue, ValueOf(ReadoutKind::SoundPathA)},
    };
    for (const auto& [param, value] : values)
        channel->SetParamValue(param, value);
    channel->UpdateGates(CPulrec::AllGates);
    if (NormalizesToDac(sample.Setup))
        RecordDacCurve(*channel, sample);
    return channel;
}

std::unique_ptr<CScanData> Record(const CScanSample& sample) {
    const auto channel = MakeChannelFor(sample);
    auto scan = std::make_unique<CScanData>(sample.Setup, *channel);
    scan->View.CurvedSection = scan->IsCurved();
    (scan->IsFloorMap() ? RecordFloor : RecordPlate)(*scan, sample, PulseOf(*channel));
    return scan;
}

QString WriteCScanSample(const CScanSample& sample, const QString& folder) {
    const QString path = QDir(folder).filePath(sample.FileName);
    JobContext context;
    const ScanSaved saved = PrepareSave(*Record(sample), path, CScanSavedFrom::LiveScreen)(context);
    return saved.Code == ResultCode::Ok ? path : QString();
}
