#include "devtools/samples/sample_inspections.h"
#include "foundation/language.h"
#include "model/preferences.h"
#include "report/texts.h"
#include "setup/instrument_dialog.h"
#include "setup/pulser/button_states.h"
#include "setup/pulser/pulrec_dlg.h"
#include "support/dialog_script.h"
#include "support/operated_screen.h"
#include "support/synthetic_ascan.h"
#include "ui/notice_box.h"
#include "ui/unattended.h"
#include "views/bscan/bscan_file.h"
#include "views/bscan/recorded_bscan.h"
#include "views/scan/scan_input.h"

#include <QFile>
#include <QScopedValueRollback>
#include <QTemporaryDir>
#include <QTest>

#include <gtest/gtest.h>

namespace {

/// The screen with what its file dialogs would ask for.
class Screen : public Operated<CBScanPPDlg> {
public:
    explicit Screen(const QString& path) {
        SetUp({.Path = path});
        OpenFile([this](ResultCode result) { Opened = result; });
        Wait();
        show();
    }
    /// What the panels say, row by row.
    QStringList Readouts() const {
        QStringList texts;
        for (const ReadoutPanel* panel : m_panels)
            for (const QStringList& row : panel->Rows())
                texts += row;
        return texts;
    }
    /// Those that have less room than they need.
    QStringList CrampedReadouts() const {
        QStringList texts;
        for (const ReadoutPanel* panel : m_panels)
            for (const QStringList& row : panel->Rows())
                if (!ReadoutPanel::Fits(row.join(u' ')))
                    texts += row;
        return texts;
    }
    /// In the A-scan that is shown, as a fraction of its width.
    double HighestEcho() const {
        const auto& trace = m_ascan.Drawing.Trace;
        return double(std::ranges::max_element(trace) - trace.begin()) / double(trace.size());
    }
    void Click(int column, int row) {
        auto& scan = const_cast<CBScanCtrl&>(Scan());
        const LineScanGeometry geometry = scan.Geometry();
        const QPoint point(geometry.XOf(column + 0.5), geometry.Area.top() + row);
        QTest::mouseClick(&scan, Qt::LeftButton, {}, point);
    }
};

class BScanScreen : public testing::Test {
protected:
    BScanScreen() {
        CPulrec channel;
        const auto scan = Record(SampleInspections().front(), channel);
        JobContext context;
        PrepareSave(*scan, sample)(context);
    }
    QTemporaryDir folder;
    QString sample = folder.filePath(QStringLiteral("sample.lbsi"));
};

} // namespace

TEST_F(BScanScreen, AnInspectionComesBackAsItWasSaved) {
    const QString saved = folder.filePath(QStringLiteral("saved.lbsi"));
    Screen first(sample);
    ASSERT_EQ(first.Opened, ResultCode::Ok);
    first.Choose(CmdFlip);
    first.Choose(CmdSegmentAdd);
    DialogScript script;
    script.Press<CPulrecDlg>(int(PulserButton::Next));
    for (const int column : {50, 150, 100})
        first.Click(column, 20);
    first.Choose(CmdLengthOn);
    first.Click(100, 20);
    first.Click(200, 20);
    first.Choose(CmdThicknessOn);
    first.Click(300, 40);
    first.Click(300, 90);
    const QStringList readouts = first.Readouts();
    EXPECT_GE(readouts.filter(QStringLiteral(" = ")).size(), 9);
    first.Save(saved);

    Screen second(saved);
    ASSERT_EQ(second.Opened, ResultCode::Ok);
    EXPECT_EQ(second.Readouts(), readouts);
    EXPECT_EQ(second.Scan().Data()->Segments().GetCount(), 2);
    const auto picture = [](const Screen& screen) {
        return const_cast<CBScanCtrl&>(screen.Scan()).grab().toImage();
    };
    EXPECT_EQ(picture(second), picture(first));
}

/// The first trace has an inclusion at 30 mm, the second only the wall at 80.
TEST_F(BScanScreen, ARecordingIsReadAsItWasRecordedWhateverIsSetToday) {
    int16_t& today = GetAppPreferences().AScanLogic;
    const QScopedValueRollback keep(today);
    today = TraceLogic::Maximum;
    CPulrec channel;
    for (const auto& [param, value] : {std::pair(Param::Gain, 40.0F),
                                       {Param::Range, 100},
                                       {Param::aSwitch, 1},
                                       {Param::aStart, 20},
                                       {Param::aWidth, 70},
                                       {Param::aThreshold, 30}})
        channel.SetParamValue(param, value);
    channel.UpdateGates(CPulrec::AllGates);
    const auto inclusion = SyntheticTrace(400, {{0.3, 0.8}}, 40),
               wall = SyntheticTrace(400, {{0.8, 0.8}}, 40);
    const CScanPPInput input{.Channel = &channel,
                             .Length = 100,
                             .AScans = std::vector<TraceRecord>(100, {inclusion, wall})};
    JobContext context;
    PrepareSave(*BScanData::FromScanInput(input), sample)(context);

    today = TraceLogic::Minimum;
    const QString again = folder.filePath(QStringLiteral("again.lbsi"));
    for (const auto& [path, answer, depth] :
         {std::tuple(sample, IDYES, 30), {sample, IDNO, 80}, {again, IDYES, 30}}) {
        DialogScript script;
        script.In<CNoticeBox>([answer = answer](CNoticeBox& box) {
            EXPECT_EQ(box.Content().Text, LangText(Text::UseLogicOfFileQuestion));
            box.Control<QAbstractButton>(answer).click();
        });
        Screen screen(path);
        screen.Choose(CmdRecoveryOn);
        screen.Click(300, 20);
        EXPECT_NEAR(screen.Scan().Data()->GetDepth(300), depth, 1);
        EXPECT_NEAR(screen.HighestEcho(), depth / 100.0, 0.01);
        EXPECT_EQ(screen.SaveQuestion(), QString());
        screen.Save(again);
    }
    today = TraceLogic::Off; // makes the same A-scans, and no question
    EXPECT_NEAR(Screen(again).Scan().Data()->GetDepth(300), 30, 1);
}

/// Newer hardware sends one trace while the logic is Off.
TEST_F(BScanScreen, ARecordingOfOneTraceIsOpenedWithoutAQuestionWhateverIsSetToday) {
    int16_t& today = GetAppPreferences().AScanLogic;
    const QScopedValueRollback keep(today);
    today = TraceLogic::Off;
    CPulrec channel;
    const auto wall = SyntheticTrace(400, {{0.8, 0.8}}, 40);
    const CScanPPInput input{
        .Channel = &channel, .Length = 100, .AScans = std::vector<TraceRecord>(100, {wall, wall})};
    JobContext context;
    PrepareSave(*BScanData::FromScanInput(input), sample)(context);
    for (const int16_t logic : {TraceLogic::Minimum, TraceLogic::Maximum, TraceLogic::Average}) {
        today = logic;
        const DialogScript nothingAsked;
        EXPECT_EQ(Screen(sample).Opened, ResultCode::Ok);
    }
}

TEST_F(BScanScreen, TheReadoutsOfTheLongestScanFitTheirFrames) {
    const Texts texts;
    Screen screen(sample);
    const_cast<BScanData*>(screen.Scan().Data())->ScanLength = BScanData::MaxLength(false);
    screen.Choose(CmdLengthOn);
    screen.Click(590, 20);
    screen.Click(400, 20);
    ASSERT_TRUE(screen.Readouts().contains(QStringLiteral("X2 = 13355.6 mm")));
    EXPECT_EQ(screen.CrampedReadouts().join(u'|').toStdString(), "");
}

TEST_F(BScanScreen, CanEndInTheMiddleOfAnyPick) {
    for (const int command : {CmdLengthOn, CmdThicknessOn, CmdRecoveryOn, CmdSegmentAdd}) {
        auto screen = std::make_unique<Screen>(sample);
        screen->Choose(command);
        ASSERT_TRUE(screen->Scan().Pick()) << command;
        screen.reset();
    }
}

TEST_F(BScanScreen, AFileThatCannotBeReadLeavesTheOpenOne) {
    const QString damaged = folder.filePath(QStringLiteral("damaged.lbsi"));
    QFile file(damaged);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("no inspection");
    file.close();

    Screen screen(sample);
    const BScanData* const open = screen.Scan().Data();
    screen.Open(damaged);
    EXPECT_EQ(screen.Opened, ResultCode::Damaged);
    EXPECT_EQ(screen.Scan().Data(), open);
    EXPECT_EQ(screen.FilePath(), sample);

    Screen empty(damaged);
    EXPECT_EQ(empty.Opened, ResultCode::Damaged);
}

TEST_F(BScanScreen, ChangedSettingsAreTakenBack) {
    Screen screen(sample);
    auto& data = *screen.Scan().Data();
    const QImage before = data.DrawColumns(0, 600, 174);
    data.BaseSettings().SetGateA(3, 5, 20);
    data.MapSettingsChanged = true;
    const_cast<CBScanCtrl&>(screen.Scan()).ApplyScanSettings();
    EXPECT_NE(data.DrawColumns(0, 600, 174), before);
    for (const int answer : {IDNO, IDYES}) {
        EXPECT_TRUE(data.MapSettingsChanged);
        DialogScript script;
        script.Press<CNoticeBox>(answer);
        screen.Choose(CmdMapSettingsOff);
    }
    EXPECT_EQ(data.DrawColumns(0, 600, 174), before);
    EXPECT_FALSE(data.MapSettingsChanged);
}

TEST_F(BScanScreen, TheStandardLevelIsUndoneWhileSettingsAreEdited) {
    Screen screen(sample);
    BScanData& data = *screen.Scan().Data();
    CPulrec& settings = data.BaseSettings();
    settings.StandardLevelOn = true;
    settings.StandardLevel = 0.4F; // half of what the back wall has at 30 dB
    const_cast<CBScanCtrl&>(screen.Scan()).ApplyScanSettings();
    const QImage levelled = data.DrawColumns(0, 600, 174);

    DialogScript script;
    script.In<CPulrecDlg>([](CPulrecDlg& pulser) {
        CPulrec& channel = pulser.Channel();
        const auto height = [&] { return std::abs(channel.CurrentAScan().GateA.PeakAmp); };
        const float gain = channel.GetParamFloat(Param::Gain);
        EXPECT_NEAR(gain, 24, 1);
        EXPECT_NEAR(height(), 0.4, 0.03);
        for (int i = 0; i < 100 && channel.GetParamFloat(Param::Gain) < gain + 6; ++i)
            PressKeys(pulser, {InstrumentKey::Up});
        EXPECT_NEAR(height(), 0.8, 0.06);
        pulser.Control<QAbstractButton>(int(PulserButton::Close)).click();
    });
    screen.Choose(CmdMapSettingsOn);
    screen.Click(20, 20);
    EXPECT_EQ(settings.GetParamFloat(Param::Gain), 30);
    EXPECT_EQ(data.DrawColumns(0, 600, 174), levelled);
}

TEST_F(BScanScreen, SettingsThatAreOnlyLookedAtAreNotAskedFor) {
    Screen screen(sample);
    DialogScript script;
    script.Press<CPulrecDlg>(int(PulserButton::Next));
    screen.Choose(CmdMapSettingsOn);
    screen.Click(300, 20);
    EXPECT_TRUE(screen.Scan().Data()->MapSettingsChanged) << "the menu says On";
    EXPECT_FALSE(HasUnsavedWork(&screen));
    screen.Choose(CmdMapSettingsOff);
    EXPECT_FALSE(screen.Scan().Data()->MapSettingsChanged);
}

/// When the system ends the program, the windows save their work, the foremost first.
TEST_F(BScanScreen, SettingsThatAreBeingEditedAreSavedWithTheScan) {
    const Texts texts;
    Screen screen(sample);
    DialogScript script;
    script.In<CPulrecDlg>([](CPulrecDlg& pulser) {
        EXPECT_FALSE(HasUnsavedWork(&pulser));
        pulser.Channel().ChangeParamValue(Param::Gain, 34);
        SaveUnattended();
    });
    screen.Choose(CmdMapSettingsOn);
    screen.Click(300, 20);
    EXPECT_EQ(screen.Scan().Data()->BaseSettings().GetParamFloat(Param::Gain), 34);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !HasUnsavedWork(&screen); }));
    Screen again(screen.FilePath());
    EXPECT_EQ(again.Scan().Data()->BaseSettings().GetParamFloat(Param::Gain), 34);
}

TEST_F(BScanScreen, HalfAPickIsNotSavedInPlaceOfWhatWasMeasured) {
    const Texts texts;
    Screen screen(sample);
    screen.Choose(CmdLengthOn);
    for (const int column : {100, 200})
        screen.Click(column, 20);
    const auto measured = screen.Scan().GetCursorValue(CBScanCtrl::Length, 1);
    ASSERT_TRUE(measured);
    screen.Choose(CmdLengthOn);
    screen.Click(300, 20);
    const QStringList files = SaveUnattended();
    ASSERT_EQ(files.size(), 1);
    Screen again(files.front());
    EXPECT_EQ(again.Scan().GetCursorValue(CBScanCtrl::Length, 1), measured);
}

TEST_F(BScanScreen, EditedSettingsChangeThePictureOnlyWhenTheyAreApplied) {
    Screen screen(sample);
    BScanData& data = *screen.Scan().Data();
    const auto picture = [&] { return data.DrawColumns(0, 600, 174); };
    DialogScript script;
    const auto turnGainDown = [&](PulserButton way) {
        script.In<CPulrecDlg>([way](CPulrecDlg& pulser) {
            EXPECT_TRUE(pulser.Channel().CurrentAScan().HasSamples());
            pulser.Channel().ChangeParamValue(Param::Gain, 10); // no echo reaches the gate
            pulser.Control<QAbstractButton>(int(way)).click();
        });
    };
    const auto addSegment = [&](PulserButton way) {
        turnGainDown(way);
        screen.Choose(CmdSegmentAdd);
        for (const int column : {50, 150, 100})
            screen.Click(column, 20);
    };
    const QImage recorded = picture();
    addSegment(PulserButton::Close);
    EXPECT_EQ(picture(), recorded);
    EXPECT_FALSE(data.PendingSegment || data.Segments().HasUserSegments());

    addSegment(PulserButton::Next);
    const QImage withSegment = picture();
    EXPECT_NE(withSegment.copy(50, 0, 100, 174), recorded.copy(50, 0, 100, 174));
    EXPECT_EQ(withSegment.copy(160, 0, 400, 174), recorded.copy(160, 0, 400, 174));
    screen.Click(100, 20);
    for (const auto& [item, gain] :
         {std::pair(CmdSegmentInstrument, "10"), {CmdInstrument, "30"}}) {
        script.In<CInstrumentDlg>([gain = gain](CInstrumentDlg& dialog) {
            const auto& table = dialog.Control<CCTL_Instrument>(CInstrumentDlg::Table);
            EXPECT_TRUE(table.Sections()[0].Rows[0].contains(gain));
            dialog.reject();
        });
        screen.Choose(item);
    }

    const auto changeAll = [&] {
        script.Press<CNoticeBox>(IDYES);
        screen.Choose(CmdMapSettingsOn);
    };
    changeAll();
    PressKeys(screen, {InstrumentKey::Escape}); // only the pick
    changeAll();
    turnGainDown(PulserButton::Close);
    screen.Click(300, 20);
    EXPECT_EQ(picture(), withSegment);
    EXPECT_FALSE(data.MapSettingsChanged);

    changeAll();
    turnGainDown(PulserButton::Next);
    screen.Click(300, 20);
    EXPECT_NE(picture().copy(160, 0, 400, 174), recorded.copy(160, 0, 400, 174));
    EXPECT_FALSE(data.Segments().HasUserSegments());
    script.Press<CNoticeBox>(IDYES);
    screen.Choose(CmdMapSettingsOff);
    EXPECT_EQ(picture(), recorded);
}
