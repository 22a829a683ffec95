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
