#pragma once

#include "model/traces.h"
#include "signal/spectrum_column.h"

#include <QList>
#include <QRgb>

class CPulrec;

/// The main frequency of one column, and both bands around it.
struct ColumnFrequencies {
    SpectrumPeak Main;
    SpectrumEdges Narrow, Wide;

    const SpectrumEdges& Band(BandDepth depth) const {
        return depth == BandDepth::Narrow ? Narrow : Wide;
    }
};

/// Makes the spectra of a strip's columns with the settings of a channel, which must not change
/// meanwhile. Threads may share one. Spectra are never kept: one can be ten times its samples.
class StripSpectra {
public:
    /// The greatest value of a spectrum.
    static constexpr int Height = 250;

    explicit StripSpectra(const CPulrec& channel);

    /// From LowFFT to HighFFT, in the colours of FftStripPalette.
    void DrawColumn(const TraceRecord& traces, std::span<uint8_t> column) const;
    /// The main frequency is looked for between the two, in any order; MHz.
    ColumnFrequencies Measure(const TraceRecord& traces, float f1, float f2) const;

private:
    std::vector<int16_t> Spectrum(const TraceRecord& traces) const;

    const CPulrec& m_channel;
    double m_sampleScale;
};

/// From black for the strongest through red, yellow and green to cyan; 256 entries.
QList<QRgb> FftStripPalette();
