// A C-scan of the virtual plate, 280,800 records of 400 samples (450 MB), written to a file, read
// and evaluated. RECORDS=1123200 makes it that of a motorised scanner; the file lies in TMPDIR.

#include "aims.h"
#include "foundation/compressor.h"
#include "foundation/parallel.h"
#include "foundation/persistence.h"
#include "model/ascan_evaluator.h"
#include "model/channel/pulrec.h"
#include "model/trace_store.h"
#include "peak_memory.h"
#include "simulator/specimen.h"
#include "zlib_loop.h"

#include <QFileInfo>
#include <QTemporaryDir>

#include <malloc.h>
#include <zlib.h>

namespace {

constexpr int Samples = 400, Rows = 600;
constexpr size_t RecordBytes = Samples * 4;
const auto Count = size_t(qEnvironmentVariable("RECORDS", "280800").toInt());
/// A key and the sample count before the traces, column and row behind them.
const ChunkFormat Format{.Count = Count, .Length = RecordBytes + 16};

QString FilePath(const char* name) {
    static const QTemporaryDir folder;
    return folder.filePath(name);
}

const CPulrec& Channel() {
    static const auto channel = [] {
        using enum Param;
        auto made = std::make_unique<CPulrec>();
        const std::pair<Param, float> values[] = {{USVelocity, 5920}, {Range, 30}, {Gain, 30},
                                                  {aSwitch, 1},       {aStart, 2}, {aWidth, 12},
                                                  {aThreshold, 15}};
        for (const auto& [param, value] : values)
            made->SetParamValue(param, value);
        made->UpdateGates(CPulrec::AllGates);
        return made;
    }();
    return *channel;
}

/// The one recording in memory; reading replaces it.
std::optional<TraceStore> recording;

void Record() {
    recording.emplace(TraceStore::Layout{.SampleCount = Samples}, Count);
    const CSpecimen plate;
    ParallelFor(Count, [&](size_t i) {
        const RawTraces raw = plate.Measure(double(i % Rows) / 2, {.Range = 30}, i);
        if (!recording->Set(i, {PackSamples(raw.Maximum), PackSamples(raw.Minimum)}))
            std::abort();
    });
}

void WriteRecord(size_t number, FileWriter& chunk) {
    chunk.Write(int32_t(number));
    chunk.Write(int32_t(Samples));
    recording->Write(number, chunk);
    chunk.Write(int32_t(number / Rows));
    chunk.Write(int32_t(number % Rows));
}

void Save() {
    JobContext context;
    FileWriter file;
    file.StreamTo(FilePath("scan"), context);
    DataStructureCompressor(Format, context).Compress(file, WriteRecord);
    file.Commit();
}

/// Nearly every record has an echo in the gate.
void CheckEchoes(const std::vector<float>& places) {
    if (size_t(std::ranges::count_if(places, [](float place) { return place > 0; })) < Count / 2)
        std::abort();
}

void Load(std::vector<float>& places) {
    JobContext context;
    const CAScanEvaluator evaluator(Channel());
    TraceStore& store = recording.emplace(TraceStore::Layout{.SampleCount = Samples}, Count);
    FileReader file(FileSection::Open(FilePath("scan"), &context));
    DataStructureCompressor(Format, context).Decompress(file, [&](size_t i, FileReader& chunk) {
        chunk.Skip(8);
        store.Read(i, chunk);
        places[i] = evaluator.Evaluate(store[i])->GateA.PeakPos;
    });
}

// ---- Time

void Write(benchmark::State& state) {
    for (auto _ : state)
        Save();
}

void WriteZlib(benchmark::State& state) {
    for (auto _ : state) {
        const gzFile file = gzopen(qPrintable(FilePath("zlib")), "wb5");
        gzbuffer(file, 256 << 10);
        FileWriter chunk;
        for (size_t i = 0; i < Count; ++i) {
            chunk.Clear();
            WriteRecord(i, chunk);
            gzwrite(file, chunk.Bytes().constData(), unsigned(chunk.Bytes().size()));
        }
        if (gzclose(file) != Z_OK)
            std::abort();
    }
}

void Read(benchmark::State& state) {
    std::vector<float> places(Count);
    recording.reset();
    malloc_trim(0);
    for (auto _ : state)
        Load(places);
    CheckEchoes(places);
}

void ReadZlib(benchmark::State& state) {
    for (auto _ : state) {
        FileReader file(FileSection::Open(FilePath("scan")));
        file.Skip(16); // the frame
        ExpandWithZlib(file);
    }
}

void Evaluate(benchmark::State& state) {
    std::vector<float> places(Count);
    for (auto _ : state)
        CAScanEvaluator(Channel()).EvaluateAll(
            *recording, [&](size_t i, const CAScan& scan) { places[i] = scan.GateA.PeakPos; });
    CheckEchoes(places);
}

} // namespace

void Measure() {
    Record();
    std::vector<float> places(Count);
    const double writing = PeakMegabytes(Save);
    recording.reset();
    const double reading = PeakMegabytes([&] { Load(places); });

    Times(benchmark::RegisterBenchmark("Write", Write), 1, 3);
    Times(benchmark::RegisterBenchmark("WriteZlib", WriteZlib), 1, 2);
    Times(benchmark::RegisterBenchmark("Read", Read), 1, 7);
    Times(benchmark::RegisterBenchmark("ReadZlib", ReadZlib), 1, 3);
    Times(benchmark::RegisterBenchmark("Evaluate", Evaluate), 5, 5);
    Times(benchmark::RegisterBenchmark("Copy", CopyBytes, Count * RecordBytes), 5, 3);
    RunWithRatios({{"read and evaluate, against a plain zlib loop", "Read", "ReadZlib", 0.25},
                   {"write, against plain zlib at level 5", "Write", "WriteZlib", 0.05},
                   {"evaluate again, against one memcpy of the samples", "Evaluate", "Copy", 0.5}});
    const auto megabytes = [](const char* name) {
        return double(QFileInfo(FilePath(name)).size()) / 1e6;
    };
    ReportAim("the file's size, against zlib's", megabytes("scan") / megabytes("zlib"), 1.2);
    ReportPeak("while writing", writing, Count * RecordBytes);
    ReportPeak("while reading", reading, Count * RecordBytes);
}
