// The defects of the longest B-scan: finding them, moving an end while there are as many as there
// can be, and opening their list.

#include "aims.h"
#include "devtools/samples/sample_inspections.h"
#include "foundation/current.h"
#include "foundation/language.h"
#include "ui/theme.h"
#include "views/bscan/bscan_ctrl.h"
#include "views/bscan/bscan_defect_list.h"
#include "views/bscan/bscan_file.h"
#include "views/scan/defects/line_scan_defects.h"

#include <QApplication>
#include <QTemporaryDir>

namespace {

/// The longest B-scan as an inspection, and as a list with a defect in every other column.
struct Files {
    Files() {
        CPulrec channel;
        JobContext context;
        PrepareSave(*Record(SampleInspections().back(), channel), Inspection)(context);
        const auto scan = OpenInspection(Inspection, context).Data;
        scan->DefectLimit = 11;
        for (int column = 0; column < scan->GetAScanCount(); column += 2)
            AddDefect(scan->Defects, {.Start = scan->IndexToPosition(float(column)),
                                      .End = scan->IndexToPosition(float(column + 1))});
        if (scan->Defects.size() != 1500 ||
            SaveDefectList(List, BScanDefectListKind(), *scan, context).Code != ResultCode::Ok)
            std::abort();
    }
    QTemporaryDir Folder;
    QString Inspection = Folder.filePath("longest.lbsi"), List = Folder.filePath("longest.lbdf");
};

const Files& Longest() {
    static const Files files;
    return files;
}

std::unique_ptr<BScanData> OpenScan() {
    JobContext context;
    return OpenInspection(Longest().Inspection, context).Data;
}

DefectList OpenDefects() {
    JobContext context;
    return LoadDefectList(Longest().List, BScanDefectListKind(), context);
}

void Detect(benchmark::State& state) {
    const auto scan = OpenScan();
    for (auto _ : state)
        scan->AutoDetectDefects(11);
}

void Evaluate(benchmark::State& state) {
    const auto scan = OpenScan();
    for (auto _ : state)
        scan->ReevaluateColumns();
}

void OpenList(benchmark::State& state) {
    Longest();
    for (auto _ : state)
        benchmark::DoNotOptimize(OpenDefects());
}

void OpenInspectionFile(benchmark::State& state) {
    Longest();
    for (auto _ : state)
        benchmark::DoNotOptimize(OpenScan());
}

/// From the key to the painted table and picture.
void StepAnEnd(benchmark::State& state) {
    QWidget screen;
    screen.resize(800, 600);
    CBScanCtrl view(&screen);
    CDLG_LineScanDefects dialog(view, {BScanDefectListKind(), {}, {}, {}, {}});
    dialog.ShowList(OpenDefects(), FileState(Longest().List));
    view.SelectDefect(750);
    QApplication::processEvents();
    const float& start = view.Data()->Defects[750].Start;
    for (bool back = true; auto _ : state) {
        const float before = start;
        const auto key = std::exchange(back, !back) ? InstrumentKey::Left : InstrumentKey::Right;
        dialog.OnMessage({MessageId::InstrumentKey, int(key)});
        QApplication::processEvents();
        if (start == before)
            std::abort();
    }
}

BENCHMARK(Detect)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(5);
BENCHMARK(Evaluate)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(5);
BENCHMARK(OpenList)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(9);
BENCHMARK(OpenInspectionFile)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(9);
BENCHMARK(StepAnEnd)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(5);

} // namespace

void Measure() {
    CLDBReader texts;
    if (!texts.Load(QApplication::applicationDirPath() + "/Pelvista.klg"))
        std::abort();
    const Provide provided(texts);
    ApplyThemeToApplication();
    RunWithRatios(
        {{"find defects, against evaluating all columns", "Detect", "Evaluate", 1.5},
         {"step an end among 1,500 defects, against a frame at 60 Hz", "StepAnEnd", "Frame", 1},
         {"open a list, against its scan alone", "OpenList", "OpenInspectionFile", 1.25}});
}
