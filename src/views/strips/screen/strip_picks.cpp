#include "views/strips/screen/strip_picks.h"

#include "foundation/language.h"
#include "views/strips/strip_kinds.h"

#include <QElapsedTimer>

namespace {

/// The panels of its strips show the A-scans under the pointer.
class StripPick : public PointerPick {
public:
    StripPick(StripMarkers& markers, std::vector<int> strips)
        : m_markers(markers), m_strips(std::move(strips)) {
        for (const int strip : m_strips) // a scan may have been stopped before its end
            m_reach.End = std::max(m_reach.End, StripAt(strip).Lead() + StripAt(strip).Count());
    }

    static void Start(std::unique_ptr<StripPick> pick) {
        StripChart& chart = pick->m_markers.Chart();
        const std::vector<int> strips = pick->m_strips;
        chart.BeginPick(std::move(pick), strips);
    }

    QRect Bounds() const final { return {m_reach.First, 0, m_reach.Count(), 1}; }
    void Move(QPoint place) final {
        m_slot = place.x();
        for (const int strip : m_strips) {
            m_markers.ShowSlot(strip, m_slot);
            Show(strip, m_markers.Chart().StripAt(strip).Passing);
        }
        m_markers.Chart().UpdateStrips();
    }
    void Cancel() final { m_markers.Refresh(); }
    void Finish() final {
        Cancel();
        Done();
    }

protected:
    virtual void Show(int strip, PassingMarks& marks) = 0;
    virtual void Done() = 0;

    bool IsOnPanel(const QWidget& under, CSmallButton StripPanel::*button) const {
        return std::ranges::any_of(
            m_strips, [&](int strip) { return &under == &(m_markers.Panel(strip).*button); });
    }
    const StripGeometry& Geometry() const { return m_markers.Chart().Geometry(); }
    bool IsImperial() const { return m_markers.Inspection().Imperial; }
    Strip& StripAt(int strip) const { return m_markers.Inspection().Strips[size_t(strip)]; }
    Strip& FirstStrip() const { return StripAt(m_strips.front()); }
    ScanBand BandOver(ColumnRange range, const QColor& color) const {
        return LabelledBand(Geometry().PositionOf(range.First), Geometry().PositionOf(range.End),
                            color, IsImperial());
    }

    StripMarkers& m_markers;
    std::vector<int> m_strips;
    ColumnRange m_reach = {0, 1}; ///< slots
    int m_slot = 0;               ///< of the pointer
};

// --- One place

class StripCursorPick : public StripPick {
public:
    using StripPick::StripPick;
    Text Hint() const override { return Text::PickAScan; }
    bool IsSwitchedBy(const QWidget& button) const override {
        return IsOnPanel(button, &StripPanel::CursorButton);
    }
    bool Click() override { return true; }

protected:
    void Show(int strip, PassingMarks& marks) override {
        marks.Pointer = Geometry().PositionOf(m_slot);
        m_markers.Panel(strip).CursorButton.SetPressed(true);
    }
    void Done() override { m_markers.PlaceCursors(m_strips, Geometry().PositionOf(m_slot)); }
};

class StripColumnPick : public StripPick {
public:
    /// `segment`: the slots of a new one, inside which the column lies.
    StripColumnPick(StripMarkers& markers, int strip, std::optional<ColumnRange> segment,
                    std::function<void(int)> done)
        : StripPick(markers, {strip}), m_inSegment(segment), m_done(std::move(done)) {
        m_reach = segment.value_or(m_reach);
    }
    Text Hint() const override {
        return m_inSegment ? Text::PickAScanInSegment : Text::PickStripAScan;
    }
    bool Click() override { return FirstStrip().HasSampleData(m_slot - FirstStrip().Lead()); }

protected:
    void Show(int, PassingMarks& marks) override {
        marks.Pointer = Geometry().PositionOf(m_slot);
        if (m_inSegment)
            marks.Band = BandOver(m_reach, Qt::blue);
    }
    void Done() override { m_done(m_slot - FirstStrip().Lead()); }

private:
    bool m_inSegment;
    std::function<void(int)> m_done;
};

// --- A stretch

class StripDragPick : public StripPick {
public:
    using StripPick::StripPick;

    Text Hint() const override {
        return m_start ? Text::PickSecondPosition : Text::PickFirstPosition;
    }
    void Press() final {
        if (!m_start && TakeStart()) {
            m_start = m_slot;
            m_pressed.start();
            Move({m_slot, 0});
        }
    }
    bool Click() final {
        if (m_start)
            return m_pressed.elapsed() > LongestStripClick && TakeEnd();
        Press(); // by a key
        return false;
    }

protected:
    virtual bool TakeStart() { return true; }
    virtual bool TakeEnd() { return true; }

    std::optional<int> m_start; ///< a slot

private:
    QElapsedTimer m_pressed;
};

class StripMeasurementPick : public StripDragPick {
public:
    using StripDragPick::StripDragPick;
    bool IsSwitchedBy(const QWidget& button) const override {
        return IsOnPanel(button, &StripPanel::MeasureButton);
    }

protected:
    StripMeasurement Measured() const {
        return {Geometry().PositionOf(m_start.value_or(m_slot)), Geometry().PositionOf(m_slot)};
    }
    void Show(int strip, PassingMarks& marks) override {
        marks.Band = MeasurementBand(Measured(), IsImperial());
        marks.Band->StartOnly = !m_start;
        m_markers.Panel(strip).ShowMeasurement(Measured(), IsImperial(), !m_start);
        m_markers.Panel(strip).MeasureButton.SetPressed(true);
    }
    void Done() override {
        for (const int strip : m_strips)
            StripAt(strip).Measurement = Measured();
        m_markers.Refresh();
    }
};

class StripRangePick : public StripDragPick {
public:
    StripRangePick(StripMarkers& markers, std::vector<int> strips,
                   std::function<void(ColumnRange)> done)
        : StripDragPick(markers, std::move(strips)), m_done(std::move(done)) {}

protected:
    ColumnRange Range() const {
        const auto [first, last] = std::minmax({m_start.value_or(m_slot), m_slot});
        return {first, last + 1};
    }
    void Show(int index, PassingMarks& marks) override {
        const Strip& strip = StripAt(index);
        marks.Band =
            BandOver(Range(), KindOf(strip).MarkColor(strip, m_markers.Inspection().Coloring));
        marks.Band->StartOnly = !m_start;
    }
    void Done() override { m_done(Range()); }

private:
    std::function<void(ColumnRange)> m_done;
};

/// It stays inside the segment in which it begins, and touches none of those in there.
class StripSegmentPick : public StripDragPick {
public:
    StripSegmentPick(StripMarkers& markers, int strip, std::function<void(ColumnRange, int)> done)
        : StripDragPick(markers, {strip}), m_done(std::move(done)) {}
    void Begin() override { FirstStrip().UpdateBaseSegment(); }
    Text Hint() const override { return m_start ? Text::PickSegmentEnd : Text::PickSegmentStart; }
    bool ScrollsAtEdge() const override { return false; }

protected:
    bool TakeStart() override {
        const Strip& strip = FirstStrip();
        const int column = m_slot - strip.Lead();
        if (!strip.HasSampleData(column))
            return false;
        const float middle = strip.MiddleOf(column);
        if (!strip.Segments.MayNestAt(middle)) {
            m_markers.Chart().ShowNotice(LangText(Text::SegmentNestedTooDeep));
            return false;
        }
        const int first = std::max(strip.ColumnAt(strip.Segments.GetLowerBound(middle)), 0);
        m_end = strip.Lead() +
                std::min(strip.ColumnAt(strip.Segments.GetUpperBound(middle)), strip.Count());
        m_reach = {std::min(strip.Lead() + first, m_slot),
                   std::clamp(m_end + 1, m_slot + 1, Geometry().Slots)};
        return true;
    }
    bool TakeEnd() override { return m_slot != *m_start; }

    /// Up to the slot of its end. The chart's last slot has none behind it, and counts itself.
    ColumnRange Range() const {
        const auto [first, end] = std::minmax({m_start.value_or(m_slot), m_slot});
        return {first, end + 1 == Geometry().Slots && m_end > end ? m_end : end};
    }
    void Show(int, PassingMarks& marks) override {
        marks.Band = BandOver(Range(), Qt::blue);
        marks.Band->StartOnly = !m_start;
    }
    void Done() override {
        const int lead = FirstStrip().Lead();
        const ColumnRange columns = {Range().First - lead, Range().End - lead};
        Start(std::make_unique<StripColumnPick>(
            m_markers, m_strips.front(), Range(),
            [columns, done = m_done](int column) { done(columns, column); }));
    }

private:
    int m_end = 0; ///< the slot behind the last one that it may have
    std::function<void(ColumnRange, int)> m_done;
};

} // namespace

void BeginCursorPick(StripMarkers& markers, int strip) {
    StripPick::Start(std::make_unique<StripCursorPick>(markers, markers.StripsWith(strip)));
}

void BeginMeasurementPick(StripMarkers& markers, int strip) {
    std::vector<int> strips = markers.StripsWith(strip);
    std::erase_if(strips, [&markers](int each) {
        return markers.Inspection().Strips[size_t(each)].Measurement.has_value();
    });
    StripPick::Start(std::make_unique<StripMeasurementPick>(markers, std::move(strips)));
}

void BeginRangePick(StripMarkers& markers, std::vector<int> strips,
                    std::function<void(ColumnRange)> done) {
    StripPick::Start(std::make_unique<StripRangePick>(markers, std::move(strips), std::move(done)));
}

void BeginColumnPick(StripMarkers& markers, int strip, std::function<void(int)> done) {
    StripPick::Start(
        std::make_unique<StripColumnPick>(markers, strip, std::nullopt, std::move(done)));
}

void BeginSegmentPick(StripMarkers& markers, int strip,
                      std::function<void(ColumnRange, int)> done) {
    StripPick::Start(std::make_unique<StripSegmentPick>(markers, strip, std::move(done)));
}
