#pragma once

#include "foundation/jobs.h"
#include "views/strips/fft/strip_spectra.h"
#include "views/strips/strip_inspection.h"

/// Two frequencies that the operator has picked at a column, as rows in the order of picking.
struct FrequencyRange {
    int Column = 0;
    int Row1 = 0, Row2 = 0;
    bool operator==(const FrequencyRange&) const = default;
};

/// One strip of spectra by itself, and what was measured on it. It knows no widget.
class FftInspection {
public:
    /// Files hold places as pixels of a strip of this size, which it has in a window of 800 x 600.
    /// Frequencies are picked in these rows, so that they are read again as they were.
    static constexpr int FileLength = 720, Rows = 235;

    /// With channels that a file's records can be read into; BeginStrip has to follow.
    FftInspection();
    /// Shares the strip's columns, and copies all else.
    FftInspection(const StripInspection& inspection, const Strip& strip);
    /// An empty strip, for the channels as they are now.
    void BeginStrip(float step, float length);

    StripInspection Chart; ///< with one strip; its cursor is the recovered A-scan
    Strip& Spectra() { return Chart.Strips.front(); }
    const Strip& Spectra() const { return Chart.Strips.front(); }
    /// -1 while no A-scan is recovered.
    int RecoveredColumn() const;

    // --- Settings
    CPulrec& Current() const { return *m_current; }
    CPulrec& Recorded() const { return *m_recorded; }
    bool SettingsChanged() const;
    /// What was measured has no place on another axis; else it is measured anew.
    void SetSettings(const CPulrec& settings);
    void RestoreSettings();

    /// In MHz.
    float FrequencyAt(int row) const;
    /// "2.00 MHz - 5.00 MHz", the lower one first; with one row only up to the dash.
    QString DescribeRows(std::span<const int> rows) const;

    // --- Measurements
    /// A result for each column; empty while the main frequency is not measured.
    std::vector<ColumnFrequencies> Frequencies;
    /// Between the strip's two frequency cursors, on all cores. Changes nothing, so it can be a
    /// job. Throws when that is stopped.
    std::vector<ColumnFrequencies> CalcMainFrequency(JobContext& context) const;
    /// If it was measured.
    void MeasureAgain();
    void EndMainFrequency();
    /// The band that is shown around the main frequency.
    std::optional<BandDepth> Band() const;
    void ShowBand(std::optional<BandDepth> depth);
    /// Lower edge, upper edge and main frequency, as far as they are measured and shown.
    std::array<SpectrumPeak, 3> GetSampleFrequencies(int column) const;

    std::optional<FrequencyRange> Range;

private:
    bool HasOtherAxis(const CPulrec& settings) const;
    void TakeSettings(const CPulrec& settings);

    CPulrec *m_current, *m_recorded; ///< in Chart
    bool m_bandShown = false;
};

/// "5.00 MHz"
QString FormatFrequency(float megahertz);
/// "Frequency Range : 2.00 MHz - 5.00 MHz"
QString DescribeFrequencyRange(const FftInspection& inspection, std::span<const int> rows);
