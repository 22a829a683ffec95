#include "foundation/current.h"
#include "platform/settings_store.h"
#include "support/byte_writer.h"
#include "tools/color_representation.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

QByteArray Block(const QString& className, float minimum, float maximum, int palette) {
    ByteWriter out;
    out.Frame([&] {
        out.Header(className, 1).Put(300).Put(-1).Put(254).Put(minimum).Put(maximum);
        out.Put(7).Put(8).Put(9).Put(-60.0f).Put(50.0f).Put(palette);
    });
    return out.Bytes;
}

TEST(ColorRepresentation, ValuesFromFilesAreTakenToTheirLimits) {
    CColorRepresentation colors;
    colors.ColorPaletteNum = 3;
    FileReader other(Block(QStringLiteral("CSomething"), 1, 1, 1));
    EXPECT_FALSE(colors.Read(other));
    EXPECT_EQ(other.BytesLeft(), 0);
    FileReader file(Block(QStringLiteral("CColorRepresentation"), 0, 2, 7));
    EXPECT_TRUE(colors.Read(file));
    EXPECT_EQ(colors.NumOfColors, 255);
    EXPECT_EQ(colors.OriginColor, 0);
    EXPECT_EQ(colors.Interval, 253);
    EXPECT_EQ(colors.MinDB, 0.01F);
    EXPECT_EQ(colors.MaxDB, 1.3F);
    EXPECT_EQ(colors.IntervalDAC, 9);
    EXPECT_EQ(colors.MinDBDAC, -40);
    EXPECT_EQ(colors.MaxDBDAC, 42);
    EXPECT_EQ(colors.ColorPaletteNum, 3);

    FileWriter written;
    colors.Write(written);
    ASSERT_EQ(written.Bytes().size(), 130);
    FileReader again(written.Bytes());
    CColorRepresentation read;
    EXPECT_TRUE(read.Read(again));
    EXPECT_EQ(read.IntervalDAC, 9);
    EXPECT_EQ(read.ColorPaletteNum, 3);
}

TEST(ColorRepresentation, EachViewKeepsItsOwn) {
    const QTemporaryDir folder;
    SettingsStore store(folder.filePath(QStringLiteral("settings")));
    const Provide<SettingsStore> provide(store);
    CColorRepresentation colors;
    colors.MinDBDAC = -12.5F;
    colors.ColorPaletteNum = 6;
    colors.SaveToRegistry(QStringLiteral("CScanXY"));
    CColorRepresentation loaded;
    EXPECT_TRUE(loaded.LoadFromRegistry(QStringLiteral("CScanXY")));
    EXPECT_EQ(loaded.MinDBDAC, -12.5F);
    EXPECT_EQ(loaded.ColorPaletteNum, 6);
    EXPECT_FALSE(loaded.LoadFromRegistry(QStringLiteral("CScanFloorMap")));
    EXPECT_EQ(loaded.ColorPaletteNum, 0);
}

} // namespace
