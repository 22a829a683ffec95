#include "report/texts.h"
#include "tools/scan_palette.h"

#include <QSet>

#include <gtest/gtest.h>
#include <map>
#include <set>

TEST(ScanPalette, EveryPaletteHasItsColoursAtTheirLevels) {
    const struct {
        int palette;
        PaletteGradient gradient;
        std::map<int, QRgb> colors;
    } cases[] = {
        {PaletteLinearGrey,
         {3, 1, 2},
         {{0, 0},
          {1, 0x7f7f7f},
          {2, 0x7f7f7f},
          {3, 0xffffff},
          {252, 0xffffff},
          {253, 0xeaeaea},
          {254, 0xffffff},
          {255, 0}}},
        {PaletteInverseGrey, {3, 1, 1}, {{0, 0xffffff}, {1, 0x7f7f7f}, {2, 0}}},
        {PaletteRedYellow, {5, 2, 1}, {{1, 0xff0000}, {2, 0xff3f00}, {5, 0xffff00}}},
        {PaletteYellowRed, {5, 2, 1}, {{1, 0xffff00}, {2, 0xffbf00}, {5, 0xff0000}}},
        {PaletteRainbow, {5, 1, 1}, {{0, 0}, {1, 0xff}, {2, 0xff00}, {3, 0xff0000}, {4, 0xffffff}}},
        {PaletteRainbow, {2, 9, 1}, {{8, 0}, {9, 0xffffff}}},
        {PaletteRainbow, {}, {{1, 0x05}, {42, 0xf9}, {43, 0xff}, {86, 0xffff}, {128, 0xff00}}},
        {PaletteRainbowReverse, {}, {{43, 0xff0000}, {86, 0xffff00}, {212, 0xff}}},
        {PaletteRainbow, {255, 253, 253}, {{252, 0}, {253, 0xeaeaea}}},
        {PaletteBands,
         {2, 9, 9},
         {{19, 0}, {20, 0x80}, {233, 0xffff}, {234, 0xffff00}, {253, 0xffffff}}},
    };
    for (const auto& [palette, gradient, colors] : cases) {
        const ColorTable table = ScanColorTable(palette, gradient);
        ASSERT_EQ(table.size(), 256);
        for (const auto& [level, color] : colors)
            EXPECT_EQ(table[level], color | 0xff000000) << palette << " at " << level;
    }
}

TEST(ScanPalette, NumbersOfFilesStay) {
    const char* const palettes[] = {"Rainbow",    "Rainbow Inverted",   "Grayscale",
                                    "Thermal",    "Grayscale Inverted", "Thermal Inverted",
                                    "Color Bands"};
    const Texts texts;
    const QStringList names = ColoringNames(ScanPaletteCount);
    for (int number = 0; number < std::ssize(palettes); ++number)
        EXPECT_EQ(names[number], palettes[number]) << number;
}

TEST(ScanPalette, NoneIsForgotten) {
    std::set<ColorTable> tables;
    for (int palette = 0; palette < ScanPaletteCount; ++palette) {
        EXPECT_TRUE(tables.insert(ScanColorTable(palette, {})).second) << palette;
        CColorRepresentation colors, chosen;
        chosen.ColorPaletteNum = palette;
        colors.CopyFrom(chosen); // as it comes from a file or the settings store
        EXPECT_EQ(colors.ColorPaletteNum, palette);
    }
    const Texts texts;
    const QStringList names = ColoringNames(ScanPaletteCount);
    EXPECT_EQ(QSet(names.begin(), names.end()).size(), ScanPaletteCount + 1);
    EXPECT_FALSE(names.contains(QString()));
}

TEST(ScanPalette, TheFilterNeverCutsThroughAColour) {
    const ColorTable whole = ScanColorTable(PaletteRainbow, {255, 1, 3});
    ColorTable table = whole;
    EXPECT_EQ(ApplyFilterCut(table, NoFilterCut), NoFilterCut);
    EXPECT_EQ(table, whole);
    EXPECT_EQ(ApplyFilterCut(table, 10), 12);
    EXPECT_EQ(table.first(13), whole.first(13));
    EXPECT_EQ(table.sliced(13, 241), ColorTable(241, qRgb(234, 234, 234)));
}

TEST(ScanPalette, AScaleThatIsTheWrongWayRoundFiltersNothing) {
    CColorRepresentation colors;
    std::swap(colors.MinDB, colors.MaxDB);
    const float everything = AmplitudeAtCut({}, ColorMode::Linear, NoFilterCut);
    EXPECT_EQ(CutAtAmplitude(colors, ColorMode::Linear, everything), NoFilterCut);
}
