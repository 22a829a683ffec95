#pragma once

#include "views/strips/screen/strip_chart.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>

/// How a chart is shown: the colours of its active strip's kind, normalisation, flip, and whether
/// its markers are aligned. Recorded and live screens share it.
class StripOptions : public QWidget {
    Q_OBJECT
public:
    static constexpr int Height = 118;

    explicit StripOptions(StripChart& chart, QWidget* parent = nullptr);

    /// Texts and states, as the chart's inspection is now. With one strip in it, or all others
    /// hidden, nothing is aligned.
    void Refresh();

    QLabel Title{this};
    QComboBox Coloring{this};
    QCheckBox Normalize{this}, Flip{this}, Align{this};
    QCheckBox Vertical{this}; ///< only for inspections that have an orientation of their own

signals:
    void AlignmentChanged();

protected:
    void resizeEvent(QResizeEvent*) override { PlaceControls(); }

private:
    StripInspection& Inspection() const { return *m_chart.Inspection(); }
    const Strip& ActiveStrip() const;
    void PlaceControls();
    void FillColoringCombo();
    void OnColoringChosen(int entry);
    void EditPalette();
    void EditTofdDisplay();

    StripChart& m_chart;
};
