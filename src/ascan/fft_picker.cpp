#include "ascan/fft_picker.h"

#include "foundation/round.h"
#include "model/channel/pulrec.h"

#include <algorithm>
#include <cmath>

void TakePoint(CFFTMenu& menu, const CFFTMenu::Marker& point, const CPulrec& channel,
               std::span<const int16_t> spectrum) {
    const CFFTMenu::Marker first = menu.Markers()[0];
    if (first.IsSet() && menu.PickMode() == CFFTMenu::Peak) {
        const SpectrumPeak peak =
            channel.FindPeakBetween(first.Frequency, point.Frequency, spectrum);
        return menu.SetMarker(peak.Frequency, peak.Amplitude, true);
    }
    menu.SetMarker(point.Frequency, point.Amplitude, first.IsSet());
    menu.SetPointer(point.Frequency);
}

/// What remains of an amplitude `db` below it.
static int AmplitudeBelow(int amplitude, int db, const SpectrumState& spectrum) {
    if (!spectrum.FFTLogNormalize)
        return RoundToInt(amplitude * std::pow(10.0, -db / 20.0));
    const double height = std::max(std::abs(spectrum.FFTLogDB), 1); // dB
    return RoundToInt((height - db) / height * amplitude);
}

void MarkBand(CFFTMenu& menu, int db, const CPulrec& channel, std::span<const int16_t> spectrum) {
    const CFFTMenu::Marker peak = menu.PeakMarker();
    CFFTMenu::Marker lower, upper;
    const float top = channel.GetTopFrequency();
    if (peak.IsSet() && peak.Amplitude >= 0 && top > 0 && spectrum.size() > 1) {
        const int limit = AmplitudeBelow(peak.Amplitude, db, channel.Spectrum);
        const int last = int(spectrum.size()) - 1;
        const int centre = std::clamp(RoundToInt(last * peak.Frequency / top), 0, last);
        const auto search = [&](int step) {
            for (int i = centre + step; i >= 0 && i <= last; i += step)
                if (spectrum[size_t(i)] <= limit)
                    return CFFTMenu::Marker{float(i) * top / float(last), spectrum[size_t(i)]};
            return CFFTMenu::Marker{};
        };
        lower = search(-1);
        upper = search(+1);
    }
    menu.SetMarker(lower.Frequency, lower.Amplitude, false);
    menu.SetMarker(upper.Frequency, upper.Amplitude, true);
}
