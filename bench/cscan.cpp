// A motorised C-scan of 520 x 540 mm at 1 mm: 280,800 records, with a gate over nearly all of their
// 400 samples. INDEX=0.5 makes it 1,123,200 records, 1.8 GB; the file lies in TMPDIR.

#include "aims.h"
#include "devtools/samples/cscan_samples.h"
#include "peak_memory.h"
#include "views/cscan/control/cscan_ctrl.h"
#include "views/cscan/control/end_view.h"
#include "views/cscan/cscan_file.h"
#include "views/cscan/volume/volume_faces.h"
#include "zlib_loop.h"

#include <QTemporaryDir>

namespace {

const CScanSample Sample{
    .Setup = CMotorXYScanSettings{.ScanIdx = qEnvironmentVariable("INDEX", "1").toFloat(),
                                  .RegionWidth = 520,
                                  .RegionLength = 540},
    .Plate = {.Length = 540},
    .Origin = {0, -260},
    .GateStart = 1,
    .GateEnd = 25};

/// The one scan in memory; opening replaces it.
std::unique_ptr<CScanData> scan;

QString FilePath(const char* name) {
    static const QTemporaryDir folder;
    return folder.filePath(name);
}

size_t SampleBytes() {
    return scan->Records().Count() * scan->Records().Traces().RecordBytes();
}

size_t VolumeBytes() {
    return scan->Grid().CellCount() * size_t(scan->Grid().Slices);
}

/// The control and its end view as large as on a screen of 1920 x 1080, which is there before.
struct Panel {
    Panel() {
        Plan.resize(1690, 1020);
        End.resize(200, 720);
        Screen.fill(Qt::white);
    }
    void Draw() {
        Plan.render(&Screen, {200, 0});
        End.render(&Screen);
    }
    CCTLT_CScan Plan;
    CCTL_EndView End{Plan};
    QImage Screen{1920, 1080, QImage::Format_RGB32};
};
std::unique_ptr<Panel> panel;

void Save() {
    JobContext context;
    if (PrepareSave(*scan, FilePath("scan"))(context).Code != ResultCode::Ok)
        std::abort();
}

void Open() {
    JobContext context;
    if (!(scan = OpenCScan(CScanKind::MotorXY, FilePath("scan"), context).Data))
        std::abort();
    panel->Plan.SetData(scan.get());
    panel->Draw();
}

void Rebuild() {
    JobContext context;
    scan->RebuildFromRecords(context);
}

// ---- What they are compared with

void SaveWithZlib() {
    const gzFile file = gzopen(qPrintable(FilePath("zlib")), "wb5");
    gzbuffer(file, 256 << 10);
    FileWriter chunk;
    for (size_t i = 0; i < scan->Records().Count(); ++i) {
        chunk.Clear();
        scan->Records().Traces().Write(i, chunk);
        gzwrite(file, chunk.Bytes().constData(), unsigned(chunk.Bytes().size()));
    }
    if (gzclose(file) != Z_OK)
        std::abort();
}

void OpenWithZlib() {
    FileReader file(FileSection::Open(FilePath("scan")));
    const auto head = file.Take(1 << 20);
    file.Seek(QByteArrayView(head.data(), std::ssize(head)).indexOf("PK\3\4"));
    ExpandWithZlib(file);
}

template <size_t (*Bytes)()>
void Copy(benchmark::State& state) {
    CopyBytes(state, Bytes());
}

// ---- Running them

template <class Benchmark>
void Register(const char* name, int iterations, int repetitions, Benchmark run) {
    Times(benchmark::RegisterBenchmark(name, run), iterations, repetitions);
}

void Once(const char* name, int repetitions, void (*work)()) {
    Register(name, 1, repetitions, [work](benchmark::State& state) {
        if (work == Open) {
            panel->Plan.SetData(nullptr);
            scan.reset();
            malloc_trim(0);
        }
        for (auto _ : state)
            work();
    });
}

void Evaluation(const char* name, void (*change)(int turn)) {
    Register(name, 4, 3, [change](benchmark::State& state) {
        int turn = 0;
        for (auto _ : state) {
            change(++turn);
            Rebuild();
        }
    });
}

void Picture(const char* name, void (*change)(Panel& panel, int turn)) {
    Register(name, 20, 3, [change](benchmark::State& state) {
        scan->View = {};
        int turn = 0;
        for (auto _ : state) {
            change(*panel, ++turn);
            panel->Draw();
        }
    });
}

} // namespace

void Measure() {
    panel = std::make_unique<Panel>();
    scan = Record(Sample);
    const double saving = PeakMegabytes(Save);
    scan.reset();
    const double opening = PeakMegabytes(Open);
    const double newGate = PeakMegabytes([] {
        scan->SetGate({1, 23.9F, 15});
        Rebuild();
    });

    Once("Save", 3, Save);
    Once("SaveZlib", 2, SaveWithZlib);
    Once("Open", 7, Open);
    Once("OpenZlib", 3, OpenWithZlib);
    Evaluation("Gain", [](int turn) { scan->SetGain(float(30 + turn % 2)); });
    Evaluation("Gate", [](int turn) { scan->SetGate({1, float(24 - turn % 2), 15}); });
    Evaluation("Window", [](int turn) { scan->SetDepthWindow({float(1 + turn % 2), 25}); });
    Register("Copy", 4, 3, Copy<SampleBytes>);
    Register("Faces", 4, 3, [](benchmark::State& state) {
        for (auto _ : state)
            state.counters["faces"] =
                double(BuildVolumeFaces(scan->Volume(), VolumeRange::Whole(scan->Grid()))->Count());
    });
    Register("CopyVolume", 4, 3, Copy<VolumeBytes>);
    using Section = CScanSectionState::Kind;
    Picture("Picture", [](Panel& panel, int turn) {
        scan->Colors.ColorPaletteNum = turn % ScanPaletteCount;
        scan->View.Flipped = turn % 2;
        scan->View.Mark = {10.0 * turn, 260};
        panel.Plan.ScrollTo({turn, 10 * turn});
    });
    Picture("Line", [](Panel&, int turn) {
        scan->View.Section = {Section::Line, float(20 * turn), float(20 * turn)};
    });
    Picture("Slice", [](Panel&, int turn) {
        scan->View.Section = {Section::Slice, 0, 0, float(turn)};
    });
    RunWithRatios({{"open, to the picture, against a plain zlib loop", "Open", "OpenZlib", 0.3},
                   {"save, against plain zlib at level 5", "Save", "SaveZlib", 0.1},
                   {"a new gain, against one memcpy of the samples", "Gain", "Copy", 1},
                   {"a new region of interest, against the same", "Gate", "Copy", 1},
                   {"a new filter window, against the same", "Window", "Copy", 1},
                   {"the 3D faces, against one memcpy of the volume", "Faces", "CopyVolume", 10},
                   {"palette, flip, scrolling and mark, against one frame", "Picture", "Frame", 1},
                   {"a section line, against one frame", "Line", "Frame", 1},
                   {"a depth slice, against one frame", "Slice", "Frame", 1}});
    ReportPeak("while saving", saving, SampleBytes() + VolumeBytes());
    ReportPeak("while opening", opening, SampleBytes() + VolumeBytes());
    ReportPeak("for a new gate", newGate, SampleBytes() + VolumeBytes());
    panel.reset();
    scan.reset();
}
