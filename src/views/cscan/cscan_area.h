#pragma once

#include <QImage>
#include <QPolygon>
#include <QStringList>

#include <array>
#include <optional>

class CScanData;

/// What lies inside a polygon on the plan view, in the scan's unit.
struct CScanArea {
    static constexpr int bandCount = 20, labelStep = 4;
    static constexpr int FewestPixels = 100;

    std::array<int, bandCount> bandCounts{};
    QStringList bandLabels; ///< one more than there are bands
    QString quantitySymbol; ///< "A" or "D"
    QString unitText;       ///< "dB", "mm" or "in"
    double meanValue = 0, meanSquareDeviation = 0;
    int pixelCount = 0; ///< those that have a value
    /// The box around it, as the axes count: from is the left (unless flipped) and the top.
    double horizontalFrom = 0, horizontalTo = 0, verticalFrom = 0, verticalTo = 0;
    bool inchUnits = false;
    double area = 0; ///< square centimetres or square inches
    QString areaText;
    QString emptyText; ///< how much of it has no value, where a part has none
    QRect box;         ///< in the pixels that the polygon was given in

    // The control adds these.
    QImage polygonImage; ///< of the box, hatched outside the polygon; never mirrored
    QImage scanSnapshot;
    QString filePath;
    QStringList changes; ///< of the evaluation since the recording
    bool flipped = false;
};

/// Of a polygon on the whole plan, unflipped and `plan` pixels large. An amplitude picture's area
/// is that of the echoes which the cut leaves; a distance picture's that of the whole polygon.
/// Nothing when fewer than FewestPixels have a value.
std::optional<CScanArea> ComputeAreaMeasurement(const CScanData& data, QSize plan,
                                                const QPolygon& polygon);

/// Lines that only touch do not cross.
bool SegmentsIntersect(const QLine& first, const QLine& second);
