#pragma once

#include "report/report_page.h"

#include <QFont>
#include <QFontMetricsF>

#include <deque>

/// The few fonts of a report, each made once. They are large and drawn scaled down, so that a
/// text has the same width on every device and lines break everywhere alike.
class CFontCollection {
public:
    /// Millimetres in a pixel of these fonts.
    static constexpr double Unit = 25.4 / 1440;

    struct Entry {
        TextStyle Style;
        QFont Font;
        QFontMetricsF Metrics;

        double Width(const QString& text) const { return Metrics.horizontalAdvance(text) * Unit; }
        double LineHeight() const { return Metrics.lineSpacing() * Unit; }
        double Ascent() const { return Metrics.ascent() * Unit; }
    };
    /// Valid as long as the collection.
    const Entry& FindOrAddFont(const TextStyle& style);

private:
    std::deque<Entry> m_entries;
};
