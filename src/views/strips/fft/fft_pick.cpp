#include "views/strips/fft/fft_pick.h"

#include "foundation/text.h"
#include "views/strips/fft/fft_marks.h"
#include "views/strips/screen/strip_chart.h"

FftPick::FftPick(const StripChart& chart, size_t frequencies, Listener listener)
    : m_chart(chart), m_frequencies(frequencies), m_listener(std::move(listener)) {}

QRect FftPick::Bounds() const {
    const CCTL_AScanStrip& strip = m_chart.StripAt(0);
    return {0, 0, std::max(strip.Shown().Count(), 1), std::max(strip.GetStripThickness(), 1)};
}

Text FftPick::Hint() const {
    constexpr Text Hints[] = {Text::PickSpectrum, Text::PickFirstFrequency,
                              Text::PickSecondFrequency};
    return Hints[m_choice.Rows.size()];
}

void FftPick::Move(QPoint place) {
    m_place = place;
    if (m_choice.Rows.empty())
        m_choice.Column = place.x();
    else
        m_choice.Rows.back() = RowAtPixel(place.y(), Bounds().height());
    m_listener.Changed(m_choice);
}

bool FftPick::Click() {
    if (m_choice.Rows.size() == m_frequencies)
        return true;
    m_choice.Rows.emplace_back();
    Move(m_place);
    return false;
}
