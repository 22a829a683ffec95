#include "report/texts.h"
#include "ui/buttons.h"
#include "ui/num_pad.h"

#include <QLineEdit>
#include <QTest>

#include <gtest/gtest.h>

namespace {

struct Pad : CDLG_NumPad {
    Pad(double value, int decimals) {
        Value = value;
        SetDecimals(decimals);
        Create();
    }
    QLineEdit& Display() { return *findChild<QLineEdit*>(); }
    /// Touches the keys with these labels, one character each.
    void Touch(const char* keys) {
        for (; *keys; ++keys) {
            const QString label = *keys == '-'   ? QStringLiteral("( - )")
                                  : *keys == '<' ? QString()
                                                 : QString(QLatin1Char(*keys));
            for (CSmallButton* button : findChildren<CSmallButton*>())
                if (button->text() == label)
                    QTest::mouseClick(button, Qt::LeftButton);
        }
    }
};

} // namespace

TEST(NumPad, KeysEditTheFormattedNumberAtTheCaret) {
    struct Case {
        int caret; ///< -1: everything is selected, as when the keypad opens
        const char* keys;
        const char* shown;
    };
    const Case cases[] = {
        {3, "3", "12.35"},    {4, "7", "12.57"},      {5, "3", "12.50"},   {5, "9", "12.51"},
        {2, "<", "0.00"},     {0, "-", "-12.50"},     {0, "--", "12.50"},  {2, "4", "124.50"},
        {-1, "57", "57.00"},  {-1, "57.25", "57.25"}, {-1, "-5", "-5.00"}, {-1, ".5", "0.50"},
        {-1, "<31", "31.00"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.keys);
        Pad pad(12.5, 2);
        EXPECT_EQ(pad.Display().text(), QStringLiteral("12.50"));
        if (c.caret >= 0)
            pad.Display().setCursorPosition(c.caret);
        pad.Touch(c.keys);
        EXPECT_EQ(pad.Display().text(), QLatin1String(c.shown));
    }
}

TEST(NumPad, WhatIsTypedIsWhatIsMeant) {
    struct Case {
        double before;
        int decimals;
        const char* keys;
        const char* shown;
    };
    const Case cases[] = {
        {10, 0, "9.5", "10"},       {10, 0, "250.5", "251"},    {10, 0, "250.49", "250"},
        {10, 0, "250.", "250."},    {10, 0, "0.4", "0"},        {10, 1, "9.5", "9.5"},
        {10, 1, "114.35", "114.4"}, {0, 2, "12.4999", "12.50"}, {-30, 0, "-20", "-20"},
        {30, 0, "-20", "-20"},      {0, 0, "12-5", "-125"},     {0, 1, "1.2-5", "-1.3"},
        {-30, 0, "20", "20"},       {-30, 0, "--5", "5"},       {30, 0, "--", "30"},
        {0, 1, "-2.4", "-2.4"},     {0, 1, "-0.4", "-0.4"},     {0, 2, "--5", "5.00"},
        {0, 1, "3..5", "3.5"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.keys);
        Pad pad(c.before, c.decimals);
        QTest::keyClicks(&pad.Display(), QLatin1String(c.keys));
        EXPECT_EQ(pad.Display().text().toStdString(), c.shown);
        QTest::mouseClick(pad.FindControl(1260), Qt::LeftButton);
        EXPECT_EQ(pad.Value, QString(QLatin1String(c.shown)).toDouble());
    }
}

TEST(NumPad, NamesTheLimitInPlaceOfTakingAnotherNumber) {
    const Texts texts;
    KeyRouter router(qApp);
    CDLG_NumPad pad;
    pad.Value = 140.04;
    pad.SetDecimals(1);
    pad.SetLimits(140.04, 800.04, QStringLiteral(" mm"));
    pad.Create();
    const auto enter = [&](const char* keys) {
        auto& display = *pad.findChild<QLineEdit*>();
        QTest::keyClicks(&display, QLatin1String(keys));
        QTest::keyClick(&display, Qt::Key_Return);
        return display.accessibleDescription();
    };
    EXPECT_TRUE(enter("114").contains(QStringLiteral("140.1 mm")));
    EXPECT_TRUE(enter("801").contains(QStringLiteral("800 mm")));
    EXPECT_TRUE(pad.isVisible()) << "it waits for another number";
    enter("140.1");
    EXPECT_EQ(pad.result(), IDOK);
    EXPECT_EQ(pad.Value, 140.1);

    CDLG_NumPad unchanged;
    unchanged.Value = 80 / 25.4;
    unchanged.Create();
    QTest::keyClick(&unchanged, Qt::Key_Return);
    EXPECT_EQ(unchanged.Value, 80 / 25.4) << "not what the display has rounded";

    for (const auto& [keys, value] : {std::pair(".", 30.0), {"..", 30}, {".5", 0.5}, {"0.", 0}}) {
        CDLG_NumPad slip;
        slip.Value = 30;
        slip.SetDecimals(1);
        slip.Create();
        QTest::keyClicks(slip.findChild<QLineEdit*>(), QLatin1String(keys));
        QTest::keyClick(&slip, Qt::Key_Return);
        EXPECT_EQ(slip.Value, value) << keys;
    }
}

TEST(NumPad, DecimalsAreLimited) {
    const std::pair<int, const char*> table[] = {
        {-1, "12"}, {0, "12"}, {4, "12.2500"}, {7, "12.2500"}};
    for (const auto& [decimals, shown] : table) {
        Pad pad(12.25, decimals);
        EXPECT_EQ(pad.Display().text(), QLatin1String(shown));
        pad.Touch(".");
        EXPECT_EQ(pad.Display().text().contains(u'.'), decimals > 0);
    }
}

TEST(NumPad, WorksWithTheKeyboardToo) {
    KeyRouter router(qApp);
    Pad pad(0, 1);
    QTest::keyClicks(&pad.Display(), QStringLiteral("7,5"));
    QTest::keyClick(&pad.Display(), Qt::Key_Return);
    EXPECT_EQ(pad.result(), IDOK);
    EXPECT_EQ(pad.Value, 7.5);
    for (const auto& [sign, meant] : {std::pair(u'٫', '.'), {u'،', '.'}, {u'−', '-'}})
        EXPECT_EQ(CDLG_NumPad::CharacterOf({QEvent::KeyPress, sign, {}}), meant) << int(sign);

    Pad corrected(12, 1);
    QTest::keyClicks(&corrected.Display(), QStringLiteral("99"));
    QTest::keyClick(&corrected.Display(), Qt::Key_Backspace);
    QTest::keyClicks(&corrected.Display(), QStringLiteral("4"));
    EXPECT_EQ(corrected.Display().text(), QStringLiteral("4.0"));

    Pad cancelled(3, 1);
    QTest::keyClick(&cancelled, Qt::Key_Escape);
    EXPECT_EQ(cancelled.result(), IDCANCEL);
    EXPECT_EQ(cancelled.Value, 3);
}
