#pragma once

#include <QStringList>
#include <QWidget>

class StripChart;

/// The lowest and the highest frequency of a chart's strip of spectra, at its two edges in the
/// chart's gutter. It follows the strip by itself.
class FrequencyAxis : public QWidget {
    Q_OBJECT
public:
    /// It becomes a child of the chart, and gives that a gutter.
    explicit FrequencyAxis(StripChart& chart);

    /// In the order in which they stand, from the top or left; none without such a strip.
    const QStringList& Labels() const { return m_labels; }

protected:
    bool eventFilter(QObject* strip, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void Follow();

    StripChart& m_chart;
    QStringList m_labels;
};
