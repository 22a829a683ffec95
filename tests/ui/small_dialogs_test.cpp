#include "platform/station.h"
#include "ui/buttons.h"
#include "ui/dyn_menu.h"
#include "ui/gray_cover.h"
#include "ui/meas_dialog.h"
#include "ui/selection_dialog.h"

#include <QSignalSpy>
#include <QTest>
#include <QTimer>

#include <gtest/gtest.h>

TEST(SelectionDialog, StaysOpenUntilItsOwnerEndsIt) {
    QWidget window;
    window.resize(400, 300);
    window.show();
    CDLG_DynamicSelection dialog(&window);
    dialog.SetupButtons(
        {{QStringLiteral("Move"), 7}, {QStringLiteral("Type"), 8}, {QStringLiteral("Cancel"), 9}});
    QSignalSpy chosen(&dialog, &CDLG_DynamicSelection::Chosen);
    dialog.Create();
    const auto buttons = dialog.findChildren<CSmallButton*>();
    ASSERT_EQ(buttons.size(), 3);
    QTest::mouseClick(buttons[2], Qt::LeftButton);
    ASSERT_EQ(chosen.count(), 1);
    EXPECT_EQ(chosen[0], QList<QVariant>({9, 2}));
    EXPECT_TRUE(dialog.isVisible());
    KeyRouter router(qApp);
    QTest::keyClick(&dialog, Qt::Key_F2);
    EXPECT_TRUE(dialog.isVisible());
    QTest::keyClick(&dialog, Qt::Key_Escape);
    EXPECT_FALSE(dialog.isVisible());
    EXPECT_EQ(dialog.result(), IDCANCEL);
}

TEST(GrayCover, DimsTheWindowWhileTheDialogRuns) {
    QWidget window;
    window.setStyleSheet(QStringLiteral("background: white"));
    window.resize(400, 300);
    window.show();
    CDLG_DynamicSelection dialog;
    const auto brightness = [&] { return window.grab().toImage().pixelColor(200, 20).lightness(); };
    int dimmed = 0;
    QTimer::singleShot(0, &dialog, [&] {
        dimmed = brightness();
        EXPECT_EQ(dialog.parentWidget(), &window);
        dialog.EndDialog(42);
    });
    EXPECT_EQ(DoModalOverGrayCover(&window, dialog), 42);
    EXPECT_EQ(dimmed, 165);
    EXPECT_EQ(brightness(), 255);
}

TEST(MeasurementPopup, ButtonsAndResults) {
    for (const int printers : {0, 1}) {
        CurrentStation().LocalPrinters = printers;
        for (const auto& [id, result] : {std::pair(1000, 801), {1001, 229}, {IDOK, 0}}) {
            CMeasDlg popup;
            popup.Target = {100, 100, 200, 100};
            popup.Create();
            EXPECT_EQ(popup.geometry().center(), popup.Target.center());
            QWidget* button = popup.FindControl(id);
            EXPECT_EQ(button->isVisible(), id != 1000 || printers > 0);
            if (!button->isVisible())
                continue;
            QTest::mouseClick(button, Qt::LeftButton);
            EXPECT_EQ(popup.result(), result);
        }
    }
    CurrentStation() = {};
}

TEST(SelectorStrip, TellsANewSelectionOnly) {
    CDynMenu strip;
    strip.resize(100, 30);
    strip.SetItems({QStringLiteral("A"), QStringLiteral("B"), QStringLiteral("C")});
    strip.show();
    QSignalSpy changes(&strip, &CDynMenu::SelChanged);
    for (const int x : {10, 34, 65, 99}) // the last item takes what is left over
        QTest::mouseClick(&strip, Qt::LeftButton, {}, {x, 15});
    ASSERT_EQ(changes.count(), 2);
    EXPECT_EQ(changes[0][0], 1);
    EXPECT_EQ(strip.Selected(), 2);
    strip.SetSelected(0);
    EXPECT_EQ(changes.count(), 2);
    QTest::keyClick(&strip, Qt::Key_Right); // belongs to the screen
    EXPECT_EQ(strip.Selected(), 0);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&strip));
    strip.clearFocus();
    strip.setFocus(Qt::TabFocusReason);
    QTest::keyClick(&strip, Qt::Key_Right);
    EXPECT_EQ(strip.Selected(), 1);
    EXPECT_EQ(changes.count(), 3);
}
