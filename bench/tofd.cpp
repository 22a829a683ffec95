// What it costs to open and to work on the largest TOFD scan, 7060 columns of 1600 samples:
// compared with merely expanding its archives, and with a frame on the screen.

#include "aims.h"
#include "devtools/samples/tofd_samples.h"
#include "model/preferences.h"
#include "support/plain_saft.h"
#include "views/tofd/tofd_file.h"
#include "zlib_loop.h"

#include <QTemporaryDir>

#include <oneapi/tbb/global_control.h>

namespace {

const QString& LargestFile() {
    static const QTemporaryDir folder;
    static const QString path =
        WriteTofdSample({.FileName = "a.ltfd",
                         .Imperial = true,
                         .Length = 551,
                         .Weld = {.Length = 14000, .Cracks = {{110, 150, 16, 22}}, .Wander = 0.1}},
                        folder.path());
    return path;
}

std::unique_ptr<TofdData> OpenLargest() {
    JobContext context;
    auto scan = OpenTofd(LargestFile(), context).Data;
    if (!scan || scan->GetAScanCount() != 7060 || scan->SampleCount() != 1600)
        std::abort();
    return scan;
}

void Open(benchmark::State& state) {
    for (auto _ : state) {
        auto scan = OpenLargest();
        state.PauseTiming();
        scan.reset();
        state.ResumeTiming();
    }
}

void Expand(benchmark::State& state) {
    const QByteArray bytes = FileReader::LoadBytes(LargestFile());
    const QByteArray member("PK\x03\x04");
    const qsizetype first = bytes.indexOf(member);
    const qsizetype second =
        bytes.indexOf(member, bytes.indexOf("PK\x05\x06\0\0\0\0\1\0"_qba, first));
    for (auto _ : state)
        for (const qsizetype archive : {first, second}) {
            FileReader file(FileSection::Open(LargestFile()));
            file.Skip(archive);
            ExpandWithZlib(file);
        }
}

void Contrast(benchmark::State& state) {
    const auto scan = OpenLargest();
    int turn = 0;
    for (auto _ : state)
        scan->SetDisplay({.Contrast = TofdContrast(++turn % 3)});
}

void Gain(benchmark::State& state) {
    const auto scan = OpenLargest();
    int turn = 0;
    for (auto _ : state) {
        scan->BaseSettings().SetParamValue(Param::Gain, float(30 + ++turn % 2));
        scan->Reevaluate();
    }
}

void Zoom(benchmark::State& state) {
    const auto scan = OpenLargest();
    int turn = 0;
    for (auto _ : state)
        scan->SetVerticalZoom(++turn % 3);
}

void Linearize(benchmark::State& state) {
    const auto scan = OpenLargest();
    for (auto _ : state) {
        scan->SetSaft(true);
        state.PauseTiming();
        scan->SetLinearized(false);
        state.ResumeTiming();
    }
}

/// From the first column, so that there is only one side to walk.
void Remove(benchmark::State& state) {
    const auto scan = OpenLargest();
    for (auto _ : state)
        if (!scan->RemoveLateralWave({0, 7059, 150, 249, 0}) ||
            scan->StraightenWindow()->Right != 7059)
            std::abort();
}

std::vector<uint8_t> PlainSaftOf(const TofdData& scan) {
    const QImage& picture = scan.Picture();
    return PlainSaft(picture.constBits(), picture.width(), int(picture.bytesPerLine()),
                     scan.DepthGrid());
}

void Saft(benchmark::State& state) {
    const auto scan = OpenLargest();
    scan->SetSaft(true);
    const tbb::global_control oneCore(tbb::global_control::max_allowed_parallelism, 1);
    for (auto _ : state)
        scan->SetSaft(true);
    const QImage& fast = scan->ShownPicture();
    if (!std::ranges::equal(PlainSaftOf(*scan),
                            std::span(fast.constBits(), size_t(fast.sizeInBytes()))))
        std::abort();
}

} // namespace

void Measure() {
    const std::tuple<const char*, void (*)(benchmark::State&), int> all[] = {
        {"Open", Open, 3},     {"Expand", Expand, 1}, {"Contrast", Contrast, 12},
        {"Gain", Gain, 12},    {"Zoom", Zoom, 12},    {"Linearize", Linearize, 6},
        {"Remove", Remove, 6}, {"Saft", Saft, 6}};
    GetAppPreferences().MeasUnit = LengthUnit::Inches;
    LargestFile();
    for (const auto& [name, work, times] : all)
        benchmark::RegisterBenchmark(name, work)
            ->Iterations(times)
            ->Repetitions(5)
            ->UseRealTime()
            ->Unit(benchmark::kMillisecond);
    RunWithRatios({{"opening, against expanding both archives", "Open", "Expand", 0.3},
                   {"a new contrast, against a frame", "Contrast", "Frame", 0.5},
                   {"a new gain, against a frame", "Gain", "Frame", 0.5},
                   {"a new zoom, against a frame", "Zoom", "Frame", 0.5},
                   {"linearising with SAFT, against a frame", "Linearize", "Frame", 1},
                   {"straightening and removal, against a frame", "Remove", "Frame", 2},
                   {"SAFT on one core, against a frame", "Saft", "Frame", 2}});
}
