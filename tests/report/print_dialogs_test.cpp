#include "foundation/current.h"
#include "platform/settings_store.h"
#include "report/cups_stand_in.h"
#include "report/print_dialogs.h"
#include "report/printer_choice.h"
#include "report/texts.h"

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

TEST(PrintDialogs, APrinterIsTheDefaultOneUntilAnotherIsChosen) {
    const Texts texts;
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    const CupsStandIn cups(
        {{"lpstat", "[ $1 = -e ] && printf '%s\\n' -Hall Büro/draft\n"
                    "[ $1 = -d ] && echo system default destination: Büro/draft\n"}});
    const auto expectChoice = [](const QString& chosen, const QStringList& names, int index) {
        EXPECT_EQ(ChosenPrinter(nullptr), chosen);
        CPrintSelDlg dialog;
        dialog.show();
        const auto& list = dialog.Control<QComboBox>(1041);
        QStringList offered;
        for (int i = 0; i < list.count(); ++i)
            offered << list.itemText(i);
        EXPECT_EQ(offered, names);
        EXPECT_EQ(list.currentIndex(), index);
        Send(KeyTargetOf(&dialog), {MessageId::InstrumentKey, int(InstrumentKey::Up)});
        Send(KeyTargetOf(&dialog), {MessageId::InstrumentKey, int(InstrumentKey::F12)});
    };
    const QStringList names = {"-Hall", "Büro/draft", "PDF File"};
    {
        const CupsStandIn silent({{"lpstat", "exit 1\n"}});
        expectChoice("", {"PDF File"}, 0);
    }
    expectChoice("Büro/draft", names, 1);
    expectChoice("-Hall", names, 0);
    ChoosePrinter(names, 2);
    expectChoice("", names, 2);
    ChoosePrinter({"Switched off", "PDF File"}, 0);
    expectChoice("Switched off", {"-Hall", "Büro/draft", "Switched off", "PDF File"}, 2);
}
