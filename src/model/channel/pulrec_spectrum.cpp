#include "model/channel/pulrec.h"
#include "signal/sample_decoding.h"

#include <algorithm>

void CPulrec::ComputeFFTLength() {
    Spectrum.FftLength =
        SpectrumLength(GetParamFloat(Param::LowFFT), GetParamFloat(Param::HighFFT));
    Spectrum.FFT.resize(size_t(Spectrum.FftLength));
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
    DecodeAScanTrace(scan.GetSamples(), scan.GetSamples2(), decoded, LogicOf(scan),
                     CurrentInstrument().SampleScale());
    return ComputeMagnitudes(decoded, Spectrum.FftLength);
}

std::vector<int16_t> CPulrec::BuildStripSpectrum(std::span<const float> magnitudes,
                                                 float height) const {
    return ScaleSpectrum(magnitudes, {.Low = GetParamFloat(Param::LowFFT),
                                      .High = GetParamFloat(Param::HighFFT),
                                      .Top = Spectrum.FftTopFrequency,
                                      .Height = height,
                                      .Logarithmic = Spectrum.FFTLogNormalize,
                                      .FloorDb = Spectrum.FFTLogDB});
}

std::optional<SpectrumBand> CPulrec::GetFFTBandIndices() const {
    return FindSpectrumBand(GetParamFloat(Param::LowFFT), GetParamFloat(Param::HighFFT),
                            Spectrum.FftTopFrequency, Spectrum.FftLength);
}

SpectrumPeak CPulrec::FindPeakBetween(float f1, float f2, std::span<const int16_t> values) const {
    return FindSpectrumPeak(values, f1, f2, Spectrum.FftTopFrequency);
}

bool CPulrec::FFTControlEnabled() const {
    return !(Recorded && GetDisplayMode() == DisplayMode::Spectrum && TemplateLoaded);
}

void CPulrec::UpdateFftLimits(bool relimit) {
    constexpr int LongestAtFullRate = 4000; // samples; the instrument halves its rate beyond
    SampleCount = GetDisplayWindow().SampleCount();
    Spectrum.FftTopFrequency = SampleCount > LongestAtFullRate ? 10 : 20;
    // With the interface gate on, the samples are thinned out as for any other display. A recording
    // tells itself how many it has.
    const int shown = Recorded && APC > 0 ? APC : ShownSamples();
    const bool isThinned = FollowsInterfaceEcho() && shown < SampleCount;
    if (isThinned)
        Spectrum.FftTopFrequency = 20 * float(shown) / float(SampleCount);
    if (!relimit)
        return;
    // A band that the samples no longer reach gives way to the whole spectrum, until they do.
    if (CPulrecParam& low = At(Param::LowFFT); !Recorded) {
        if (low.OwnValue() >= Spectrum.FftTopFrequency)
            low.Cover(0);
        else
            low.Uncover();
    }
    // A recording's spectrum is of the band that it was made for, as far as its samples reach.
    const float recorded = Recorded && !isThinned ? GetParamFloat(Param::HighFFT) : 0;
    At(Param::HighFFT).SetMax(std::max(Spectrum.FftTopFrequency, recorded));
    KeepSpectrumBand();
}
