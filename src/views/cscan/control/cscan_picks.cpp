#include "views/cscan/control/cscan_picks.h"

#include "foundation/round.h"
#include "foundation/text.h"
#include "views/cscan/cscan_file_pixels.h"
#include "views/cscan/cscan_pictures.h"
#include "views/cscan/cscan_readouts.h"
#include "views/cscan/cscan_virtual_ascan.h"

#include <QPainter>

CScanPickSteps::CScanPickSteps(const CScanGeometry& geometry)
    : Length(geometry.Length.Fine()), Width(geometry.Width.Fine()), Depth(geometry.Depth.Fine()),
      DepthStart(geometry.DepthStart), Flipped(geometry.Flipped) {}

CScanPlace CScanPickSteps::PlaceOf(QPoint step, double inside) const {
    const double x = std::min<double>(step.x() + inside, Length.Pixels - inside);
    const double y = std::min<double>(step.y() + inside, Width.Pixels - inside);
    return {Length.ToMillimetres(Flipped ? Length.Pixels - x : x), Width.ToMillimetres(y)};
}

double CScanPickSteps::DepthOf(QPoint step, double inside) const {
    return DepthStart +
           Depth.ToMillimetres(std::min<double>(step.y() + inside, Depth.Pixels - inside));
}

QPoint CScanPickSteps::StepAt(CScanPlace place) const {
    const int x = Length.PixelAt(place.Length);
    return {Flipped ? Length.Pixels - 1 - x : x, Width.PixelAt(place.Width)};
}

QPoint CScanPickSteps::StepAtDepth(double depth) const {
    return {0, RoundToInt(Depth.ToPixels(depth - DepthStart))};
}

// --- What all picks do

QPoint CScanPick::FirstStep() const {
    if (m_control.PicksDepth())
        return {0, Steps().Depth.Pixels / 2};
    return m_control.PlaceUnder(m_control.Geometry().Plan.center());
}

QRect CScanPick::Bounds() const {
    const CScanPickSteps steps = Steps();
    return {QPoint(), m_control.PicksDepth() ? QPoint(0, steps.Depth.Pixels)
                                             : QPoint(steps.Length.Pixels, steps.Width.Pixels)};
}

void CScanPick::Move(QPoint step) {
    MoveTo(step);
    m_control.Refresh();
    emit m_control.ViewChanged();
}

bool CScanPick::Click() {
    const bool last = Take();
    m_control.Refresh();
    emit m_control.ViewChanged();
    return last;
}

void CScanPick::Finish() {
    emit m_control.PickEnded(m_control.m_mode, true);
    Tell();
}

void CScanPick::Cancel() {
    TakeBack();
    m_control.Refresh();
    emit m_control.ViewChanged();
    emit m_control.PickEnded(m_control.m_mode, false);
}

void CScanPick::PointAt(CScanPlace place) {
    if (!View().Mark || m_control.m_mode == CScanMouseMode::Mark)
        m_control.ShowCell(m_data.Grid().CellAt(place));
}

bool CScanPick::IsInSight(CScanPlace place) const {
    const CScanGeometry geometry = m_control.Geometry();
    return QRectF(geometry.Plan).contains(geometry.PositionOf(place));
}

namespace {

constexpr double StepMiddle = 0.5;

/// Where the arrow keys have taken a pick that has nothing else to show.
void DrawPointer(QPainter& painter, QPointF point) {
    constexpr double Arm = 5;
    painter.drawLine(point - QPointF(Arm, 0), point + QPointF(Arm, 0));
    painter.drawLine(point - QPointF(0, Arm), point + QPointF(0, Arm));
}

class MarkPick : public CScanPick {
public:
    using CScanPick::CScanPick;

private:
    Text Hint() const override { return Text::PickAScan; }
    QPoint FirstStep() const override {
        return View().Mark && IsInSight(*View().Mark) ? Steps().StepAt(*View().Mark)
                                                      : CScanPick::FirstStep();
    }
    void MoveTo(QPoint step) override {
        View().Mark = CScanFilePixels(m_data).Snap(Steps().PlaceOf(step, StepMiddle));
        PointAt(*View().Mark);
    }
    void TakeBack() override { View().Mark.reset(); }
};

/// Two cursors, one after the other. Cancelled, it leaves those that were there.
class MeasurePick : public CScanPick {
public:
    MeasurePick(CCTLT_CScan& control, CScanMeasure measure)
        : CScanPick(control), m_measure(measure) {}

private:
    Text Hint() const override {
        if (m_measure == CScanMeasure::Depth)
            return m_which == 0 ? Text::PickFirstDepth : Text::PickSecondDepth;
        return m_which == 0 ? Text::PickFirstPosition : Text::PickSecondPosition;
    }
    void Begin() override {
        for (const int which : {0, 1})
            m_before[size_t(which)] = std::exchange(View().Cursor(m_measure, which), {});
    }
    void MoveTo(QPoint step) override {
        const CScanPlace place = Steps().PlaceOf(step);
        const double value = m_measure == CScanMeasure::Length  ? place.Length
                             : m_measure == CScanMeasure::Width ? place.Width
                                                                : Steps().DepthOf(step);
        View().Cursor(m_measure, m_which) = {true, float(value)};
        if (m_measure == CScanMeasure::Length)
            PointAt(Steps().PlaceOf(step, StepMiddle));
    }
    bool Take() override {
        if (std::exchange(m_which, 1) == 1)
            return true;
        View().Cursor(m_measure, 1) = View().Cursor(m_measure, 0);
        return false;
    }
    void TakeBack() override {
        for (const int which : {0, 1})
            View().Cursor(m_measure, which) = m_before[size_t(which)];
    }

    const CScanMeasure m_measure;
    std::array<CScanMeasureItem, 2> m_before;
    int m_which = 0;
};

class SectionLinePick : public CScanPick {
public:
    using CScanPick::CScanPick;

private:
    Text Hint() const override { return Text::PickSection; }
    QPoint FirstStep() const override {
        const CScanSectionState& section = View().Section;
        const CScanPlace place{section.Length, section.Width};
        return section.Mode == CScanSectionState::Kind::Line && IsInSight(place)
                   ? Steps().StepAt(place)
                   : CScanPick::FirstStep();
    }
    void MoveTo(QPoint step) override {
        const CScanPlace place = Steps().PlaceOf(step, StepMiddle);
        CScanSectionState& section = View().Section;
        section.Mode = CScanSectionState::Kind::Line;
        section.Length = float(place.Length);
        section.Width = float(place.Width);
        PointAt(place);
    }
    void TakeBack() override { View().Section.Mode = CScanSectionState::Kind::Off; }
};

class DepthSlicePick : public CScanPick {
public:
    using CScanPick::CScanPick;

private:
    Text Hint() const override { return Text::PickDepth; }
    QPoint FirstStep() const override {
        const CScanPickSteps steps = Steps();
        return View().Section.Mode == CScanSectionState::Kind::Slice
                   ? QPoint(0, steps.Depth.PixelAt(View().Section.Depth - steps.DepthStart))
                   : CScanPick::FirstStep();
    }
    void MoveTo(QPoint step) override {
        View().Section.Mode = CScanSectionState::Kind::Slice;
        View().Section.Depth = float(Steps().DepthOf(step, StepMiddle));
    }
    void TakeBack() override { View().Section.Mode = CScanSectionState::Kind::Off; }
};

class SegmentPick : public CScanPick {
public:
    using CScanPick::CScanPick;

private:
    Text Hint() const override {
        return m_corner ? Text::PickOppositeCorner : Text::PickFirstCorner;
    }
    void MoveTo(QPoint step) override {
        m_place = Steps().PlaceOf(step);
        PointAt(Steps().PlaceOf(step, StepMiddle));
    }
    bool Take() override {
        if (m_corner)
            return true;
        m_corner = m_place;
        return false;
    }
    void Tell() override {
        const auto [lengthFrom, lengthTo] = std::minmax(m_corner->Length, m_place.Length);
        const auto [widthFrom, widthTo] = std::minmax(m_corner->Width, m_place.Width);
        emit m_control.SegmentPicked(
            {float(lengthFrom), float(lengthTo), float(widthFrom), float(widthTo)});
    }
    void Draw(QPainter& painter, const CScanGeometry& geometry) const override {
        const QPointF point = geometry.PositionOf(m_place);
        painter.setPen(QPen(Qt::green, 2));
        if (m_corner)
            painter.drawRect(QRectF(geometry.PositionOf(*m_corner), point));
        else
            DrawPointer(painter, point);
    }

    std::optional<CScanPlace> m_corner;
    CScanPlace m_place;
};

/// Its start at the bottom, then its direction.
class VirtualAScanPick : public CScanPick {
public:
    using CScanPick::CScanPick;

private:
    Text Hint() const override { return m_started ? Text::PickLineDirection : Text::PickLineStart; }
    void MoveTo(QPoint step) override {
        const CScanPlace place = Steps().PlaceOf(step);
        VirtualAScanLine& line = View().Line;
        if (m_started)
            line = VirtualLineThrough(m_data, line.Start, place);
        else
            line = {.Length = m_data.Grid().WidthExtent,
                    .Start = std::min(RoundToInt(place.Length), int(m_data.Grid().LengthExtent)),
                    .Stage = VirtualAScanLine::Stages::Vertical,
                    .Visible = true};
    }
    bool Take() override { return std::exchange(m_started, true); }
    void TakeBack() override { View().Line = {}; }

    bool m_started = false;
};

/// Up to ten corners; a second click on the last one closes it.
class PolygonPick : public CScanPick {
public:
    using CScanPick::CScanPick;

private:
    static constexpr int MostCorners = 10;
    static constexpr auto Ink = Qt::magenta;
    static constexpr int Nearby = 2; ///< a hand never clicks quite the same pixel twice

    Text Hint() const override {
        return m_corners.isEmpty()    ? Text::PickFirstCorner
               : m_corners.size() < 3 ? Text::PickNextCorner
                                      : Text::PickNextOrLastCorner;
    }
    void MoveTo(QPoint step) override { m_point = step; }
    bool Take() override {
        if (!m_corners.isEmpty() && (m_point - m_corners.last()).manhattanLength() <= Nearby)
            return m_corners.size() > 2;
        if (!Crosses())
            m_corners << m_point;
        return m_corners.size() == MostCorners;
    }
    bool StepBack() override {
        const bool hasCorner = !m_corners.isEmpty();
        if (hasCorner)
            m_corners.removeLast();
        return hasCorner;
    }
    /// With the point as its next corner, the outline would cross itself.
    bool Crosses() const {
        for (int i = 1; i < m_corners.size(); ++i) {
            const QLine edge(m_corners[i - 1], m_corners[i]);
            if (SegmentsIntersect(edge, {m_corners.last(), m_point}) ||
                SegmentsIntersect(edge, {m_point, m_corners.first()}))
                return true;
        }
        return false;
    }
    QPolygonF Outline(const QPolygon& corners, const CScanGeometry& geometry) const {
        const CScanPickSteps steps = Steps();
        QPolygonF outline;
        for (const QPoint corner : corners)
            outline << geometry.PositionOf(steps.PlaceOf(corner));
        return outline;
    }
    void Draw(QPainter& painter, const CScanGeometry& geometry) const override {
        QPolygonF outline = Outline(m_corners + QList{m_point}, geometry);
        painter.setPen(Ink);
        DrawPointer(painter, outline.last());
        if (!Crosses())
            return painter.drawPolygon(outline);
        const QPointF refused = outline.takeLast();
        painter.drawPolyline(outline);
        painter.setPen(QPen(Qt::black, 1, Qt::DotLine));
        painter.drawLine(outline.last(), refused);
    }
    void Tell() override {
        const CScanPickSteps steps = Steps();
        QPolygon polygon = m_corners;
        if (steps.Flipped)
            for (QPoint& corner : polygon)
                corner.rx() = steps.Length.Pixels - corner.x();
        auto area =
            ComputeAreaMeasurement(m_data, {steps.Length.Pixels, steps.Width.Pixels}, polygon);
        if (!area)
            return emit m_control.AreaTooSmall();
        area->polygonImage = CutOut(steps, polygon, area->box);
        area->scanSnapshot = PlanWithOutline();
        area->filePath = m_data.FilePath;
        area->changes = ChangesOfPlan(m_data);
        area->flipped = steps.Flipped;
        emit m_control.AreaMeasured(*area);
    }
    QImage PlanWithOutline() const {
        const CScanGeometry geometry = m_control.Geometry().ForPaper(m_data);
        QImage image = m_control.CreateSnapshotBitmap(geometry, true);
        QPainter painter(&image);
        painter.setClipRect(geometry.Plan);
        painter.setPen(QPen(Ink, 2));
        painter.drawPolygon(Outline(m_corners, geometry));
        painter.end();
        return image;
    }
    QImage CutOut(const CScanPickSteps& steps, const QPolygon& polygon, const QRect& box) const {
        QImage image = PlanPicture(m_data, steps.Length, steps.Width, box)
                           .convertToFormat(QImage::Format_RGB32);
        QPainterPath outside;
        outside.addRect(image.rect());
        outside.addPolygon(polygon.translated(-box.topLeft()));
        QPainter painter(&image);
        painter.fillPath(outside, Qt::white);
        painter.fillPath(outside, QBrush(Qt::gray, Qt::BDiagPattern));
        painter.end();
        return image;
    }

    QPolygon m_corners;
    QPoint m_point;
};

} // namespace

std::unique_ptr<CScanPick> CScanPick::Make(CScanMouseMode mode, CCTLT_CScan& control) {
    using enum CScanMouseMode;
    const CScanData& data = *control.m_data;
    const bool sections = data.HasSections(), floorMap = data.IsFloorMap();
    if (mode == Length || mode == Width)
        return std::make_unique<MeasurePick>(control, mode == Length ? CScanMeasure::Length
                                                                     : CScanMeasure::Width);
    if (mode == Depth && sections)
        return std::make_unique<MeasurePick>(control, CScanMeasure::Depth);
    if (mode == Mark && !floorMap)
        return std::make_unique<MarkPick>(control);
    if (mode == Polygon && !floorMap)
        return std::make_unique<PolygonPick>(control);
    if (mode == SectionLine && sections)
        return std::make_unique<SectionLinePick>(control);
    if (mode == DepthSlice && sections)
        return std::make_unique<DepthSlicePick>(control);
    if (mode == Segment && sections)
        return std::make_unique<SegmentPick>(control);
    if (mode == VirtualAScan && floorMap)
        return std::make_unique<VirtualAScanPick>(control);
    return nullptr;
}
