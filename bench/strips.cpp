// What it costs to open and to look at the longest strip inspection: two strips of 40,000 columns
// with 1600 samples (512 MB). The files lie in TMPDIR.

#include "long_strips.h"
#include "peak_memory.h"
#include "zlib_loop.h"

#include <kiss_fftr.h>

namespace {

constexpr size_t SampleBytes = 2 * BytesOfOneProbe;

QString stripFile, fdbFile;

std::unique_ptr<CDLG_MultiStripPP> OpenScreen(const QString& path) {
    return ShowLongScan<CDLG_MultiStripPP>(path,
                                           path == fdbFile ? FdbScanFormat : MultiStripFormat);
}

void Open(benchmark::State& state, const QString* path) {
    for (auto _ : state) {
        auto screen = OpenScreen(*path);
        state.PauseTiming();
        screen.reset();
        state.ResumeTiming();
    }
}

void Expand(benchmark::State& state, const QString* path) {
    std::vector<qsizetype> archives;
    {
        const QByteArray bytes = FileReader::LoadBytes(*path);
        const QString blockClass = QStringLiteral("CCTL_AScanStrip");
        const QByteArray name(reinterpret_cast<const char*>(blockClass.utf16()),
                              2 * (blockClass.size() + 1));
        for (qsizetype at = 0; (at = bytes.indexOf(name, at)) >= 0;)
            archives.push_back(at = bytes.indexOf("PK\x03\x04", at));
    }
    if (archives.size() != 2)
        std::abort();
    for (auto _ : state)
        for (const qsizetype archive : archives) {
            FileReader file(FileSection::Open(*path));
            file.Skip(archive);
            ExpandWithZlib(file);
        }
}

/// Each change is followed by the picture of the whole screen. A map and a PE strip, or two TOFD
/// strips.
using Change = void (*)(CDLG_MultiStripPP& screen, int turn);
void Look(benchmark::State& state, Change change, bool tofd) {
    static const auto screen = OpenScreen(stripFile).release(); // never after the application
    for (int i = 0; const StripType type : {StripType::Map, StripType::Pe})
        screen->ApplyStripEdit({.Type = tofd ? StripType::Tofd : type,
                                .StripIndex = i++,
                                .Changed = StripEditRecord::TypeChange});
    screen->resize(1920, 1080);
    QApplication::processEvents();
    int turn = 0;
    for (auto _ : state) {
        change(*screen, ++turn);
        QApplication::processEvents();
    }
}

void Scroll(CDLG_MultiStripPP& screen, int turn) {
    screen.Chart().ScrollStripsTo(turn * 2900 % 38'000); // nothing of the last picture is left
}

void Resize(CDLG_MultiStripPP& screen, int turn) {
    screen.resize(1920 - turn % 2 * 10, 1080 - turn % 2 * 10);
}

void Gain(CDLG_MultiStripPP& screen, int turn) {
    for (Strip& strip : screen.Inspection()->Strips)
        strip.Settings().SetParamValue(Param::Gain, float(30 + turn % 2));
    screen.Chart().RedrawAllStrips();
}

const StripInspection& Scan() {
    JobContext context;
    static const auto scan = OpenStripFile(fdbFile, FdbScanFormat, context).Data;
    return *scan;
}

void Evaluate(benchmark::State& state) {
    JobContext context;
    const auto scan = OpenStripFile(stripFile, MultiStripFormat, context).Data;
    for (auto _ : state)
        for (const Strip& strip : scan->Strips)
            benchmark::DoNotOptimize(strip.EvaluateAllSamples());
}

void MainFrequency(benchmark::State& state) {
    const StripInspection& scan = Scan();
    for (auto _ : state)
        if (std::abs(EvaluateSpectra(scan)->Frequencies.at(Columns - 1).Main.Frequency - 5) > 0.5F)
            std::abort();
}

void BareTransforms(benchmark::State& state) {
    const int length = 4 * Scan().Strips.back().Settings().FftLength();
    const kiss_fftr_cfg plan = kiss_fftr_alloc(length, 0, nullptr, nullptr);
    std::vector<float> input(size_t(length), 0);
    std::ranges::copy(Scan().Strips.back().Traces(0).First, input.begin());
    std::vector<kiss_fft_cpx> output(size_t(length / 2 + 1));
    for (auto _ : state)
        for (int column = 0; column < Columns; ++column)
            kiss_fftr(plan, input.data(), output.data());
    kiss_fftr_free(plan);
}

} // namespace

void Measure() {
    stripFile = WriteLongScan(PlateStrips());
    fdbFile = WriteLongScan(FdbScanSample());
    const double peak = PeakMegabytes([] { OpenScreen(stripFile); });

    using benchmark::RegisterBenchmark;
    Times(RegisterBenchmark("Open", Open, &stripFile), 1);
    Times(RegisterBenchmark("Expand", Expand, &stripFile), 1);
    Times(RegisterBenchmark("OpenFdb", Open, &fdbFile), 1);
    Times(RegisterBenchmark("ExpandFdb", Expand, &fdbFile), 1);
    std::vector<Ratio> ratios = {
        {"opening, against expanding both streams", "Open", "Expand", 0.3},
        {"opening an FDB scan, against the same", "OpenFdb", "ExpandFdb", 0.3},
        {"evaluating all columns, against one memcpy", "Evaluate", "Copy", 1},
        {"the main frequency, against bare transforms on one core", "MainFrequency",
         "BareTransforms", 1.0 / 6}};
    for (const bool tofd : {false, true})
        for (const auto& [what, change] : {std::pair<const char*, Change>("scroll", Scroll),
                                           {"resize", Resize},
                                           {"gain", Gain}}) {
            const std::string name = what + std::string(tofd ? "Tofd" : "MapAndPe");
            Times(RegisterBenchmark(name.c_str(), Look, change, tofd), 20);
            ratios.push_back({std::string(what) + (tofd ? ", two TOFD strips" : ", map and PE") +
                                  " at 1920 x 1080, against a frame",
                              name, "Frame", 1});
        }
    Times(RegisterBenchmark("Evaluate", Evaluate), 5);
    Times(RegisterBenchmark("Copy", CopyBytes, SampleBytes), 5);
    Times(RegisterBenchmark("MainFrequency", MainFrequency), 1);
    Times(RegisterBenchmark("BareTransforms", BareTransforms), 1);
    RunWithRatios(ratios);
    ReportPeak("while opening", peak, SampleBytes);
}
