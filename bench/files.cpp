// What our file formats cost over the bare work: fields read one by one against the same bytes read
// in one piece. For packed A-scans see recording.cpp.

#include "aims.h"
#include "foundation/persistence.h"

#include <QTemporaryDir>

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
        FileReader file(FileSection::Open(FieldFile()));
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

static void Often(benchmark::internal::Benchmark* benchmark) {
    benchmark->Unit(benchmark::kMillisecond)->UseRealTime()->Repetitions(5);
}
BENCHMARK(ReadFields)->Apply(Often);
BENCHMARK(ReadInOnePiece)->Apply(Often);

void Measure() {
    RunWithRatios({{"reading a file field by field, against in one piece", "ReadFields",
                    "ReadInOnePiece", 3}});
}
