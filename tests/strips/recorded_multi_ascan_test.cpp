// Recorded multi-A-scans of the virtual plate, and their screen.

#include "devtools/samples/sample_unit.h"
#include "devtools/samples/strips_samples.h"
#include "foundation/current.h"
#include "model/preferences.h"
#include "report/texts.h"
#include "setup/pulser/button_states.h"
#include "setup/pulser/pulrec_dlg.h"
#include "strips/operated_strips.h"
#include "support/box_reader.h"
#include "support/dialog_script.h"
#include "ui/notice_box.h"
#include "views/strips/multi/recorded_multi_ascan.h"
#include "views/strips/output/strip_hand_over.h"

#include <QTemporaryDir>

namespace {

using OperatedViews = OperatedStripScreen<CDLG_MultiAScanPP>;

class MultiAScanView : public testing::Test {
protected:
    static StripSample ShortSample() {
        StripSample sample = MultiAScanSample();
        sample.Length = 60;
        return sample;
    }

    /// Works on the settings page of the strip, at 20 mm, and leaves it.
    static void Edit(OperatedViews& screen, int strip, bool accept,
                     const std::function<void(CPulrec&)>& change) {
        DialogScript script;
        script.In<CPulrecDlg>([&](CPulrecDlg& page) {
            change(page.Channel());
            if (accept)
                page.Control<QAbstractButton>(int(PulserButton::Next)).click();
            else
                PressKeys(page, {InstrumentKey::Escape});
        });
        if (!accept) // as it asks
            script.In<CNoticeBox>([](CNoticeBox& question) { question.done(IDNO); });
        screen.ChooseFor(strip, StripEditRecord::EditSettings);
        screen.Click(strip, 20);
    }

    Texts texts;
    QTemporaryDir folder;
};

} // namespace

TEST_F(MultiAScanView, EachViewMeasuresItsOwnEchoInBothUnits) {
    for (const bool imperial : {false, true}) {
        StripSample sample = MultiAScanSample();
        sample.Imperial = imperial;
        sample.Length = imperial ? 8 : 200;
        const QString path = WriteStripSample(sample, folder.path());
        const auto unit = UseSampleUnit(imperial);
        JobContext context;
        const auto scan = OpenStripFile(path, MultiAScanFormat, context).Data;
        ASSERT_TRUE(scan);
        const double millimetres = imperial ? 25.4 : 1;
        const auto depth = [&](size_t view, double position) {
            const int column = scan->Strips[view].ColumnAt(float(position / millimetres));
            return scan->Strips[view].Evaluate({column, column + 1})[0].Depth * millimetres;
        };
        constexpr double OneSample = 50.0 / 1351;
        EXPECT_NEAR(depth(1, 20), 12, OneSample);
        EXPECT_NEAR(depth(2, 20), 24, OneSample);
        const double pocket = CSpecimen().Thickness(180);
        EXPECT_NEAR(depth(1, 180), pocket, 2 * OneSample);
        EXPECT_NEAR(depth(2, 180), 2 * pocket, 0.2) << "the flank of a higher echo comes earlier";
    }
}

TEST_F(MultiAScanView, AMovedWindowShowsWhatWouldHaveBeenRecordedThere) {
    StripSample first = ShortSample(), second = first;
    first.Probes[0] = {.From = 8, .To = 16};
    second.Probes[0] = {.From = 20, .To = 30};
    OperatedViews screen, recordedSo(Record(second));
    ASSERT_EQ(screen.Open(WriteStripSample(first, folder.path())), ResultCode::Ok);
    const auto picture = [](OperatedViews& of) { return of.Chart().StripAt(0).Picture().copy(); };
    const QImage before = picture(screen);
    ASSERT_NE(before, picture(recordedSo));
    const DisplayWindow target = recordedSo.At(0).Settings().GetDisplayWindow();
    const auto move = [&](CPulrec& view) {
        view.ChangeParamValue(Param::DisplayDelay, target.Delay);
        view.ChangeParamValue(Param::Range, target.Range);
    };

    Edit(screen, 0, false, move);
    EXPECT_EQ(picture(screen), before);
    Edit(screen, 0, true, move);
    EXPECT_EQ(picture(screen), picture(recordedSo));
    EXPECT_FALSE(screen.At(0).Settings().At(Param::Range).IsEnabled()) << "for a segment";
    EXPECT_EQ(PrepareViewParams(*screen.Inspection(), screen.At(0), {}).Channel->GetDisplayWindow(),
              target);

    const QString path = folder.filePath(QStringLiteral("moved.lmai"));
    screen.Save(path);
    ASSERT_EQ(screen.Open(path), ResultCode::Ok);
    EXPECT_EQ(picture(screen), picture(recordedSo));
    const BoxReader yes;
    screen.ApplyStripEdit({.Changed = StripEditRecord::Restore});
    EXPECT_EQ(picture(screen), before);
}

TEST_F(MultiAScanView, AWindowBeyondTheWideOneIsFilledWithSilenceAlsoForOtherViews) {
    const auto scan = Record(ShortSample());
    Strip& strip = scan->Strips[1];
    CPulrecParam& delay = strip.Settings().At(Param::DisplayDelay);
    delay.SetMax(100);
    delay.ForceValue(float(scan->Wide->GetDisplayWindow().TimeOfPath(45)));
    const CScanPPInput input = PrepareViewParams(*scan, strip, {});
    const auto start = size_t(strip.Window().Start);
    for (const int column : {3, 4}) {
        const auto there = strip.Columns->Traces(column).First.subspan(start);
        std::vector<int16_t> expected(there.begin(), there.end());
        expected.resize(271); // 10 mm, with both ends
        EXPECT_TRUE(std::ranges::equal(input.AScans[size_t(column)].First, expected));
    }
}

TEST_F(MultiAScanView, TheOrientationIsTheFilesOwnAndKeepsTheMarks) {
    OperatedViews screen(Record(ShortSample())), other;
    const auto inSight = [](OperatedViews& of) {
        return std::ranges::count_if(std::array{0, 1, 2, 3},
                                     [&](int i) { return of.Chart().StripAt(i).isVisible(); });
    };
    EXPECT_EQ(inSight(screen), 2);
    screen.Options().Flip.click();
    screen.Panel(1).CursorButton.click();
    screen.Click(1, 50);
    screen.Options().Vertical.click();
    EXPECT_EQ(inSight(screen), 4);
    EXPECT_FALSE(screen.Options().Flip.isChecked() || screen.Options().Flip.isEnabled());
    EXPECT_EQ(screen.Panel(1).ShownColumn(), 100);

    const QString path = folder.filePath(QStringLiteral("upright.lmai"));
    screen.Save(path);
    ASSERT_EQ(other.Open(path), ResultCode::Ok);
    EXPECT_TRUE(other.Options().Vertical.isChecked());
    EXPECT_EQ(other.Chart().grab().toImage(), screen.Chart().grab().toImage());
    other.Options().Vertical.click();
    EXPECT_EQ(inSight(other), 2);
    EXPECT_TRUE(other.Options().Flip.isEnabled() && other.Options().Flip.isChecked());
}

TEST_F(MultiAScanView, ExitAsksForTheStepBackWhereverItWasOpened) {
    struct Navigator : INavigator {
        void Navigate(QWidget*, ScreenCode, int result) override { Result = result; }
        int Result = 0;
    };
    for (const ScreenCode code : {ScreenCode::MultiAScanPP, ScreenCode::MultiAScanFile}) {
        Navigator navigator;
        const Provide<INavigator> provide(navigator);
        OperatedViews screen;
        screen.SetUp({.Code = code});
        screen.Choose(CmdExit);
        EXPECT_TRUE(QTest::qWaitFor([&] { return navigator.Result == StageResult::Back; }));
    }
}
