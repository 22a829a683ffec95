#include "devtools/samples/sample_inspections.h"

#include "foundation/inch.h"
#include "model/channel/pulrec.h"
#include "simulator/channel_setup.h"
#include "simulator/long_specimen.h"
#include "views/bscan/bscan_defect_list.h"
#include "views/bscan/bscan_file.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double InstrumentClock = 0.0125; ///< microseconds

void SetUp(CPulrec& channel, const SampleInspection& sample) {
    const double unit = MillimetresPerUnit(sample.Setup.Imperial);
    const auto length = [unit](double millimetres) { return float(millimetres / unit); };
    const std::pair<Param, float> values[] = {
        {Param::USVelocity, float(sample.Plate.Velocity / unit)},
        {Param::Range, length(sample.Range)},
        {Param::DisplayDelay, 0},
        {Param::Gain, 30},
        {Param::Display, ValueOf(DisplayMode::Positive)}, // the echoes' main peak points up
        {Param::aSwitch, 1},
        {Param::aStart, length(2)},
        {Param::aWidth, length(sample.GateEnd - 2)},
        {Param::aThreshold, 15},
        {Param::MeasValue, ValueOf(ReadoutKind::SoundPathA)},
        {Param::MeasMode, ValueOf(MeasuringMode::FirstPeak)},
    };
    for (const auto& [param, value] : values)
        channel.SetParamValue(param, value);
    channel.UpdateGates(CPulrec::AllGates);
}

} // namespace

PulseSettings PulseOf(const CPulrec& channel) {
    ChannelSetup instrument;
    for (int i = 0; i < ParamCount; ++i)
        instrument.Params[size_t(i)] = channel.GetParamFloat(Param(i));
    PulseSettings pulse = instrument.Trace(false);
    // For the program the first sample is the start of the range and the last one its end; each
    // stands for a stretch of time, whose middle should be there.
    pulse.Range *= double(pulse.SampleCount) / (pulse.SampleCount - 1);
    pulse.Delay -= (pulse.Duration() / pulse.SampleCount - InstrumentClock) / 2;
    return pulse;
}

const std::vector<SampleInspection>& SampleInspections() {
    static const std::vector<SampleInspection> samples = {
        {QStringLiteral("Tank 12 - shell plate 4, line 1.lbsi"), {.Length = 300}, {}},
        {.FileName = QStringLiteral("Tank 12 - shell plate 4, by hand.lbsi"),
         .Setup = {.Length = 300, .ScanTime = 30},
         .Plate = {},
         .WithCamera = true},
        {QStringLiteral("Tank 12 - shell plate 4, line 1 (inches).lbsi"),
         {.Imperial = true, .Length = 11.5},
         {}},
        {QStringLiteral("Tank 12 - bottom plate, full length.lbsi"), {.Length = 5000}, LongPlate()},
    };
    return samples;
}

std::unique_ptr<BScanData> Record(const SampleInspection& sample, CPulrec& channel) {
    SetUp(channel, sample);
    auto scan = std::make_unique<BScanData>();
    if (!scan->BeginScan(sample.Setup, channel))
        return nullptr;
    if (sample.Setup.ScanTime == 0)
        scan->InspectionName = QStringLiteral("Wheel"); // the simulated instrument's encoder

    const PulseSettings pulse = PulseOf(channel);
    const CSpecimen specimen(sample.Plate, 12);

    // The instrument sends the A-scans in batches, two for each column.
    constexpr int BatchSize = 64;
    const float step = scan->GetStep() / 2;
    float before = 0;
    for (int shot = 0; float(shot) * step <= sample.Setup.Length;) {
        std::vector<ObjectPool::Handle> batch;
        std::vector<PlacedAScan> placed;
        for (; placed.size() < BatchSize && float(shot) * step <= sample.Setup.Length; ++shot) {
            const float position = float(shot) * step;
            const double place = position * MillimetresPerUnit(sample.Setup.Imperial);
            const RawTraces raw = specimen.Measure(place, pulse, uint64_t(shot));
            batch.push_back(AScanPool().Take());
            batch.back()->Resize(pulse.SampleCount);
            batch.back()->SetData(PackSamples(raw.Maximum), PackSamples(raw.Minimum));
            placed.push_back({batch.back().get(), before + step, position});
            before = position;
        }
        scan->AddAScans(placed);
    }
    return scan;
}

void SetUpOnPlate(CPulrec& channel, const SampleInspection& sample) {
    SetUp(channel, sample);
    const RawTraces raw = CSpecimen(sample.Plate, 12).Measure(10, PulseOf(channel), 0);
    channel.SetCurrentAScanFromArrays(PackSamples(raw.Maximum), PackSamples(raw.Minimum));
}

QString WriteSampleDefectList(const QString& inspection) {
    constexpr float Limit = 11, ThinnestAllowed = 6; ///< mm; the wall has 12
    JobContext context;
    const auto scan = OpenInspection(inspection, context).Data;
    if (!scan)
        return {};
    scan->AutoDetectDefects(Limit);
    for (auto& [id, defect] : scan->Defects)
        if (defect.Depth < ThinnestAllowed)
            defect.Status = DefectStatus::Reject;
    const DefectListKind kind = BScanDefectListKind();
    const QString path = inspection.left(inspection.lastIndexOf(u'.') + 1) + kind.Extension;
    const ResultCode saved = SaveDefectList(path, kind, *scan, context).Code;
    return saved == ResultCode::Ok ? path : QString();
}
