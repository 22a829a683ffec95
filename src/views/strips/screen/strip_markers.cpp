#include "views/strips/screen/strip_markers.h"

#include "views/strips/screen/strip_picks.h"

StripMarkers::StripMarkers(StripChart& chart) : m_chart(chart) {
    connect(&chart, &StripChart::Hovered, this, &StripMarkers::OnHovered);
}

void StripMarkers::CreatePanels() {
    m_panels.clear();
    for (int i = 0; i < std::ssize(Inspection().Strips); ++i) {
        StripPanel* panel = m_panels.emplace_back(new StripPanel(&m_chart));
        connect(&panel->CursorButton, &CHoldButton::Command, this, [this, i] { ToggleCursor(i); });
        connect(&panel->MeasureButton, &CHoldButton::Command, this,
                [this, i] { ToggleMeasurement(i); });
    }
    Refresh();
    for (int i = 0; StripPanel * panel : m_panels)
        m_chart.SetSideWidget(i++, panel,
                              StripPanel::Footer +
                                  (panel->Title.isEmpty() ? 0 : StripPanel::TitleHeight));
}

void StripMarkers::Refresh() {
    int filmed = -1;
    for (int i = 0; i < std::ssize(m_panels); ++i) {
        const Strip& strip = StripAt(i);
        StripPanel& panel = Panel(i);
        m_chart.StripAt(i).Passing = {};
        if (Inspection().NamesItsStrips())
            panel.Title = StripName(strip);
        panel.ShowSampleAScan(
            strip, strip.Cursor ? m_chart.Geometry().SlotOf(*strip.Cursor) - strip.Lead() : -1);
        if (panel.ShownColumn() >= 0 && filmed != m_placedLast)
            filmed = i;
        panel.ShowMeasurement(strip.Measurement, Inspection().Imperial);
        panel.CursorButton.SetPressed(strip.Cursor.has_value());
        panel.MeasureButton.SetPressed(strip.Measurement.has_value());
    }
    if (filmed >= 0)
        emit ColumnShown(Panel(filmed).ShownColumn());
    m_chart.UpdateStrips();
}

void StripMarkers::PlaceCursors(const std::vector<int>& strips, float position) {
    for (const int strip : strips)
        StripAt(strip).Cursor = position;
    m_placedLast = strips.back();
    Refresh();
}

std::vector<int> StripMarkers::StripsWith(int strip) const {
    return Inspection().AlignMarkers ? Inspection().VisibleStrips() : std::vector{strip};
}

void StripMarkers::ShowSlot(int strip, int slot) {
    Panel(strip).ShowSampleAScan(StripAt(strip), slot - StripAt(strip).Lead());
    if (Panel(strip).ShownColumn() >= 0)
        emit ColumnShown(Panel(strip).ShownColumn());
}

void StripMarkers::OnHovered(int strip, int slot) {
    if (strip < 0)
        return Refresh();
    const StripInspection& inspection = Inspection();
    const Strip& under = StripAt(strip);
    const int32_t defect = inspection.FindMarkAt(under, slot - under.Lead()).Defect;
    for (int i = 0; i < std::ssize(m_panels); ++i)
        m_chart.StripAt(i).Passing.HighlightedDefect = defect;
    for (const int i : StripsWith(strip)) {
        if (!StripAt(i).Cursor) {
            m_chart.StripAt(i).Passing.Pointer = m_chart.Geometry().PositionOf(slot);
            ShowSlot(i, slot);
        }
    }
    m_chart.UpdateStrips();
}

void StripMarkers::ToggleCursor(int strip) {
    const bool placed = StripAt(strip).Cursor.has_value();
    for (const int i : StripsWith(strip))
        StripAt(i).Cursor.reset();
    placed ? Refresh() : BeginCursorPick(*this, strip);
}

void StripMarkers::ToggleMeasurement(int strip) {
    const std::optional<StripMeasurement> measured = StripAt(strip).Measurement;
    if (!measured)
        return BeginMeasurementPick(*this, strip);
    for (int i = 0; i < std::ssize(Inspection().Strips); ++i) // a hidden one may come back
        if (i == strip || (Inspection().AlignMarkers && StripAt(i).Measurement == measured))
            StripAt(i).Measurement.reset();
    Refresh();
}
