// What an A-scan record costs: memory beyond its samples, and the way from the pool and back.

#include "aims.h"
#include "model/ascan_pool.h"

#include <malloc.h>

namespace {

constexpr int Samples = 400;
const std::vector<int16_t> Trace(Samples, 1234);

/// All that the program has allocated.
size_t AllocatedBytes() {
    const auto info = mallinfo2();
    return info.uordblks + info.hblkhd;
}

void ReportMemory() {
    constexpr int count = 300'000;
    constexpr size_t samples = Samples * (2 * sizeof(int16_t) + sizeof(float));
    std::vector<ObjectPool::Handle> scans(count);
    ObjectPool pool;
    const size_t before = AllocatedBytes();
    for (auto& scan : scans) {
        scan = pool.Take();
        scan->Resize(Samples);
        scan->SetData(Trace, Trace);
        scan->WritableDisplay();
    }
    ReportAim("bytes of an A-scan beyond its samples",
              double(AllocatedBytes() - before) / count - double(samples), 200);
    scans.clear();
}

ObjectPool& Pool() {
    static ObjectPool pool;
    return pool;
}

void CopyTraces(benchmark::State& state) {
    std::vector<int16_t> target(2 * Samples);
    for (auto _ : state) {
        std::copy(Trace.begin(), Trace.end(), target.begin());
        std::copy(Trace.begin(), Trace.end(), target.begin() + Samples);
        benchmark::DoNotOptimize(target.data());
        benchmark::ClobberMemory();
    }
}

void TakeAndReturn(benchmark::State& state) {
    for (auto _ : state)
        benchmark::DoNotOptimize(Pool().Take().get());
}
void TakeAndReturnOn8(benchmark::State& state) {
    TakeAndReturn(state);
}

/// As a live A-scan or the copy for an evaluation does.
void TakeFillAndReturn(benchmark::State& state) {
    for (auto _ : state) {
        const ObjectPool::Handle scan = Pool().Take();
        scan->Resize(Samples);
        scan->SetData(Trace, Trace);
        benchmark::DoNotOptimize(scan.get());
    }
}

BENCHMARK(CopyTraces)->UseRealTime()->Repetitions(5);
BENCHMARK(TakeAndReturn)->UseRealTime()->Repetitions(5);
BENCHMARK(TakeAndReturnOn8)->Threads(8)->UseRealTime()->Repetitions(5);
BENCHMARK(TakeFillAndReturn)->UseRealTime()->Repetitions(5);

} // namespace

void Measure() {
    ReportMemory();
    RunWithRatios(
        {{"from the pool and back, against copying the traces", "TakeAndReturn", "CopyTraces", 2},
         {"the same on 8 threads at once", "TakeAndReturnOn8", "CopyTraces", 10},
         {"with the samples in between", "TakeFillAndReturn", "CopyTraces", 8}});
}
