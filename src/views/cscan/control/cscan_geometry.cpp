#include "views/cscan/control/cscan_geometry.h"

CScanGeometry::CScanGeometry(const CScanData& data, QSize size, CScanProportion proportion,
                             QPoint scroll, double zoom)
    : Zoom(zoom), DepthStart(data.Grid().DepthStart), Flipped(data.View.Flipped) {
    static constexpr double MostPixels = 1 << 20;
    const bool motorised = data.Kind() == CScanKind::MotorXY;
    Size = size = size.expandedTo({200, 240});
    const int left = Grown(motorised ? 18 : 12);
    const int width = size.width() - left - Grown(motorised ? 26 : 28);
    const int quarter = (size.height() - Grown(99)) / 4;
    const auto band = [&](int top, int bottom) { return QRect(left, top, width, bottom - top); };
    const int bottom = data.HasSections() ? 3 * quarter + Grown(4) : 4 * quarter + Grown(49);
    Plan = band(Grown(19), bottom);
    if (data.HasSections()) {
        Scale = band(bottom + Grown(30), bottom + Grown(50));
        Section = band(bottom + Grown(80), 4 * quarter + Grown(79));
    } else {
        Scale = band(bottom + Grown(20), bottom + Grown(32));
    }
    Scale.adjust(-1, 0, 1, 0);

    const CScanGrid& grid = data.Grid();
    Length = grid.LengthAxis(Plan.width());
    Width = grid.WidthAxis(Plan.height());
    Depth = grid.DepthAxis(std::max(Section.height(), 1));
    if (motorised) { // each cell has a pixel of its own, and the picture scrolls
        Length = Length.Fine();
        Width = Width.Fine();
        const auto stretch = [](CScanAxis& axis, const CScanAxis& other) {
            axis.Pixels = std::max(axis.Pixels,
                                   RoundToInt(std::min(other.ToPixels(axis.Extent), MostPixels)));
        };
        if (proportion == CScanProportion::Length)
            stretch(Length, Width);
        else if (proportion == CScanProportion::Width)
            stretch(Width, Length);
    }
    Scroll = {std::clamp(scroll.x(), 0, MaxScroll().x()),
              std::clamp(scroll.y(), 0, MaxScroll().y())};
    if (data.View.CurvedSection && data.HasSections())
        Curved = CurvedSection::Of(data, Section);
}

CScanGeometry CScanGeometry::ForPaper(const CScanData& data) const {
    constexpr QSize Largest(640, 600), OfWholePlan(570, 541);
    constexpr int LeastHeight = 480; // for the side view's two depths
    QSize size = OfWholePlan;
    if (!MaxScroll().isNull()) { // only a part is in sight
        size = Size.scaled(Size.boundedTo(Largest), Qt::KeepAspectRatio);
        size.setHeight(std::max(size.height(), LeastHeight));
    }
    CScanGeometry paper(data, size, CScanProportion::Off, {});
    paper.Detail = 3;
    const double across = double(paper.Plan.width()) / Plan.width();
    const double down = double(paper.Plan.height()) / Plan.height();
    paper.Length.Pixels = RoundToInt(Length.Pixels * across);
    paper.Width.Pixels = RoundToInt(Width.Pixels * down);
    paper.Scroll = {std::min(RoundToInt(Scroll.x() * across), paper.MaxScroll().x()),
                    std::min(RoundToInt(Scroll.y() * down), paper.MaxScroll().y())};
    return paper;
}

double CScanGeometry::XOf(double length) const {
    const double pixels = Length.ToPixels(length) - Scroll.x();
    return Plan.left() + (Flipped ? Plan.width() - pixels : pixels);
}

QPoint CScanGeometry::PlanPixelAt(QPoint position) const {
    const int x = std::clamp(position.x(), Plan.left(), Plan.right());
    const int y = std::clamp(position.y(), Plan.top(), Plan.bottom());
    return Scroll + QPoint(Flipped ? Plan.right() - x : x - Plan.left(), y - Plan.top());
}

double CScanGeometry::SectionDepthAt(QPoint position) const {
    const double below = Curved ? Curved->DepthAt(position) - DepthStart
                                : Depth.ToMillimetres(position.y() - Section.top());
    return DepthStart + std::clamp(below, 0.0, Depth.Extent);
}

CScanGeometry::SectionCells CScanGeometry::SectionCellsAt(QPoint position) const {
    if (!Curved)
        return {Length.CellsOf(PlanPixelAt(position).x()),
                Depth.CellsOf(std::clamp(position.y() - Section.top(), 0, Depth.Pixels - 1))};
    const auto covered = [](const CScanAxis& axis, double middle, double size) {
        return CScanAxis::Range{axis.CellAt(middle - size / 2), axis.CellAt(middle + size / 2) + 1};
    };
    const QPointF middle = position + QPointF(0.5, 0.5);
    const double depth = Curved->DepthAt(middle);
    const double inWall = std::clamp<double>(depth, DepthStart, DepthStart + Depth.Extent);
    return {covered(Length, Curved->LengthAt(middle), Curved->LengthPerPixel(inWall)),
            covered(Depth, depth - DepthStart, Curved->DepthPerPixel())};
}
