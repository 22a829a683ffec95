#include "views/cscan/volume/volume_labels.h"

#include <QFontMetrics>

#include <gtest/gtest.h>

namespace {

constexpr CScanGrid VoxelGrid{.Rows = 10,
                              .Columns = 6,
                              .Slices = 20,
                              .RowSize = 2,
                              .ColumnSize = 2,
                              .DepthStep = 0.1F,
                              .LengthExtent = 19,
                              .WidthExtent = 12,
                              .DepthExtent = 2};

/// How many faces look to each side.
std::array<int, 6> SidesOf(const VolumeFaces& faces) {
    std::array<int, 6> sides{};
    for (const std::vector<VoxelFace>& column : faces.OfColumn)
        for (const VoxelFace& face : column)
            ++sides[face.Side];
    return sides;
}

TEST(VolumeFaces, OnlyTheSurfaceIsBuiltAndASegmentIsClosed) {
    CScanVolume volume(VoxelGrid);
    volume.Clear();
    const VolumeRange whole = VolumeRange::Whole(VoxelGrid);
    EXPECT_EQ(BuildVolumeFaces(volume, whole)->Count(), 0U);
    // A block of 4 rows, 3 columns and 2 slices, and a speck in the last corner.
    for (int row = 2; row < 6; ++row)
        for (int column = 1; column < 4; ++column)
            for (const int slice : {7, 8})
                volume.PutLevel({row, column}, slice, 252);
    volume.PutLevel({9, 5}, 19, 40);

    EXPECT_EQ(SidesOf(*BuildVolumeFaces(volume, whole)), (std::array{7, 7, 9, 9, 13, 13}));
    EXPECT_EQ(SidesOf(*BuildVolumeFaces(volume, {3, 5, 2, 3})), (std::array{2, 2, 4, 4, 2, 2}));
    const VoxelFace speck = BuildVolumeFaces(volume, {7, 10, 4, 6})->OfColumn.at(1).at(0);
    EXPECT_EQ((std::array<int, 4>{speck.Row, speck.Column, speck.Slice, speck.Level}),
              (std::array{2, 1, 19, 40}));
    EXPECT_FALSE(BuildVolumeFaces(volume, whole, 57));
    EXPECT_EQ(DepthColorIndex(19, 20), 252);
    EXPECT_EQ(DepthColorIndex(0, 1), 0);
}

TEST(VolumeFaces, APickedSegmentIsNeverEmptyNorBesideTheGrid) {
    EXPECT_EQ(VolumeRange::Of(VoxelGrid, {9, 2.9F, -5, 99}), (VolumeRange{1, 5, 0, 6}));
    EXPECT_EQ(VolumeRange::Of(VoxelGrid, {4, 4, 12, 12}), (VolumeRange{2, 3, 5, 6}));
}

TEST(VolumeCamera, TheBoxLiesAsThePlanShowsItAndIsNeverCut) {
    const QVector3D box(100, 100, 10);
    const QSize view(780, 455);
    const auto pixel = [&](const VolumeCamera& camera, QVector3D place) {
        return *camera.PixelOf(place, box, view);
    };
    const QPointF middle = pixel({}, box / 2);
    EXPECT_GT(pixel({}, {90, 50, 5}).x(), middle.x() + 50);
    EXPECT_LT(pixel({.Flipped = true}, {90, 50, 5}).x(), middle.x() - 50);
    EXPECT_EQ(pixel({.Flipped = true}, {50, 90, 9}), pixel({}, {50, 90, 9}));
    EXPECT_GT(pixel({}, {50, 90, 5}).y(), middle.y() + 50);
    EXPECT_GT(pixel({}, {50, 50, 10}).y(), middle.y() + 5);
    EXPECT_TRUE(QRectF({}, view).contains(pixel({}, box)));
    const QPointF panned = pixel(VolumeCamera().Panned(0.1F, 0.1F), box / 2) - middle;
    EXPECT_TRUE(panned.x() > 0 && panned.y() < 0);

    for (const float zoom : {0.25F, 1.0F})
        for (int angle = 0; angle < 360; angle += 15)
            for (const QVector3D& corner : {QVector3D(), box, QVector3D(100, 0, 10)})
                EXPECT_LT(std::abs(VolumeCamera{zoom, 2 * angle, angle, 1, -1}
                                       .Matrix(box, view)
                                       .map(corner)
                                       .z()),
                          1);
}

TEST(VolumeCamera, TheFirstViewHoldsAllLabelsOfAnyBox) {
    const QSize view(780, 455);
    for (const QSize cells : {QSize(50, 30), {260, 270}, {20, 100}, {150, 12}, {2, 2}}) {
        CScanGrid grid = VoxelGrid;
        grid.DepthExtent = 11;
        const VolumeFaces faces{grid, {0, cells.width(), 0, cells.height()}, {}};
        for (const auto& label : DimensionLabels(faces, false, {}, view, QFontMetrics(QFont())))
            EXPECT_TRUE(QRectF({}, view).contains(label.Place)) << cells.width();
    }
}

TEST(VolumeCamera, LabelsTellTheRangeInItsUnitAndStandApart) {
    const VolumeFaces faces{VoxelGrid, {2, 10, 0, 3}, {}};
    for (const int polar : {0, 45, 90}) {
        const auto labels = DimensionLabels(faces, true, {.Zoom = 1, .Polar = polar}, {780, 455},
                                            QFontMetrics(QFont()));
        QStringList texts;
        for (const DimensionLabel& label : labels) {
            texts << label.Text;
            for (const DimensionLabel& other : labels)
                EXPECT_TRUE(&label == &other || !label.Place.intersects(other.Place));
        }
        EXPECT_EQ(texts.join(u' ').toStdString(), "0.16 0.75 0.00 0.24 0.000 0.079");
    }
}

} // namespace
