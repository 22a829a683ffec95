// What it costs to make measurements of recorded A-scans, compared with merely copying their bytes.

#include "aims.h"
#include "model/channel/pulrec.h"
#include "signal/sample_decoding.h"
#include "support/synthetic_ascan.h"

#include <cstring>
#include <oneapi/tbb/global_control.h>
#include <random>

namespace {

constexpr int Count = 100'000, Samples = 400;

/// A long scan: noise, the interface at the start, and an echo that wanders.
class Scan {
public:
    Scan() {
        std::mt19937 random;
        std::normal_distribution<double> noise(0, 0.01);
        const double scale = CurrentInstrument().SampleScale();
        const double fullHeight = 255.5 * std::pow(10, 5.5 - Gain / 20);
        std::vector<std::vector<int16_t>> traces;
        for (int i = 0; i < 256; ++i) {
            traces.push_back(
                SyntheticTrace(Samples, {{0.05, 1.2}, {0.2 + i * 0.002, 0.3 + i * 0.002}}, Gain));
            for (int16_t& word : traces.back())
                word = PackSample(DecodeSample(word, scale) + noise(random) * fullHeight, scale);
        }
        for (CAScan& record : m_records) {
            record.Resize(Samples);
            record.SetData(traces[random() % traces.size()], traces[random() % traces.size()]);
            record.WritableDisplay();
            m_scans.push_back(&record);
        }
        Channel.SetParamValue(Param::Gain, Gain);
        Channel.SetParamValue(Param::Reject, 2);
        Channel.GateA = {.On = true, .Start = 0.1F, .Width = 0.6F, .Threshold = 30};
        Channel.GateB = {.On = true, .Start = 0.5F, .Width = 0.4F, .Threshold = 40};
    }
    std::span<CAScan* const> All() const { return m_scans; }

    static constexpr double Gain = 30;
    CPulrec Channel;

private:
    std::vector<CAScan> m_records{Count};
    std::vector<CAScan*> m_scans;
};

const Scan& TheScan() {
    static const Scan scan;
    return scan;
}

void Copy(benchmark::State& state) {
    for (auto _ : state)
        for (CAScan* scan : TheScan().All())
            std::memcpy(scan->WritableDisplay().data(), scan->GetSamples().data(),
                        Samples * sizeof(float));
}

void Evaluate(benchmark::State& state, size_t cores, bool form) {
    const tbb::global_control limit(tbb::global_control::max_allowed_parallelism, cores);
    for (auto _ : state) {
        state.PauseTiming();
        for (CAScan* scan : TheScan().All()) {
            scan->Evaluated = false;
            scan->Processed = scan->Processed && !form;
        }
        state.ResumeTiming();
        TheScan().Channel.EvaluateAll(TheScan().All());
    }
}
void FormAndEvaluate(benchmark::State& state) {
    Evaluate(state, 1, true);
}
void FormAndEvaluateOn8(benchmark::State& state) {
    Evaluate(state, 8, true);
}
void EvaluateAgain(benchmark::State& state) {
    Evaluate(state, 1, false);
}

BENCHMARK(Copy)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(5);
BENCHMARK(FormAndEvaluate)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(5);
BENCHMARK(FormAndEvaluateOn8)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(5);
BENCHMARK(EvaluateAgain)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(5);

} // namespace

void Measure() {
    RunWithRatios(
        {{"form and evaluate, against copying", "FormAndEvaluate", "Copy", 2.5},
         {"the same on 8 cores, against one", "FormAndEvaluateOn8", "FormAndEvaluate", 1.0 / 6},
         {"evaluate again, against copying", "EvaluateAgain", "Copy", 1}});
}
