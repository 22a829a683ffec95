#include "devtools/samples/tofd_samples.h"

#include "devtools/samples/sample_inspections.h"
#include "devtools/samples/sample_unit.h"
#include "foundation/inch.h"
#include "foundation/parallel.h"
#include "views/tofd/tofd_file.h"

#include <QDir>

namespace {

CWeldSpecimen::Shape WeldOfLength(double length) {
    CWeldSpecimen::Shape weld;
    weld.Length = length;
    return weld;
}

/// The seam of a vessel, with a further crack now and then.
CWeldSpecimen::Shape LongWeld() {
    CWeldSpecimen::Shape weld = WeldOfLength(5000);
    for (int i = 0; i < 7; ++i) {
        const double start = 700 + 610 * i, top = 8 + i % 4 * 3.5;
        weld.Cracks.push_back({start, start + 10 + i % 3 * 25, top, top + 4 + i % 3 * 2});
    }
    return weld;
}

} // namespace

const std::vector<TofdSample>& TofdSamples() {
    static const std::vector<TofdSample> samples = {
        {.FileName = QStringLiteral("Vessel 7 - seam 2.ltfd")},
        {.FileName = QStringLiteral("Vessel 7 - seam 2, by hand.ltfd"),
         .ScanTime = 30,
         .Finished = 0.9,
         .Weld = {.Wander = 0.15}},
        {.FileName = QStringLiteral("Vessel 7 - seam 2 (inches).ltfd"),
         .Imperial = true,
         .Length = 12,
         .Weld = WeldOfLength(305)},
        {.FileName = QStringLiteral("Vessel 7 - girth seam, full length.ltfd"),
         .Length = 5000,
         .Weld = LongWeld()},
    };
    return samples;
}

void SetUpOnWeld(CPulrec& channel, const TofdSample& sample) {
    const auto length = [&](double mm) { return float(mm / MillimetresPerUnit(sample.Imperial)); };
    const std::pair<Param, float> values[] = {
        {Param::TofdMode, 1},
        {Param::USVelocity, length(sample.Weld.Velocity)},
        {Param::Range, length(sample.Weld.Velocity / 100 + 1e-4)}, // no sample short of 20 us
        {Param::DisplayDelay, 15},
        {Param::ProbeDelay, sample.ProbeDelay.value_or(float(sample.Weld.ProbeDelay))},
        {Param::PulseWidth, 12}, // 100 ns
        {Param::Gain, 30},
        {Param::Display, ValueOf(DisplayMode::RF)},
        {Param::aSwitch, 0},
    };
    for (const auto& [param, value] : values)
        channel.SetParamValue(param, value);
    channel.UpdateGates(CPulrec::AllGates);
}

std::unique_ptr<TofdData> Record(const TofdSample& sample, CPulrec& channel) {
    SetUpOnWeld(channel, sample);
    const double unit = MillimetresPerUnit(sample.Imperial);
    auto scan = TofdData::CreateMap({.Imperial = sample.Imperial,
                                     .Separation = float(sample.Weld.Separation / unit),
                                     .Length = sample.Length,
                                     .SampleCount = channel.ExpectedAScan().Shown,
                                     .AScanLogic = TraceLogic::Maximum},
                                    channel);
    if (!scan)
        return nullptr;
    scan->ScanTime = sample.ScanTime;
    if (sample.ScanTime == 0)
        scan->InspectionName = QStringLiteral("Wheel"); // the simulated instrument's encoder

    // The instrument sends the A-scans in batches, one for each column.
    constexpr int BatchSize = 256;
    PulseSettings pulse = PulseOf(channel);
    pulse.With = sample.With;
    const CWeldSpecimen weld(sample.Weld, 7);
    const auto shots = int(scan->GetAScanCount() * sample.Finished);
    for (int first = 0; first < shots; first += BatchSize) {
        std::vector<CAScan> batch(size_t(std::min(BatchSize, shots - first)),
                                  CAScan(channel.ExpectedAScan().Shown));
        std::vector<PlacedAScan> placed(batch.size());
        ParallelFor(batch.size(), [&](size_t i) {
            const auto shot = size_t(first) + i;
            const float position = scan->IndexToPosition(float(shot));
            const RawTraces raw = weld.Measure(position * unit, pulse, shot);
            batch[i].SetData(PackSamples(raw.Maximum), PackSamples(raw.Minimum));
            placed[i] = {&batch[i], position, position};
        });
        scan->AddAScans(placed);
    }
    return scan;
}

QString WriteTofdSample(const TofdSample& sample, const QString& folder) {
    const auto unit = UseSampleUnit(sample.Imperial);
    CPulrec channel;
    const auto scan = Record(sample, channel);
    const QString path = QDir(folder).filePath(sample.FileName);
    JobContext context;
    const bool saved = scan && PrepareSave(*scan, path)(context).Code == ResultCode::Ok;
    return saved ? path : QString();
}
