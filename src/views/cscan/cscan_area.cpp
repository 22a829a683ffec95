#include "views/cscan/cscan_area.h"

#include "foundation/language.h"
#include "views/cscan/cscan_data.h"
#include "views/cscan/cscan_pictures.h"

namespace {

/// What a cell counts as.
struct AreaValue {
    double Value;
    int Band;
};

class AmplitudeStatistics {
public:
    static constexpr bool AreaIsWholePolygon = false;
    explicit AmplitudeStatistics(const CScanData& data)
        : m_data(data), m_levels(data), m_weakest(std::min<int>(data.ShownCut(), LevelWeakest)) {}

    void Label(CScanArea& area) const {
        area.quantitySymbol = QStringLiteral("A");
        area.unitText = QStringLiteral("dB");
        for (int i = 0; i <= area.bandCount; ++i)
            area.bandLabels << QString::number(Decibels(double(i) / area.bandCount), 'f', 1);
    }
    std::optional<AreaValue> Of(CScanCell cell) const {
        int level = m_levels.Amplitude(cell);
        // A back wall that is lost is the worst finding of an attenuation scan, not a gap in it.
        if (level == LevelNoData && m_data.IsAttenuation())
            level = LevelWeakest;
        if (level > m_weakest)
            return {};
        return AreaValue{Decibels((level + 1) / 253.0), 20 * (level + 1) / 253};
    }

private:
    double Decibels(double part) const {
        return DecibelsOnScale(m_data.Colors, m_data.ShownColorMode(), part,
                               m_data.IsAttenuation());
    }
    const CScanData& m_data;
    PlanLevels m_levels;
    int m_weakest; ///< that keeps its colour
};

class DepthStatistics {
public:
    static constexpr bool AreaIsWholePolygon = true;
    explicit DepthStatistics(const CScanData& data)
        : m_data(data), m_grid(data.Grid()), m_levels(data),
          m_slice(data.View.Section.Mode == CScanSectionState::Kind::Slice) {}

    void Label(CScanArea& area) const {
        area.quantitySymbol = QStringLiteral("D");
        area.unitText = m_data.InInches() ? QStringLiteral("in") : QStringLiteral("mm");
        for (int i = 0; i <= area.bandCount; ++i) {
            const double depth =
                m_grid.DepthStart + double(i) * m_grid.DepthExtent / area.bandCount;
            area.bandLabels << QString::number(depth / m_data.UnitFactor(), 'f',
                                               m_data.InInches() ? 3 : 2);
        }
    }
    std::optional<AreaValue> Of(CScanCell cell) const {
        // Not from the volume: its levels follow the colours' limits, and may lack a weak echo.
        const std::optional<double> depth = m_data.Distance(cell);
        if (!depth || (m_slice && m_levels.Amplitude(cell) >= LevelNoData))
            return {};
        const double part = std::max(*depth - m_grid.DepthStart, 0.0) / m_grid.DepthExtent;
        return AreaValue{*depth / m_data.UnitFactor(), int(part * CScanArea::bandCount)};
    }

private:
    const CScanData& m_data;
    const CScanGrid& m_grid;
    const PlanLevels m_levels;
    const bool m_slice; ///< the plan shows only what has an echo in it
};

/// Gives the pixels that make the area.
template <class Statistics>
int64_t Count(const Statistics& statistics, const CScanAxis& length, const CScanAxis& width,
              const QPolygonF& polygon, CScanArea& area) {
    statistics.Label(area);
    std::vector<int> rows;
    for (int x = area.box.left(); x <= area.box.right(); ++x)
        rows.push_back(length.CellAt(length.ToMillimetres(x + 0.5)));
    int64_t inside = 0;
    double squares = 0;
    for (int y = area.box.top(); y <= area.box.bottom(); ++y) {
        const int column = width.CellAt(width.ToMillimetres(y + 0.5));
        for (int x = area.box.left(); x <= area.box.right(); ++x) {
            if (!polygon.containsPoint({x + 0.5, y + 0.5}, Qt::WindingFill))
                continue;
            ++inside;
            const auto value = statistics.Of({rows[size_t(x - area.box.left())], column});
            if (!value)
                continue;
            ++area.bandCounts[size_t(std::min(value->Band, area.bandCount - 1))];
            const double step = value->Value - area.meanValue;
            area.meanValue += step / ++area.pixelCount;
            squares += step * (value->Value - area.meanValue);
        }
    }
    area.meanSquareDeviation = squares / std::max(area.pixelCount, 1);
    return Statistics::AreaIsWholePolygon ? inside : area.pixelCount;
}

} // namespace

std::optional<CScanArea> ComputeAreaMeasurement(const CScanData& data, QSize plan,
                                                const QPolygon& polygon) {
    const CScanAxis length = data.Grid().LengthAxis(plan.width());
    const CScanAxis width = data.Grid().WidthAxis(plan.height());
    const QPolygonF outline(polygon); // its corners lie between the pixels
    CScanArea area;
    area.box = outline.boundingRect().toRect() & QRect({}, plan);
    const int64_t pixels = data.View.DistanceMap
                               ? Count(DepthStatistics(data), length, width, outline, area)
                               : Count(AmplitudeStatistics(data), length, width, outline, area);
    if (area.pixelCount < CScanArea::FewestPixels)
        return {};

    const double unit = data.UnitFactor();
    const QRectF box = area.box;
    area.horizontalFrom = length.ToMillimetres(box.left()) / unit;
    area.horizontalTo = length.ToMillimetres(box.right()) / unit;
    area.verticalFrom = width.ToMillimetres(box.top()) / unit;
    area.verticalTo = width.ToMillimetres(box.bottom()) / unit;
    area.inchUnits = data.InInches();
    area.area = double(pixels) * length.ToMillimetres(1) * width.ToMillimetres(1) /
                (area.inchUnits ? unit * unit : 100);
    area.areaText = QStringLiteral("S = %1 %2²")
                        .arg(QString::number(area.area, 'f', 2),
                             area.inchUnits ? QStringLiteral("in") : QStringLiteral("cm"));
    if (area.pixelCount < pixels)
        area.emptyText =
            LangText(Text::NoData) +
            QStringLiteral(": %1 %").arg(100 - 100.0 * area.pixelCount / double(pixels), 0, 'f', 1);
    return area;
}

bool SegmentsIntersect(const QLine& first, const QLine& second) {
    const auto parts = [](const QLine& line, const QLine& other) {
        const auto side = [&line](QPoint point) {
            const QPoint way = point - line.p1();
            const int64_t cross = int64_t(line.dx()) * way.y() - int64_t(line.dy()) * way.x();
            return (cross > 0) - (cross < 0);
        };
        return side(other.p1()) * side(other.p2()) < 0;
    };
    return parts(first, second) && parts(second, first);
}
