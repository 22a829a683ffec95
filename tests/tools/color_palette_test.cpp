#include "ascan/ascan_colors.h"
#include "tools/color_palette.h"

#include <QSignalSpy>
#include <QTest>

#include <gtest/gtest.h>

TEST(ColorPalette, ATapPicksTheSwatchThatIsShownThere) {
    CCTL_ColorPalette palette;
    palette.resize(150, 150);
    palette.SetSchemeColors(AScanTemplate);
    const QSignalSpy picked(&palette, &CCTL_ColorPalette::Picked);

    const QPoint secondRowLeft(30, 75);
    EXPECT_EQ(palette.grab().toImage().pixelColor(secondRowLeft), QColor(153, 102, 255));
    QTest::mouseClick(&palette, Qt::LeftButton, {}, secondRowLeft);
    QTest::mouseClick(&palette, Qt::LeftButton, {}, {75, 20}); // between two
    EXPECT_EQ(QList<QVariantList>(picked), (QList<QVariantList>{{2}, {2}}));
}
