// What our file formats cost over the bare work: a compressed block against plain zlib, and fields
// read one by one against the same bytes read in one piece.

#include "foundation/compressor.h"
#include "foundation/persistence.h"
#include "ratio.h"

#include <QTemporaryDir>

#include <cmath>
#include <random>
#include <zlib.h>

// ---- 100,000 A-scans of two traces with 400 samples

static constexpr size_t RecordCount = 100000;
static constexpr size_t RecordSize = 1600;

/// Two echoes that wander from record to record, and noise.
static const std::vector<int16_t>& Samples() {
    static const std::vector<int16_t> samples = [] {
        std::vector<int16_t> result;
        result.reserve(RecordCount * RecordSize / 2);
        std::minstd_rand random;
        std::normal_distribution<float> noise(0, 6);
        for (size_t record = 0; record < RecordCount; record++) {
            const float shift = 20 * std::sin(float(record) / 500);
            for (int i = 0; i < int(RecordSize / 2); i++) {
                const float position = float(i % 400);
                float value = noise(random);
                for (const auto& [centre, height] : {std::pair(90.f, 9000.f), {260.f, 3500.f}}) {
                    const float distance = position - centre - shift;
                    value += height * std::exp(-distance * distance / 60) * std::cos(distance);
                }
                result.push_back(int16_t(value));
            }
        }
        return result;
    }();
    return samples;
}

static std::span<const std::byte> Record(size_t index) {
    return std::as_bytes(std::span(Samples())).subspan(index * RecordSize, RecordSize);
}

class AScans : public DataStructureCompressor {
    size_t m_written = 0, m_read = 0;
    std::array<std::byte, RecordSize> m_record;

    bool NextChunk(FileWriter& chunk) override {
        if (m_written == RecordCount)
            return false;
        chunk.WriteBytes(Record(m_written++));
        return true;
    }
    bool ConsumeChunk(FileReader& chunk) override {
        chunk.Read(std::span(m_record));
        if (m_read % 1000 == 0 && !std::ranges::equal(m_record, Record(m_read)))
            std::abort();
        m_read++;
        return true;
    }
};

static const FileWriter& Block() {
    static const FileWriter block = [] {
        FileWriter file;
        AScans().Compress(file);
        return file;
    }();
    return block;
}

static void WriteBlock(benchmark::State& state) {
    Samples();
    for (auto _ : state) {
        FileWriter file;
        AScans().Compress(file);
        state.counters["MB"] = double(file.GetPosition()) / 1e6;
    }
}

static void ReadBlock(benchmark::State& state) {
    Block();
    for (auto _ : state) {
        FileReader file(Block().Bytes());
        AScans().Decompress(file);
    }
}

static std::vector<Bytef> Deflate() {
    const auto bytes = std::as_bytes(std::span(Samples()));
    std::vector<Bytef> packed(compressBound(bytes.size()));
    uLongf size = packed.size();
    if (compress2(packed.data(), &size, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size(),
                  5) != Z_OK)
        std::abort();
    packed.resize(size);
    return packed;
}

static void WriteZlib(benchmark::State& state) {
    Samples();
    for (auto _ : state)
        state.counters["MB"] = double(Deflate().size()) / 1e6;
}

static void ReadZlib(benchmark::State& state) {
    static const std::vector<Bytef> packed = Deflate();
    std::vector<Bytef> bytes(RecordCount * RecordSize);
    for (auto _ : state) {
        uLongf size = bytes.size();
        if (uncompress(bytes.data(), &size, packed.data(), packed.size()) != Z_OK)
            std::abort();
    }
}

// ---- A file of 200,000 small blocks with 60 fields each

static constexpr int BlockCount = 200000;

static const QString& FieldFile() {
    static const QTemporaryDir folder;
    static const QString path = [] {
        FileWriter file;
        for (int block = 0; block < BlockCount; block++) {
            ObjectSizeFrame frame(file);
            WriteVersionHeader(file, "CPulrecParam", 3);
            for (int i = 0; i < 20; i++) {
                file.Write(i);
                file.Write(int16_t(i));
                file.Write(float(i));
            }
        }
        const QString name = folder.filePath("fields");
        if (file.SaveTo(name) != ResultCode::Ok)
            std::abort();
        return name;
    }();
    return path;
}

static void ReadFields(benchmark::State& state) {
    FieldFile();
    for (auto _ : state) {
        FileReader file(FileReader::LoadBytes(FieldFile()));
        double sum = 0;
        for (int block = 0; block < BlockCount; block++) {
            ObjectSizeFrame frame(file);
            int16_t version = 0;
            if (ReadVersionHeader(file, "CPulrecParam", version) != HeaderResult::Ok)
                std::abort();
            for (int i = 0; i < 20; i++) {
                sum += file.Read<int>();
                sum += file.Read<int16_t>();
                sum += file.Read<float>();
            }
        }
        benchmark::DoNotOptimize(sum);
    }
}

static void ReadInOnePiece(benchmark::State& state) {
    FieldFile();
    for (auto _ : state)
        benchmark::DoNotOptimize(FileReader::LoadBytes(FieldFile()));
}

static void Once(benchmark::internal::Benchmark* benchmark) {
    benchmark->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1)->Repetitions(5);
}
static void Often(benchmark::internal::Benchmark* benchmark) {
    benchmark->Unit(benchmark::kMillisecond)->UseRealTime()->Repetitions(5);
}
BENCHMARK(WriteBlock)->Apply(Once);
BENCHMARK(WriteZlib)->Apply(Once);
BENCHMARK(ReadBlock)->Apply(Once);
BENCHMARK(ReadZlib)->Apply(Once);
BENCHMARK(ReadFields)->Apply(Often);
BENCHMARK(ReadInOnePiece)->Apply(Often);

int main(int argc, char** argv) {
    return RunWithRatios(
        argc, argv,
        {{"Writing a compressed block, against plain zlib", "WriteBlock", "WriteZlib", 1.3},
         {"Reading it", "ReadBlock", "ReadZlib", 1.3},
         {"Reading a file field by field, against in one piece", "ReadFields", "ReadInOnePiece",
          3}});
}
