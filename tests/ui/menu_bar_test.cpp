#include "foundation/text.h"
#include "ui/menu_bar.h"

#include <QMenu>
#include <QSignalSpy>
#include <QTest>

#include <gtest/gtest.h>

namespace {

enum { File = 1, View, Open, Print, Colors, Grayscale };

struct TestMenuBar : CMyMenuBar {
    TestMenuBar() {
        SetMenu({{Text::NoText, File, {{Text::NoText, Open}, {}, {Text::NoText, Print}}},
                 {Text::NoText, View, {{Text::NoText, Colors, {{Text::NoText, Grayscale}}}}}});
        for (const auto& [id, text] : {std::pair(File, "File"),
                                       {View, "View"},
                                       {Open, "Open"},
                                       {Print, "Print"},
                                       {Colors, "Colors"},
                                       {Grayscale, "Gray"}})
            SetItemText(id, QString::fromLatin1(text));
        resize(400, sizeHint().height());
        show();
    }
    QMenu* Opened() const { return qobject_cast<QMenu*>(QApplication::activePopupWidget()); }
};

void Click(QWidget* widget, const QRect& item, Qt::MouseButton button = Qt::LeftButton) {
    QTest::mouseMove(widget, item.center());
    QTest::mouseClick(widget, button, {}, item.center());
}

} // namespace

TEST(MenuBar, ChoosingAnEntryGivesItsCommandOnce) {
    TestMenuBar bar;
    QSignalSpy commands(&bar, &CMyMenuBar::Command);
    Click(&bar, bar.actionGeometry(bar.actions()[0]));
    QMenu* list = bar.Opened();
    ASSERT_TRUE(list);
    Click(list, list->actionGeometry(list->actions()[1])); // a separator does nothing
    EXPECT_EQ(bar.Opened(), list);
    Click(list, list->actionGeometry(list->actions()[2]));
    ASSERT_EQ(commands.count(), 1);
    EXPECT_EQ(commands[0][0].toInt(), Print);
    EXPECT_FALSE(bar.Opened());
}

TEST(MenuBar, EitherButtonOpensAList) {
    TestMenuBar bar;
    Click(&bar, bar.actionGeometry(bar.actions()[1]), Qt::RightButton);
    ASSERT_TRUE(bar.Opened());
    EXPECT_EQ(bar.Opened(), bar.actions()[1]->menu());
}

TEST(MenuBar, DisabledAndHiddenEntries) {
    TestMenuBar bar;
    bar.EnableItem(File, false);
    Click(&bar, bar.actionGeometry(bar.actions()[0]));
    EXPECT_FALSE(bar.Opened());

    const int left = bar.actionGeometry(bar.actions()[1]).left();
    bar.ShowItem(File, false);
    EXPECT_LT(bar.actionGeometry(bar.actions()[1]).left(), left) << "hidden entries take no space";
    bar.ShowItem(File, true);
    EXPECT_EQ(bar.actionGeometry(bar.actions()[1]).left(), left);
    bar.EnableItem(77, true); // not in this menu
}

TEST(MenuBar, ScreenDecidesWhatIsChecked) {
    TestMenuBar bar;
    bar.CheckItem(Grayscale, true);
    QMenu* colors = bar.actions()[1]->menu()->actions()[0]->menu();
    ASSERT_TRUE(colors);
    colors->actions()[0]->trigger();
    EXPECT_TRUE(bar.IsItemChecked(Grayscale));
    bar.CheckItem(Grayscale, false);
    EXPECT_FALSE(bar.IsItemChecked(Grayscale));
}

/// The language is changed in another window while the entry's dialog is open.
TEST(MenuBar, TheRunningEntryOutlivesANewMenu) {
    TestMenuBar bar;
    Click(&bar, bar.actionGeometry(bar.actions()[0]));
    const QPointer<QMenu> list = bar.Opened();
    ASSERT_TRUE(list);
    QObject::connect(&bar, &CMyMenuBar::Command, [&] {
        bar.SetMenu({{Text::NoText, File, {{Text::NoText, Open}}}});
        EXPECT_TRUE(list);
        bar.CheckItem(Open, true);
    });
    Click(list, list->actionGeometry(list->actions()[0]));
    ASSERT_EQ(bar.actions().size(), 1);
    EXPECT_TRUE(bar.actions()[0]->menu()->actions()[0]->isChecked());
}

TEST(MenuBar, ATextOfTheScreenOutlastsQtsTranslators) {
    CMyMenuBar bar;
    bar.SetMenu({{Text::LengthItem, File}});
    bar.SetItemText(File, "X");
    QEvent change(QEvent::LanguageChange); // as when a file dialog comes or goes
    QCoreApplication::sendEvent(&bar, &change);
    EXPECT_EQ(bar.actions()[0]->text(), "X");
}
