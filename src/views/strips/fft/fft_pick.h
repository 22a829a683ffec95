#pragma once

#include "ui/picker.h"

#include <vector>

class StripChart;

/// What was chosen on a strip of spectra so far; the last of it still follows the pointer.
struct FftChoice {
    int Column = 0;
    std::vector<int> Rows = {}; ///< of FftInspection
};

/// A column of a chart's only strip, and then some frequencies, a click for each.
class FftPick : public PointerPick {
public:
    struct Listener {
        std::function<void(const FftChoice&)> Changed;
        /// Nothing when it was cancelled.
        std::function<void(std::optional<FftChoice>)> Ended;
    };
    FftPick(const StripChart& chart, size_t frequencies, Listener listener);

    Text Hint() const override;
    QRect Bounds() const override;
    void Move(QPoint place) override;
    bool Click() override;
    void Finish() override { m_listener.Ended(m_choice); }
    void Cancel() override { m_listener.Ended({}); }

private:
    const StripChart& m_chart;
    const size_t m_frequencies;
    const Listener m_listener;
    FftChoice m_choice;
    QPoint m_place;
};
