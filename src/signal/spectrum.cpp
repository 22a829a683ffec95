#include "signal/spectrum.h"

#include "foundation/round.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <kiss_fftr.h>
#include <memory>

namespace {

/// A transform of one length with its buffers. The library works inside them, so that each thread
/// has its own.
class RealTransform {
public:
    explicit RealTransform(int length)
        : m_plan(kiss_fftr_alloc(length, 0, nullptr, nullptr)), m_input(size_t(length)),
          m_output(size_t(length / 2 + 1)) {}

    /// Silence follows the samples.
    std::span<const kiss_fft_cpx> Run(std::span<const int32_t> samples) {
        const size_t count = std::min(samples.size(), m_input.size());
        std::copy_n(samples.begin(), count, m_input.begin());
        std::fill(m_input.begin() + std::ptrdiff_t(count), m_input.end(), 0.0F);
        kiss_fftr(m_plan.get(), m_input.data(), m_output.data());
        return m_output;
    }
    size_t Length() const { return m_input.size(); }

private:
    struct Free {
        void operator()(kiss_fftr_state* plan) const { kiss_fftr_free(plan); }
    };
    std::unique_ptr<kiss_fftr_state, Free> m_plan;
    std::vector<float> m_input;
    std::vector<kiss_fft_cpx> m_output;
};

RealTransform& TransformOf(int length) {
    thread_local std::unique_ptr<RealTransform> last;
    if (!last || last->Length() != size_t(length))
        last = std::make_unique<RealTransform>(length);
    return *last;
}

struct Extremes {
    float Least = 1e10F, Greatest = 0;
    void Add(float magnitude) {
        Greatest = std::max(Greatest, magnitude);
        if (magnitude >= 1)
            Least = std::min(Least, magnitude);
    }
};

} // namespace

int SpectrumLength(float low, float high) {
    constexpr int Shortest = 4096;
    const double hertzPerPoint = std::max(double(high - low) * 1e6 / 400, 611.0);
    return std::max(int(std::bit_ceil(unsigned(std::ceil(2e7 / hertzPerPoint)))), Shortest);
}

std::vector<float> ComputeMagnitudes(std::span<const int32_t> samples, int length) {
    if (length <= 0)
        return {};
    const auto transformed = TransformOf(4 * length).Run(samples);
    // The two real terms count from 10 on only.
    const auto realTerm = [](const kiss_fft_cpx& term) { return term.r >= 10 ? term.r : 0; };
    std::vector<float> magnitudes(size_t(length) + 1);
    std::ranges::transform(
        transformed.first(size_t(length)), magnitudes.begin(),
        [](const kiss_fft_cpx& term) { return std::sqrt(term.r * term.r + term.i * term.i); });
    magnitudes.front() = realTerm(transformed.front());
    magnitudes.back() = realTerm(transformed.back());
    return magnitudes;
}

std::vector<int16_t> ScaleSpectrum(std::span<const float> magnitudes, const SpectrumScale& scale) {
    if (magnitudes.empty())
        return {};
    const int length = int(magnitudes.size()) - 1;
    const int last = std::min(RoundToInt(scale.High / scale.Top * float(length)), length - 2) + 1;
    const int first = std::max(RoundToInt(scale.Low / scale.Top * float(length)), -1);
    Extremes band;
    for (int k = first + 1; k < last; ++k)
        band.Add(magnitudes[size_t(k)]);
    band.Add(magnitudes.back());

    std::vector<int16_t> values(magnitudes.size() - 1);
    const float floor = (band.Greatest - band.Least) * 0.05F + band.Least;
    const float contrast = band.Greatest - floor;
    if (!(contrast > 0))
        return values;
    const auto heightOf = [=](float magnitude) {
        return std::min(std::max(magnitude - floor, 0.0F), contrast);
    };
    if (!scale.Logarithmic) {
        std::ranges::transform(magnitudes.first(values.size()), values.begin(),
                               [=, top = scale.Height](float magnitude) {
                                   return int16_t(heightOf(magnitude) * top / contrast);
                               });
        return values;
    }
    const float floorDb = float(std::min(scale.FloorDb, -1));
    const float faintest = std::pow(10.0F, floorDb / 20);
    for (size_t k = 0; k < values.size(); ++k)
        if (const float height = heightOf(magnitudes[k]); height > faintest * contrast)
            values[k] = int16_t(std::max(
                20 * std::log10(height / contrast) * scale.Height / -floorDb + scale.Height, 0.0F));
    return values;
}

std::optional<SpectrumBand> FindSpectrumBand(float low, float high, float top, int length) {
    const SpectrumBand band{SampleAtPlace(low / top, length), SampleAtPlace(high / top, length)};
    if (band.First < 0 || band.First >= band.Last || band.Last > length - 1)
        return std::nullopt;
    return band;
}

SpectrumPeak FindSpectrumPeak(std::span<const int16_t> values, float f1, float f2, float top) {
    constexpr int Threshold = 19;
    SpectrumPeak peak;
    if (f1 < 0 || f2 < 0 || values.empty())
        return peak;
    const float intervals = float(values.size() - 1);
    const int last = std::min(RoundToInt(intervals * std::max(f1, f2) / top), int(intervals));
    int highest = Threshold;
    for (int i = RoundToInt(intervals * std::min(f1, f2) / top); i <= last; ++i) {
        if (values[size_t(i)] <= highest)
            continue;
        highest = values[size_t(i)];
        peak = {float(i) / intervals * top, highest};
    }
    return peak;
}
