#include "views/strips/fft/strip_spectra.h"

#include "model/channel/pulrec.h"
#include "signal/sample_decoding.h"

StripSpectra::StripSpectra(const CPulrec& channel)
    : m_channel(channel), m_sampleScale(channel.SampleScale()) {}

std::vector<int16_t> StripSpectra::Spectrum(const TraceRecord& traces) const {
    if (!traces.HasSamples())
        return {};
    std::vector<int32_t> decoded(traces.First.size());
    DecodeAScanTrace(traces.First, traces.Second, decoded, m_channel.AScanLogic, m_sampleScale);
    return m_channel.BuildStripSpectrum(ComputeMagnitudes(decoded, m_channel.FftLength()), Height);
}

void StripSpectra::DrawColumn(const TraceRecord& traces, std::span<uint8_t> column) const {
    DrawSpectrumColumn(Spectrum(traces), m_channel.GetFFTBandIndices().value_or(SpectrumBand()),
                       column);
}

ColumnFrequencies StripSpectra::Measure(const TraceRecord& traces, float f1, float f2) const {
    const std::vector<int16_t> values = Spectrum(traces);
    const SpectrumPeak main = m_channel.FindPeakBetween(f1, f2, values);
    const SpectrumState& spectrum = m_channel.Spectrum;
    const SpectrumScale scale = {.Top = m_channel.GetTopFrequency(),
                                 .Logarithmic = spectrum.FFTLogNormalize,
                                 .FloorDb = spectrum.FFTLogDB};
    return {main, FindSpectrumEdges(values, main, BandDepth::Narrow, scale),
            FindSpectrumEdges(values, main, BandDepth::Wide, scale)};
}

QList<QRgb> FftStripPalette() {
    QList<QRgb> palette;
    for (int k = 0; k < 64; ++k)
        palette << qRgb(255 * k / 64, 0, 0);
    for (int k = 0; k < 64; ++k)
        palette << qRgb(255, 255 * k / 64, 0);
    for (int k = 0; k < 63; ++k)
        palette << qRgb(255 - 255 * k / 63, 255, 0);
    for (int k = 0; k < 62; ++k)
        palette << qRgb(0, 255, 255 * k / 63);
    return palette << qRgb(0xE0, 0xE0, 0xE0) << qRgb(0, 0, 0) << qRgb(255, 255, 255);
}
