#include "views/strips/fft/fft_inspection.h"

#include "foundation/language.h"
#include "foundation/parallel.h"

static CPulrec* MakeFftChannel(ChannelsSettingsManager& channels) {
    channels.Allocate(1, ChannelKind::Offline);
    CChannelSettingsEntry& entry = *channels.GetChannel(1);
    entry.StripType = int(StripType::Fft);
    entry.Active = true;
    entry.Settings->Recorded = true;
    return entry.Settings.get();
}

FftInspection::FftInspection()
    : m_current(MakeFftChannel(Chart.Channels)), m_recorded(MakeFftChannel(Chart.AsLoaded)) {}

FftInspection::FftInspection(const StripInspection& inspection, const Strip& strip)
    : FftInspection() {
    const CPulrec* asLoaded = inspection.AsLoadedSettings(strip);
    Current().CopyFrom(strip.Settings());
    Recorded().CopyFrom(asLoaded ? *asLoaded : strip.Settings());
    BeginStrip(inspection.Step, inspection.ScanLength.GetValue());
    Spectra().Columns = strip.Columns;
    Spectra().Measurement = strip.Measurement;
    Spectra().UpdateBaseSegment();
    Chart.Flip = inspection.Flip;
    Chart.Pictures = inspection.Pictures;
    Chart.InspectionDate = inspection.InspectionDate;
    Chart.TimeBased = inspection.TimeBased;
    Chart.EncoderName = inspection.EncoderName;
    Chart.ScanTime.CopyFrom(inspection.ScanTime);
    Chart.TimeOut.CopyFrom(inspection.TimeOut);
}

void FftInspection::BeginStrip(float step, float length) {
    for (CPulrec* channel : {m_current, m_recorded}) { // in the scan, it may show its A-scans
        channel->SetChoice(DisplayMode::Spectrum);
        channel->Settle();
    }
    Chart.Imperial = Current().InInches();
    Chart.Step = step;
    Chart.DefineScanParams();
    Chart.ScanLength.SetMin(0);
    Chart.ScanLength.SetValue(length);
    Chart.ScanTime.SetMin(0);
    Chart.ScanTime.SetValue(0); // until somebody knows it
    Chart.CreateStrips();
}

int FftInspection::RecoveredColumn() const {
    return Spectra().Cursor ? Spectra().ColumnAt(*Spectra().Cursor) : -1;
}

// --- Settings

bool FftInspection::SettingsChanged() const {
    const auto differs = [this](Param param) {
        return Current().GetParamFloat(param) != Recorded().GetParamFloat(param);
    };
    return Spectra().SettingsEdited || differs(Param::LowFFT) || differs(Param::HighFFT) ||
           differs(Param::Gain);
}

void FftInspection::SetSettings(const CPulrec& settings) {
    TakeSettings(settings);
    Spectra().SettingsEdited = true;
}

void FftInspection::RestoreSettings() {
    TakeSettings(Recorded());
    Spectra().SettingsEdited = false;
}

bool FftInspection::HasOtherAxis(const CPulrec& settings) const {
    return std::ranges::any_of(std::array{Param::LowFFT, Param::HighFFT}, [&](Param limit) {
        return settings.GetParamFloat(limit) != Current().GetParamFloat(limit);
    });
}

void FftInspection::TakeSettings(const CPulrec& settings) {
    const bool otherAxis = HasOtherAxis(settings);
    Current().CopyFrom(settings);
    Current().LeaveFreeze();
    Current().ApplyParamChanges();
    if (!otherAxis)
        return MeasureAgain();
    Spectra().Cursor.reset();
    EndMainFrequency();
    Range.reset();
}

float FftInspection::FrequencyAt(int row) const {
    return std::lerp(Current().GetParamFloat(Param::LowFFT),
                     Current().GetParamFloat(Param::HighFFT), float(row) / (Rows - 1));
}

QString FftInspection::DescribeRows(std::span<const int> rows) const {
    if (rows.empty())
        return {};
    const auto [lower, upper] = std::ranges::minmax(rows);
    return FormatFrequency(FrequencyAt(lower)) + QStringLiteral(" - ") +
           (rows.size() > 1 ? FormatFrequency(FrequencyAt(upper)) : QString());
}

// --- Measurements

std::vector<ColumnFrequencies> FftInspection::CalcMainFrequency(JobContext& context) const {
    const Strip& strip = Spectra();
    const StripSpectra spectra(Current());
    std::vector<ColumnFrequencies> results(size_t(strip.Count()));
    std::atomic<size_t> done = 0;
    ParallelFor(results.size(), [&](size_t column) {
        context.ThrowIfStopped();
        results[column] = spectra.Measure(strip.Traces(int(column)), strip.Fft.FirstCursor,
                                          strip.Fft.SecondCursor);
        context.SetProgress(double(++done) / double(results.size()));
    });
    return results;
}

void FftInspection::MeasureAgain() {
    JobContext context;
    if (!Frequencies.empty())
        Frequencies = CalcMainFrequency(context);
}

void FftInspection::EndMainFrequency() {
    Frequencies.clear();
    m_bandShown = false;
}

std::optional<BandDepth> FftInspection::Band() const {
    if (!m_bandShown || Frequencies.empty())
        return {};
    return Spectra().Fft.BandMode == int(BandDepth::Narrow) ? BandDepth::Narrow : BandDepth::Wide;
}

void FftInspection::ShowBand(std::optional<BandDepth> depth) {
    m_bandShown = depth.has_value();
    if (depth)
        Spectra().Fft.BandMode = int(*depth);
}

std::array<SpectrumPeak, 3> FftInspection::GetSampleFrequencies(int column) const {
    if (column < 0 || column >= std::ssize(Frequencies))
        return {};
    const ColumnFrequencies& found = Frequencies[size_t(column)];
    const std::optional<BandDepth> depth = Band();
    const SpectrumEdges band = depth ? found.Band(*depth) : SpectrumEdges();
    return {band.Lower, band.Upper, found.Main};
}

QString FormatFrequency(float megahertz) {
    return QString::number(double(megahertz), 'f', 2) + u' ' + LangText(Text::Megahertz);
}

QString DescribeFrequencyRange(const FftInspection& inspection, std::span<const int> rows) {
    return rows.empty() ? QString()
                        : LangText(Text::FrequencyRange) + QStringLiteral(" : ") +
                              inspection.DescribeRows(rows);
}
