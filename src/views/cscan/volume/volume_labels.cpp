#include "views/cscan/volume/volume_labels.h"

#include "foundation/inch.h"

#include <QFontMetrics>
#include <QVector2D>

QVector3D BoxOf(const VolumeFaces& faces) {
    const VolumeRange& range = faces.Range;
    return {float(range.EndRow - range.FirstRow) * faces.Grid.RowSize,
            float(range.EndColumn - range.FirstColumn) * faces.Grid.ColumnSize,
            faces.Grid.DepthExtent};
}

std::vector<DimensionLabel> DimensionLabels(const VolumeFaces& faces, bool inches,
                                            const VolumeCamera& camera, const QSize& view,
                                            const QFontMetrics& metrics) {
    const CScanGrid& grid = faces.Grid;
    const VolumeRange& range = faces.Range;
    const auto length = [&](int row) {
        return std::min(float(row) * grid.RowSize, grid.LengthExtent);
    };
    const auto width = [&](int column) {
        return std::min(float(column) * grid.ColumnSize, grid.WidthExtent);
    };
    constexpr int Position = 2, Depth = 3; // decimals of an inch
    const struct {
        float Value;
        QVector3D Corner, Outwards;
        int Decimals = Position;
    } marks[] = {
        {length(range.FirstRow), {0, 0, 0}, {0, -1, 0}},
        {length(range.EndRow), {1, 0, 0}, {0, -1, 0}},
        {width(range.FirstColumn), {0, 0, 0}, {-1, 0, 0}},
        {width(range.EndColumn), {0, 1, 0}, {-1, 0, 0}},
        {grid.DepthStart, {1, 1, 0}, {1, 0, 0}, Depth},
        {grid.DepthEnd(), {1, 1, 1}, {1, 0, 0}, Depth},
    };

    const QVector3D box = BoxOf(faces);
    std::vector<DimensionLabel> labels;
    for (const auto& [value, corner, outwards, decimals] : marks) {
        const auto at = camera.PixelOf(corner * box, box, view);
        const auto beside = camera.PixelOf(corner * box + outwards * box.length() / 50, box, view);
        if (!at || !beside)
            continue;
        const QString text =
            inches ? QString::number(double(value) / MillimetresPerInch, 'f', decimals)
                   : QString::number(double(value), 'f', 1);
        QRectF place({}, metrics.size(0, text) + QSize(4, 0));
        const QPointF away = QVector2D(*beside - *at).normalized().toPointF();
        place.moveCenter(
            *at + QPointF(away.x() * (place.width() / 2 + 5), away.y() * (place.height() / 2 + 5)));
        const auto covers = [&place](const DimensionLabel& other) {
            return other.Place.intersects(place);
        };
        while (std::ranges::any_of(labels, covers))
            place.translate(0, 2);
        labels.push_back({text, place});
    }
    return labels;
}
