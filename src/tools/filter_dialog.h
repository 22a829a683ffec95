#pragma once

#include "tools/filter_bar.h"
#include "ui/base_dialog.h"
#include "ui/changed_dialog.h"

struct FilterSetInput {
    /// The picture's palette without a cut. Without distances only the amplitude is filtered.
    PaletteBar::Content Scale;
    ScanFilter Filter;
};

/// Lets the operator set the filter of a scan picture on the picture's own palette.
class CDLG_FilterSet : public CDialogNC {
    Q_OBJECT
public:
    enum Id {
        AmplitudeReadout = 1064,
        MinimumReadout,
        MaximumReadout,
        PickMinimum = 1273,
        PickMaximum,
        PickAmplitude,
        Bar = 1200,
    };

    explicit CDLG_FilterSet(const FilterSetInput& input, QWidget* parent = nullptr);
    const ScanFilter& Filter() const { return m_bar->Filter(); }

    void reject() override { CancelOrAsk(*this, Filter() != m_first); }

protected:
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;

private:
    void ShowReadouts();

    FilterBar* m_bar;
    const ScanFilter m_first;
};

/// The amplitude at which a filter cuts, as in "12.5dB".
QString FilterCutText(const PaletteBar::Content& scale, int level);
