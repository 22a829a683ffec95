#include "devtools/samples/strips_samples.h"

#include "devtools/samples/sample_inspections.h"
#include "devtools/samples/sample_unit.h"
#include "devtools/samples/tofd_samples.h"
#include "foundation/inch.h"
#include "foundation/parallel.h"
#include "foundation/round.h"
#include "views/strips/fft/fft_file.h"

#include <QDir>

namespace {

CWeldSpecimen::Shape WeldOf(const StripSample& sample) {
    CWeldSpecimen::Shape weld;
    weld.Length = sample.Plate.Length;
    return weld;
}

void SetUpProbe(CChannelSettingsEntry& entry, const SampleProbe& probe, const StripSample& sample) {
    CPulrec& channel = *entry.Settings;
    const double unit = MillimetresPerUnit(sample.Imperial);
    if (probe.Type == StripType::Tofd) {
        SetUpOnWeld(channel, {.FileName = {}, .Imperial = sample.Imperial, .Weld = WeldOf(sample)});
        channel.SetParamValue(Param::DisplayDelay, 16.5); // from the lateral wave to the back wall
        channel.SetParamValue(Param::Range, float(18 / unit));
        entry.TofdBase = float(WeldOf(sample).Separation / unit);
    } else {
        channel.SetParamValue(Param::TofdMode, sample.AllSamples);
        SetUpOnPlate(channel, {.FileName = {},
                               .Setup = {.Imperial = sample.Imperial},
                               .Plate = sample.Plate,
                               .Range = sample.Range,
                               .GateEnd = probe.GateEnd});
        channel.SetChoice(MeasuringMode::Flank); // as a PE strip measures
    }
    if (sample.IsFdbScan()) {
        channel.SetParamValue(Param::DisplayDelay, 0.5); // behind the pulse itself
        channel.SetChoice(probe.Type == StripType::Fft ? DisplayMode::Spectrum : DisplayMode::RF);
        channel.SetParamValue(Param::aThreshold, -15); // in RF the main peak points down
        channel.UpdateFftLimits();
        channel.SetParamValue(Param::HighFFT, 10);
        channel.SetParamValue(Param::LowFFT, 1);
        channel.UpdateGates(CPulrec::AllGates);
    }
    entry.StripType = int(probe.Type);
    entry.Offset = float(probe.Offset / unit);
    entry.GainLevel = channel.GetParamFloat(Param::Gain);
    entry.Active = true;
}

void SetUpView(CChannelSettingsEntry& entry, const SampleProbe& probe, const CPulrec& wide) {
    const double unit = MillimetresPerUnit(wide.InInches());
    CPulrec& view = *entry.Settings;
    view.CopyFrom(wide);
    const std::pair<Param, double> values[] = {
        {Param::Range, (probe.To - probe.From) / unit},
        {Param::DisplayDelay, wide.GetDisplayWindow().TimeOfPath(probe.From / unit)},
        {Param::aStart, probe.GateStart / unit},
        {Param::aWidth, (probe.GateEnd - probe.GateStart) / unit},
        {Param::Gain, probe.Gain}};
    for (const auto& [param, value] : values)
        view.SetParamValue(param, float(value));
    if (probe.Type == StripType::Tofd) {
        view.SetChoice(DisplayMode::RF);
        view.SetParamValue(Param::aSwitch, 0);
    }
    view.UpdateGates(CPulrec::AllGates);
    entry.StripType = int(probe.Type);
    entry.GainLevel = probe.Gain;
    entry.Active = true;
}

float SampleStep(const StripSample& sample) {
    return sample.Imperial ? 0.02F : 0.5F;
}

/// Where the probe is follows from the holder alone, not from where the strip shows a column.
void MoveProbe(Strip& strip, const SampleProbe& probe, const StripSample& sample) {
    const float stepInUnit = SampleStep(sample);
    const int columns = RoundToInt(sample.Length / stepInUnit);
    const double step = stepInUnit * MillimetresPerUnit(sample.Imperial);
    PulseSettings pulse = PulseOf(strip.Wide() ? *strip.Wide() : strip.Settings());
    const bool onWeld = strip.Type() == StripType::Tofd && !strip.Wide();
    constexpr double FlankBeforePeak = 0.043; // µs; the plate's probes are calibrated on flanks
    if (!onWeld)
        pulse.Delay -= FlankBeforePeak;
    const CSpecimen plate(sample.Plate, 12);
    const CWeldSpecimen weld(WeldOf(sample), 7);
    constexpr int BatchSize = 512;
    for (int first = 0; first < columns; first += BatchSize) {
        std::vector<std::array<std::vector<int16_t>, 2>> batch(
            size_t(std::min(BatchSize, columns - first)));
        ParallelFor(batch.size(), [&](size_t i) {
            const int column = first + int(i);
            const double place = probe.Offset + column * step;
            const RawTraces raw = onWeld ? weld.Measure(place, pulse, uint64_t(column))
                                         : plate.Measure(place, pulse, uint64_t(column));
            batch[i] = {PackSamples(raw.Maximum), PackSamples(raw.Minimum)};
        });
        for (const auto& [maximum, minimum] : batch)
            strip.Columns->AppendAScan({maximum, minimum});
    }
}

} // namespace

StripSample PlateStrips() {
    return {.FileName = QStringLiteral("Tank 12 - shell plate 4, two probes.lmss"),
            .Probes = {{StripType::Map}, {StripType::Pe, 20}}};
}

StripSample WeldStrips() {
    return {.FileName = QStringLiteral("Vessel 7 - seam 2 and its plate (inches).lmss"),
            .Probes = {{StripType::Tofd}, {.Type = StripType::Pe, .GateEnd = 13}},
            .Imperial = true,
            .Length = 11.5};
}

StripSample FdbScanSample() {
    return {.FileName = QStringLiteral("Tank 12 - shell plate 4, grain.lfdb"),
            .Probes = {{StripType::Map}, {StripType::Fft}},
            .Length = 300,
            .Plate = {.Noise = 0.0004, .CoarseFrom = 110, .CoarseTo = 140},
            .Range = 19.981F, // 540 samples
            .AllSamples = true};
}

StripSample MultiAScanSample() {
    return {.FileName = QStringLiteral("Tank 12 - shell plate 4, four views.lmai"),
            .Probes = {{.From = 1.5F, .To = 15},
                       {.Type = StripType::Pe, .GateEnd = 13, .From = 5, .To = 15, .GateStart = 6},
                       {.Type = StripType::Pe,
                        .GateEnd = 25,
                        .From = 14,
                        .To = 28,
                        .GateStart = 15,
                        .Gain = 33.5F},
                       {.Type = StripType::Tofd, .From = 3, .To = 27}},
            .Range = 50,
            .AllSamples = true};
}

StripSample MultiAScanInInches() {
    StripSample sample = MultiAScanSample();
    sample.FileName = QStringLiteral("Tank 12 - shell plate 4, two views (inches).lmai");
    sample.Probes.resize(2);
    sample.Imperial = true;
    sample.Length = 11;
    return sample;
}

StripFileFormat StripSample::Format() const {
    return IsMultiAScan() ? MultiAScanFormat : IsFdbScan() ? FdbScanFormat : MultiStripFormat;
}

std::unique_ptr<StripInspection> Record(const StripSample& sample) {
    auto scan = std::make_unique<StripInspection>();
    scan->Imperial = sample.Imperial;
    scan->Step = SampleStep(sample);
    scan->Channels.Allocate(int(sample.Probes.size()), ChannelKind::Offline);
    if (sample.IsMultiAScan()) {
        CChannelSettingsEntry wide = {.Settings = std::make_unique<CPulrec>(), .FilePath = {}};
        SetUpProbe(wide, {}, sample);
        scan->Wide = std::move(wide.Settings);
        scan->Vertical = false;
    }
    for (int n = 1; const SampleProbe& probe : sample.Probes) {
        CChannelSettingsEntry& entry = *scan->Channels.GetChannel(n++);
        scan->Wide ? SetUpView(entry, probe, *scan->Wide) : SetUpProbe(entry, probe, sample);
    }
    scan->DefineScanParams();
    scan->ScanLength.SetValue(sample.Length);
    scan->TimeBased = false;
    scan->EncoderName = QStringLiteral("Wheel"); // the simulated instrument's
    scan->SetInspectionDateNow();
    scan->CreateStrips();
    for (size_t i = 0; Strip & strip : scan->Strips) {
        if (strip.Count() == 0) // views get their columns with the first one
            MoveProbe(strip, sample.Probes[i++], sample);
        strip.FitWindow();
        strip.UpdateBaseSegment();
        strip.Settings().Recorded = true;
        strip.Settings().Settle();
    }
    scan->KeepAsLoadedSettings();
    return scan;
}

std::unique_ptr<FftInspection> EvaluateSpectra(const StripInspection& scan) {
    auto spectra = std::make_unique<FftInspection>(scan, scan.Strips.back());
    Strip& strip = spectra->Spectra();
    strip.Fft = {.FirstCursor = 2, .SecondCursor = 8};
    JobContext context;
    spectra->Frequencies = spectra->CalcMainFrequency(context);
    spectra->ShowBand(BandDepth::Narrow);
    return spectra;
}

QString WriteStripSample(const StripSample& sample, const QString& folder) {
    const auto unit = UseSampleUnit(sample.Imperial);
    const QString path = QDir(folder).filePath(sample.FileName);
    JobContext context;
    const ScanSaved saved =
        SaveStripFile(path, sample.Format().AsRecorded(), *Record(sample), context);
    return saved.Code == ResultCode::Ok ? path : QString();
}

QString WriteFftSample(const StripSample& sample, const QString& folder) {
    const auto unit = UseSampleUnit(sample.Imperial);
    const QString path = QDir(folder).filePath(sample.FileName.chopped(4) + QStringLiteral("lfft"));
    JobContext context;
    const ScanSaved saved = SaveFftStripFile(path, *EvaluateSpectra(*Record(sample)), context);
    return saved.Code == ResultCode::Ok ? path : QString();
}
