#include "defects_test_support.h"
#include "report/texts.h"
#include "support/box_reader.h"
#include "ui/key_target.h"
#include "ui/num_pad.h"
#include "ui/zoom.h"
#include "views/scan/defects/defect_edit.h"
#include "views/scan/defects/defects_table.h"
#include "views/scan/defects/defects_table_dialog.h"
#include "views/scan/defects/detection_limit_dialog.h"

#include <QContextMenuEvent>
#include <QHeaderView>
#include <QMenu>
#include <QSignalSpy>
#include <QTest>

#include <gmock/gmock.h>

namespace {

class DefectControls : public testing::Test {
protected:
    Texts texts;
    DefectMap defects;
};

TEST_F(DefectControls, AnEndStopsAtTheScanAndAStepBeforeTheOther) {
    using enum InstrumentKey;
    const struct {
        float Start, End;
        std::vector<InstrumentKey> Keys; // each is a step of 10
        float StartThen, EndThen;
    } cases[] = {
        {20, 50, {Right}, 30, 50},
        {20, 50, {Right, Right, Right, Right}, 49, 50},
        {20, 50, {F2, Left, Left, Left, Left}, 20, 21},
        {20, 95, {Left, Left, Left, F2, Right}, 0, 100},
        {20, 90, {F1, Right}, 70, 90}, // the next step size
        // As detected: shorter than a step, or behind the scan. The other end stays.
        {20, 20.5F, {}, 20, 20.5F},
        {20, 20.5F, {Right, Left}, 10, 20.5F},
        {90, 100.5F, {Left, F2, Right}, 80, 100.5F},
        {-20, -50, {Left, Left, Left, Left}, -49, -50},
        {-20, -95, {Right, Right, Right, F2, Left}, 0, -100},
    };
    for (const auto& c : cases) {
        CCTL_DefectEdit panel;
        defects = {{1, {1, c.Start, c.End}}};
        panel.SetUp(defects, {.ScanLength = 100, .NegativeDirection = c.End < 0});
        panel.ShowDefect(1);
        for (const InstrumentKey key : c.Keys)
            panel.OnKey(key);
        EXPECT_EQ(std::pair(defects[1].Start, defects[1].End), std::pair(c.StartThen, c.EndThen));
        EXPECT_EQ(panel.IsModified(), !c.Keys.empty());
    }
}

TEST_F(DefectControls, AnEndIsTakenAsItWasTypedHoweverLongTheColumnsAre) {
    KeyRouter router(qApp);
    const struct {
        float Column;
        bool Imperial;
        const char* Typed;
        float End;
    } cases[] = {{8, false, "47", 47}, {1, false, "30.5", 30.5F}, {0.04F, true, "21.75", 21.75F}};
    for (const auto& c : cases) {
        CCTL_DefectEdit panel;
        defects = {{1, {1, 10, 20}}};
        panel.SetUp(defects, {.ScanLength = 100, .PositionStep = c.Column, .Imperial = c.Imperial});
        panel.ShowDefect(1);
        panel.show();
        panel.OnKey(InstrumentKey::F2);
        panel.OnKey(InstrumentKey::Enter);
        CDLG_NumPad* pad = nullptr;
        ASSERT_TRUE(QTest::qWaitFor([&] { return (pad = panel.findChild<CDLG_NumPad*>()); }));
        QTest::keyClicks(pad->findChild<QLineEdit*>(), QLatin1String(c.Typed));
        QTest::keyClick(pad, Qt::Key_Return);
        EXPECT_EQ(defects[1].End, c.End);
    }
}

TEST_F(DefectControls, AChosenStatusGivesTheKeysBackToTheEndThatIsMeant) {
    defects = {{1, {1, 20, 50}}, {2, {2, 60, 70}}};
    CCTL_DefectEdit panel;
    panel.SetUp(defects, {.ScanLength = 100});
    panel.ShowDefect(1);
    panel.show();
    auto* status = panel.findChild<QComboBox*>();
    const std::function<void()> ways[] = {
        [&] { QTest::mouseClick(panel.findChild<CParamControl*>(), Qt::LeftButton); },
        [&] { panel.OnKey(InstrumentKey::F2); }, [&] { panel.ShowDefect(2); }};
    for (const auto& choose : ways) {
        status->setFocus();
        ASSERT_EQ(panel.focusWidget(), status);
        choose();
        EXPECT_NE(panel.focusWidget(), status);
    }
}

TEST_F(DefectControls, TheLastChannelStays) {
    defects = {{1, {.Id = 1, .End = 10, .ChannelMask = 0b100}}};
    CCTL_DefectEdit panel;
    panel.SetUp(defects, {.ScanLength = 100, .ActiveChannels = {true, false, true}});
    panel.ShowDefect(1);
    const auto boxes = panel.findChildren<QCheckBox*>();
    EXPECT_FALSE(boxes[1]->isEnabled());
    const BoxReader told;
    boxes[2]->click();
    EXPECT_EQ(told.Texts, QStringList{"At least one channel should be selected"});
    EXPECT_TRUE(boxes[2]->isChecked());
    boxes[0]->click();
    boxes[2]->click();
    EXPECT_EQ(defects[1].ChannelMask, 1U);
    panel.RevertChanges();
    EXPECT_EQ(defects[1].ChannelMask, 0b100U);
    EXPECT_EQ(panel.CurrentDefect(), -1);
}

TEST_F(DefectControls, TheHeadingsGrowWithTheTable) {
    QWidget owner;
    owner.resize(1600, 1200);
    ZoomControls(owner, QSize(800, 600));
    CDLG_DefectsTable dialog(defects, false, &owner);
    dialog.show();
    const auto& table = *dialog.findChild<CCTL_DefectsTable*>();
    EXPECT_GE(table.horizontalHeader()->height(), table.fontMetrics().height());
}

TEST_F(DefectControls, TheMenuBelongsToTheRowThatWasClicked) {
    defects = {{2, {2, 1, 2}}, {5, {5, 3, 4}}};
    CDLG_DefectsTable dialog(defects, false);
    dialog.show();
    auto& table = *dialog.findChild<CCTL_DefectsTable*>();
    table.selectRow(0);
    const QPoint point(10, table.rowViewportPosition(1) + 5);
    QContextMenuEvent click(QContextMenuEvent::Mouse, point, table.mapToGlobal(point));
    QApplication::sendEvent(table.viewport(), &click);
    auto* menu = table.findChild<QMenu*>();
    ASSERT_TRUE(menu);
    menu->close();
    menu->actions()[2]->trigger();
    EXPECT_EQ(RowsOf(*table.model()),
              QStringList({"2 1.00 mm 2.00 mm Note", "5 3.00 mm 4.00 mm Reject"}));
    EXPECT_TRUE(table.IsModified());
    menu->actions()[0]->trigger();
    EXPECT_FALSE(table.IsModified());
}

TEST_F(DefectControls, TheBareTableAsksBeforeItDropsRatings) {
    constexpr int GoTo = 1524;
    const struct {
        int Button;
        size_t Answer;
        int Result;
        DefectStatus Then;
    } cases[] = {{IDOK, 0, IDOK, DefectStatus::Ignore},
                 {IDCANCEL, 0, IDOK, DefectStatus::Ignore},
                 {IDCANCEL, 1, IDCANCEL, DefectStatus::Note},
                 {IDCANCEL, 2, 0, DefectStatus::Ignore},
                 {GoTo, 1, CDLG_DefectsTable::GoTo, DefectStatus::Ignore}};
    for (const auto& c : cases) {
        defects = {{2, {2, 1, 2}}};
        CDLG_DefectsTable dialog(defects, false);
        dialog.show();
        dialog.findChild<CCTL_DefectsTable*>()->selectRow(0);
        dialog.findChild<CCTL_DefectsTable*>()->SetStatus(2, DefectStatus::Ignore);
        BoxReader answer;
        answer.Button = c.Answer;
        dialog.Control<QAbstractButton>(c.Button).click();
        QApplication::processEvents();
        EXPECT_EQ(dialog.result(), c.Result);
        EXPECT_EQ(defects[2].Status, c.Then);
        EXPECT_EQ(dialog.SelectedDefect(), 2);
    }
}

TEST_F(DefectControls, TheLimitStaysInsideTheGate) {
    const struct {
        float Start, End;
        bool Imperial;
        float First, OneStepDown, Lowest;
    } cases[] = {{10, 30, false, 29.9F, 27.9F, 10.1F},
                 {0.5F, 1, true, 0.999F, 0.979F, 0.501F},
                 {10, 10.15F, false, 10.15F, 10.15F, 10.15F}};
    for (const auto& c : cases) {
        CDLG_ThicknessLimitSetup dialog(c.Start, c.End, c.Imperial);
        dialog.show();
        const auto down = [&] {
            dialog.OnMessage({MessageId::InstrumentKey, int(InstrumentKey::Left)});
        };
        EXPECT_FLOAT_EQ(dialog.Value(), c.First);
        down();
        EXPECT_FLOAT_EQ(dialog.Value(), c.OneStepDown);
        for (int i = 0; i < 40; ++i)
            down();
        EXPECT_FLOAT_EQ(dialog.Value(), c.Lowest);
    }
}

} // namespace
