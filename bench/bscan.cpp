// What it costs to open the longest B-scan, compared with merely expanding its A-scans, and to see
// it with other settings, compared with a frame on the screen.

#include "aims.h"
#include "devtools/samples/sample_inspections.h"
#include "views/bscan/bscan_file.h"

#include <QTemporaryDir>

#include <cstring>
#include <zlib.h>

namespace {

const QString& LongestFile() {
    static const QTemporaryDir folder;
    static const QString path = [] {
        CPulrec channel;
        const auto scan = Record(SampleInspections().back(), channel);
        JobContext context;
        const QString name = folder.filePath(QStringLiteral("longest.lbsi"));
        if (PrepareSave(*scan, name)(context).Code != ResultCode::Ok)
            std::abort();
        return name;
    }();
    return path;
}

BScanOpened Open() {
    JobContext context;
    BScanOpened opened = OpenInspection(LongestFile(), context);
    if (!opened.Data || opened.Data->GetAScanCount() != 3000)
        std::abort();
    return opened;
}

void OpenLongest(benchmark::State& state) {
    LongestFile();
    for (auto _ : state) {
        BScanOpened opened = Open();
        state.PauseTiming();
        opened.Data.reset();
        state.ResumeTiming();
    }
}

/// The member of the file's archive, bare.
void ExpandLongest(benchmark::State& state) {
    const QByteArray file = FileReader::LoadBytes(LongestFile());
    const qsizetype header = file.indexOf("PK\x03\x04");
    uint16_t lengths[2]; // of the name and what follows it
    std::memcpy(lengths, file.data() + header + 26, sizeof lengths);
    const QByteArray packed = file.mid(header + 30 + lengths[0] + lengths[1]);
    for (auto _ : state) {
        z_stream stream{};
        inflateInit2(&stream, -MAX_WBITS);
        stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
        stream.avail_in = uInt(packed.size());
        std::vector<Bytef> bytes(6 << 20);
        stream.next_out = bytes.data();
        stream.avail_out = uInt(bytes.size());
        if (inflate(&stream, Z_FINISH) != Z_STREAM_END)
            std::abort();
        inflateEnd(&stream);
    }
}

void MoveGate(benchmark::State& state) {
    const BScanOpened opened = Open();
    BScanData& scan = *opened.Data;
    float start = 2;
    for (auto _ : state) {
        start = start < 4 ? start + 0.1F : 2;
        scan.BaseSettings().SetGateA(start, 10, 20);
        scan.ReevaluateColumns();
        benchmark::DoNotOptimize(scan.DrawColumns(0, BScanData::ImageWidth, 174));
    }
}

BENCHMARK(OpenLongest)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(9);
BENCHMARK(ExpandLongest)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(9);
BENCHMARK(MoveGate)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(5);

} // namespace

void Measure() {
    RunWithRatios(
        {{"open 3,000 columns, against expanding them", "OpenLongest", "ExpandLongest", 0.75},
         {"gate moved to new picture, against a frame at 60 Hz", "MoveGate", "Frame", 1}});
}
