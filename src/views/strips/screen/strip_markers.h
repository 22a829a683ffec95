#pragma once

#include "views/strips/screen/strip_chart.h"
#include "views/strips/screen/strip_panel.h"

/// Cursors and measurements on the strips of a recorded chart, and the panels that show them. A
/// strip without a cursor shows the A-scan under the pointer.
class StripMarkers : public QObject {
    Q_OBJECT
public:
    explicit StripMarkers(StripChart& chart);

    /// Gives each strip of the chart's new inspection its panel.
    void CreatePanels();
    StripChart& Chart() const { return m_chart; }
    StripInspection& Inspection() const { return *m_chart.Inspection(); }
    StripPanel& Panel(int strip) const { return *m_panels[size_t(strip)]; }

    /// Strips and panels as the inspection has them, without what a pick or the pointer has left.
    void Refresh();
    void PlaceCursors(const std::vector<int>& strips, float position);
    /// This one; while markers are aligned, all that are not hidden.
    std::vector<int> StripsWith(int strip) const;
    /// The strip's panel shows the A-scan in this slot.
    void ShowSlot(int strip, int slot);

signals:
    /// Under the pointer, or else at the cursor that was placed last.
    void ColumnShown(int column);

private:
    Strip& StripAt(int strip) const { return Inspection().Strips[size_t(strip)]; }
    void OnHovered(int strip, int slot);
    void ToggleCursor(int strip);
    void ToggleMeasurement(int strip);

    StripChart& m_chart;
    std::vector<StripPanel*> m_panels; ///< the chart owns them
    int m_placedLast = 0;              ///< the strip of that cursor
};
