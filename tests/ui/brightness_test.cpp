#include "foundation/current.h"
#include "ui/brightness.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>

#include <gtest/gtest.h>

TEST(Brightness, SliderSetsTheDisplayAndCancelPutsItBack) {
    QTemporaryDir system;
    QDir(system.path()).mkdir(QStringLiteral("panel"));
    const auto value = [&](const char* name, const QByteArray& write = {}) {
        QFile file(system.filePath(QStringLiteral("panel/") + QLatin1String(name)));
        EXPECT_TRUE(file.open(write.isEmpty() ? QIODevice::ReadOnly : QIODevice::WriteOnly));
        return write.isEmpty() ? file.readAll().toInt() : int(file.write(write));
    };
    value("max_brightness", "200");
    value("brightness", "100\n");
    Backlight backlight(system.path());
    const Provide<Backlight> provide(backlight);
    ASSERT_EQ(backlight.LevelCount(), 10);

    KeyRouter keys(qApp);
    CDLG_BrightnessAdjuster dialog;
    dialog.show();
    auto* slider = dialog.findChild<CBrightnessSliderCtrl*>();
    QTest::keyClick(slider, Qt::Key_Left);
    EXPECT_EQ(value("brightness"), 100) << "the arrows set it only together with F10";
    slider->setValue(slider->maximum());
    EXPECT_EQ(value("brightness"), 200);
    QTest::mouseClick(dialog.FindControl(IDCANCEL), Qt::LeftButton);
    EXPECT_EQ(value("brightness"), 100);

    StepBrightness(false);
    EXPECT_EQ(value("brightness"), 80);
    for (int i = 0; i < 20; ++i)
        StepBrightness(false);
    EXPECT_EQ(value("brightness"), 20) << "the display never goes dark";
}
