#include "model/preferences.h"
#include "ui/ruler.h"
#include "ui/theme.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {
struct Ruler : CCTL_LengthRuler {
    Ruler(const QSize& size, const RulerScale& scale) {
        resize(size);
        SetSampleText(QStringLiteral("100"));
        SetScale(scale);
    }
    using CCTL_LengthRuler::FormatLabel;
};

/// Where ticks cross the line that lies `across` pixels from the ticks' edge.
std::vector<int> Ticks(const QPixmap& picture, int across, QRgb color, bool vertical = false) {
    const QImage image = picture.toImage();
    std::vector<int> places;
    for (int i = 0; i < (vertical ? image.height() : image.width()); ++i) {
        const QPoint point =
            vertical ? QPoint(image.width() - across, i) : QPoint(i, image.height() - across);
        if (image.pixel(point) == color)
            places.push_back(i);
    }
    return places;
}

const RulerScale Scale = {.MajorStep = 20, .Subdivisions = 5, .Length = 150};
} // namespace

TEST(Ruler, TicksStandAtTheirValues) {
    const QRgb ink = ThemeColor(ThemeScale).rgb();
    Ruler ruler({300, 30}, Scale);
    const auto large = [&] { return Ticks(ruler.DrawToBitmap(), 12, ink); };
    EXPECT_THAT(large(), ElementsAre(0, 40, 80, 120, 160, 200, 240, 280));
    const std::vector<int> all = Ticks(ruler.DrawToBitmap(), 2, ink);
    ASSERT_EQ(all.size(), 38u);
    EXPECT_EQ(all[1], 8);

    ruler.Start = 5;
    EXPECT_THAT(large(), ElementsAre(30, 70, 110, 150, 190, 230, 270));
    ruler.Start = 0;
    RulerScale reversed = Scale;
    reversed.Reversed = true;
    ruler.SetScale(reversed);
    EXPECT_THAT(large(), ElementsAre(19, 59, 99, 139, 179, 219, 259, 299));

    RulerScale vertical = Scale;
    vertical.Direction = Qt::Vertical;
    Ruler upright({50, 300}, vertical);
    EXPECT_THAT(Ticks(upright.DrawToBitmap(), 20, ink, true),
                ElementsAre(0, 40, 80, 120, 160, 200, 240, 280));
}

TEST(Ruler, NoLabelRunsIntoTheNextOneAlsoAtTheEnds) {
    Ruler ruler({300, 30}, Scale);
    ruler.SetSampleText(QStringLiteral("1000"));
    const QRgb paper = ThemeColor(ThemeBackground).rgb();
    for (int start = 12700; start < 12720; ++start) {
        ruler.Start = float(start);
        const QImage image = ruler.DrawToBitmap().toImage();
        const auto isFree = [&](int x) {
            for (int y = 0; y < 14; ++y)
                if (image.pixel(x, y) != paper)
                    return false;
            return true;
        };
        const int tick = 2 * (12720 - start); // the first one behind the start, or the second
        for (int middle = tick % 40 + 20; middle < 300; middle += 40)
            EXPECT_TRUE(isFree(middle)) << start << ": " << middle;
        EXPECT_FALSE(isFree(tick + 80) && isFree(tick + 79) && isFree(tick + 78)) << "a digit";
    }
}

TEST(Ruler, AnUprightOneSaysWhereItBegins) {
    RulerScale upright = Scale;
    upright.Direction = Qt::Vertical;
    for (const int step : {22, 26, 40}) {
        const QPixmap ruler = Ruler({60, step * 15 / 2}, upright).DrawToBitmap();
        QImage paper = ruler.copy(0, 0, 25, step / 2).toImage();
        const QImage begin = paper;
        paper.fill(ThemeColor(ThemeBackground));
        EXPECT_NE(begin, paper) << step;
    }
}

TEST(Ruler, KeepsItsScaleWhenGivenNone) {
    Ruler ruler({300, 30}, Scale);
    ruler.SetScale({.MajorStep = 20, .Subdivisions = 0, .Length = 150});
    ruler.SetScale({});
    EXPECT_FLOAT_EQ(ruler.UnitsPerPixel(), 0.5f);
}

TEST(Ruler, DrawsAnyRangeForAReport) {
    Ruler ruler({300, 30}, Scale);
    ruler.Start = 77; // the range counts from the value 0
    const QPixmap range = ruler.DrawRangeToBitmap(100, 40);
    EXPECT_EQ(range.size(), QSize(60, 30));
    EXPECT_THAT(Ticks(range, 12, ThemeColor(ThemeScale).rgb()), ElementsAre(0, 40));
}

TEST(Ruler, MarkerShowsAPlaceInTheVisibleRange) {
    Ruler ruler({300, 30}, Scale);
    ruler.Start = 10;
    const std::pair<float, std::vector<int>> table[] = {
        {10, {0}}, {35.5f, {51}}, {9, {}}, {161, {}}};
    for (const auto& [position, places] : table) {
        ruler.Marker = position;
        EXPECT_EQ(Ticks(ruler.DrawToBitmap(), 1, qRgb(255, 0, 0)), places) << position;
    }
}

TEST(Ruler, LabelsAreInTheOperatorsUnit) {
    CAppPreferences& preferences = GetAppPreferences();
    const Ruler ruler({300, 30}, Scale);
    EXPECT_EQ(ruler.FormatLabel(127.6), QStringLiteral("120"));
    EXPECT_EQ(ruler.FormatLabel(9.6), QStringLiteral("10"));
    preferences.MeasUnit = LengthUnit::Inches;
    EXPECT_EQ(ruler.FormatLabel(1.25), QStringLiteral("1.30"));
    EXPECT_EQ(ruler.FormatLabel(0.04), QStringLiteral("0.00"));
    preferences.MeasUnit = LengthUnit::Millimetres;
}
