#include "foundation/current.h"
#include "platform/settings_store.h"
#include "report/print_dialogs.h"
#include "report/printer_choice.h"

#include <QComboBox>
#include <QTest>

#include <gtest/gtest.h>

TEST(PrintDialogs, OutputIsChosenByButtonOrKey) {
    const struct {
        InstrumentKey Key;
        int Button;
        CDLG_PrintTypeSel::Output Choice;
    } cases[] = {
        {InstrumentKey::F1, 1010, CDLG_PrintTypeSel::Printer},
        {InstrumentKey::F2, 1011, CDLG_PrintTypeSel::Word},
        {InstrumentKey::F3, 1142, CDLG_PrintTypeSel::Nowhere},
        {InstrumentKey::Escape, 1142, CDLG_PrintTypeSel::Nowhere},
    };
    for (const auto& c : cases) {
        const int result = c.Choice == CDLG_PrintTypeSel::Nowhere ? IDCANCEL : IDOK;
        CDLG_PrintTypeSel byKey, byButton;
        byKey.show();
        byKey.OnMessage({MessageId::InstrumentKey, int(c.Key)});
        EXPECT_EQ(byKey.Choice, c.Choice);
        EXPECT_EQ(byKey.result(), result);
        byButton.show();
        QTest::mouseClick(byButton.FindControl(c.Button), Qt::LeftButton);
        EXPECT_EQ(byButton.Choice, c.Choice);
    }
}

TEST(PrintDialogs, ThePrinterIsRememberedUntilItIsGone) {
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    const QStringList names = PrinterNames();
    ASSERT_FALSE(names.isEmpty()) << "there is always the PDF file";
    ChoosePrinter(names, int(names.size()) - 1);
    EXPECT_EQ(ChosenPrinter(), "");
    {
        CPrintSelDlg dialog;
        dialog.show();
        auto& list = dialog.Control<QComboBox>(1041);
        EXPECT_EQ(list.count(), names.size());
        EXPECT_EQ(list.currentIndex(), names.size() - 1);
        EXPECT_EQ(list.isEnabled(), names.size() > 1);
        list.addItem("Another");
        Send(KeyTargetOf(&dialog), {MessageId::InstrumentKey, int(InstrumentKey::Down)});
        EXPECT_EQ(list.currentText(), "Another");
    }
    ChoosePrinter({"A printer that was sold", "PDF"}, 0);
    EXPECT_NE(ChosenPrinter(), "A printer that was sold");
}
