#include "model/channel/channel_fields.h"
#include "model/channel/pulrec.h"
#include "signal/sample_decoding.h"

#include <algorithm>

int CPulrec::FftLength() const {
    return SpectrumLength(At(Param::LowFFT).OwnValue(), At(Param::HighFFT).OwnValue());
}

void CPulrec::RecomputeSpectrum() {
    constexpr float Height = 190;
    Spectrum.FFT = ComputeSpectrum(CurrentAScan(), Height);
}

std::vector<int16_t> CPulrec::ComputeSpectrum(const CAScan& scan, float height) const {
    return BuildStripSpectrum(ComputeStripSpectrum(scan), height);
}

std::vector<float> CPulrec::ComputeStripSpectrum(const CAScan& scan) const {
    std::vector<int32_t> decoded(scan.GetSamples().size());
    DecodeAScanTrace(scan.GetSamples(), scan.GetSamples2(), decoded, LogicOfAScans(),
                     SampleScale());
    return ComputeMagnitudes(decoded, FftLength());
}

std::vector<int16_t> CPulrec::BuildStripSpectrum(std::span<const float> magnitudes,
                                                 float height) const {
    return ScaleSpectrum(magnitudes, {.Low = GetParamFloat(Param::LowFFT),
                                      .High = GetParamFloat(Param::HighFFT),
                                      .Top = GetTopFrequency(),
                                      .Height = height,
                                      .Logarithmic = Spectrum.FFTLogNormalize,
                                      .FloorDb = Spectrum.FFTLogDB});
}

std::optional<SpectrumBand> CPulrec::GetFFTBandIndices() const {
    return FindSpectrumBand(GetParamFloat(Param::LowFFT), GetParamFloat(Param::HighFFT),
                            GetTopFrequency(), FftLength());
}

SpectrumPeak CPulrec::FindPeakBetween(float f1, float f2, std::span<const int16_t> values) const {
    return FindSpectrumPeak(values, f1, f2, GetTopFrequency());
}

int CPulrec::FftMeasure() const {
    const auto& [first, second, third] = FftMarkers;
    return FftMeasureOf(first.Frequency >= 0, second.Frequency >= 0, third.Frequency >= 0);
}

/// Behind the interface gate the samples are thinned out as for any other display. Then this is the
/// highest frequency that is left in them.
static std::optional<float> TopOfThinnedSamples(const CPulrec& channel) {
    const int all = channel.GetDisplayWindow().SampleCount();
    const int shown = channel.ShownSamples();
    if (!channel.FollowsInterfaceEcho() || shown >= all)
        return std::nullopt;
    return 20 * float(shown) / float(all);
}

/// With more samples than an A-scan has, the instrument halves its rate.
static bool IsAtHalfRate(const CPulrec& channel) {
    return channel.GetDisplayWindow().SampleCount() > AScanLayout::MaxPoints;
}

float CPulrec::GetTopFrequency() const {
    return TopOfThinnedSamples(*this).value_or(IsAtHalfRate(*this) ? 10 : 20);
}

void CPulrec::EndWithRange(CAScan& scan, int mostSamples) const {
    const int inRange = std::min(GetDisplayWindow().SampleCount() / 2, mostSamples);
    if (GetDisplayMode() != DisplayMode::Spectrum || !IsAtHalfRate(*this) || !scan.HasSamples() ||
        scan.SampleCount() == inRange)
        return;
    const auto ended = [inRange]<class T>(std::span<const T> trace) {
        std::vector<T> part(trace.begin(), trace.end());
        part.resize(trace.empty() ? 0 : size_t(inRange));
        return part;
    };
    const TraceRecord all = scan.Traces();
    CAScan part(inRange);
    part.SetData(ended(all.First), ended(all.Second), ended(all.FirstTimes),
                 ended(all.SecondTimes));
    scan.CopyFrom(part);
}

void CPulrec::UpdateFftLimits() {
    const float top = GetTopFrequency();
    CPulrecParam &low = At(Param::LowFFT), &high = At(Param::HighFFT);
    // A band that the samples no longer reach gives way to the whole spectrum, until they do.
    if (!Recorded && low.OwnValue() >= top)
        low.Cover(0, CPulrecParam::Layer::Mode);
    else if (!Recorded)
        low.Uncover(CPulrecParam::Layer::Mode);
    // A recording's spectrum is of the band that it was made for, as far as its samples reach.
    const bool isWhole = Recorded && !TopOfThinnedSamples(*this);
    const float reached = std::max(top, isWhole ? high.GetValue() : 0);
    constexpr float Narrowest = 0.03F;
    const float highest = HardwareTypeOfAScans() == 9 ? 9.99F : 19.99F;
    low.SetLimits(0, std::clamp(std::min(high.OwnValue(), reached) - Narrowest, 0.0F, highest));
    high.SetLimits(std::clamp(low.GetValue() + Narrowest, 0.0F, highest), reached);
}
