#include "app/app_test_support.h"
#include "foundation/language.h"
#include "foundation/registry.h"
#include "setup/encoders/encoder_calibration.h"
#include "setup/encoders/encoder_settings.h"
#include "setup/encoders/encoder_test.h"
#include "setup/encoders/splitter_test.h"
#include "support/connected_instrument.h"
#include "support/dialog_script.h"
#include "ui/name_dialog.h"
#include "ui/num_pad.h"
#include "ui/selection_dialog.h"

#include <QComboBox>
#include <QLabel>
#include <QListWidget>
#include <QTest>

namespace {

[[nodiscard]] testing::AssertionResult LabelShows(CBaseDialog& dialog, int id, const QString& end) {
    const auto& label = dialog.Control<QLabel>(id);
    if (WaitUntil([&] { return label.text().endsWith(end); }))
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "it shows " << label.text().toStdString();
}

/// The parameter is the hardware generation.
class Encoders : public testing::TestWithParam<int> {
protected:
    void Open(LengthUnit unit = LengthUnit::Millimetres) {
        House.preferences.MeasUnit = unit;
        Order("roll 77"); // the counter is not at zero
        Dialog.emplace().show();
        ASSERT_TRUE(Lists({"Default", "Wheel"}));
    }
    void Order(const QString& order) { Instrument.Simulator.Order(order); }
    QListWidget& List() { return Dialog->Control<QListWidget>(CEncSettings::List); }
    [[nodiscard]] bool Lists(const QStringList& names) {
        return WaitUntil([&] {
            QStringList listed;
            for (int row = 0; row < List().count(); ++row)
                listed << List().item(row)->text();
            return listed == names;
        });
    }
    void Press(int id) {
        auto& button = Dialog->Control<QAbstractButton>(id);
        ASSERT_TRUE(WaitUntil([&] { return button.isEnabled(); })) << id;
        button.click();
    }
    auto ShowsTicks(const QString& end) {
        return LabelShows(*Dialog, CEncSettings::TicksLabel, end);
    }

    // Steps of the script
    void Choose(CEncSettings::Method method) {
        Script.In<CDLG_DynamicSelection>([=](auto& choice) { emit choice.Chosen(method, 0); });
    }
    void Travel(double millimetres, int ticks) {
        Choose(CEncSettings::ByTravel);
        Script.In<CEncCalib>([=, this](CEncCalib& calibration) {
            const auto hold = Script.Hold();
            Begin(calibration);
            Order(QStringLiteral("roll %1").arg(millimetres));
            EXPECT_TRUE(WaitUntil([&] { return calibration.Ticks() == ticks; }));
            PressKeys(calibration, {InstrumentKey::Enter});
        });
    }
    void Begin(CEncCalib& calibration) {
        EXPECT_TRUE(
            WaitUntil([&] { return calibration.FindControl(CEncCalib::Start)->isEnabled(); }));
        PressKeys(calibration, {InstrumentKey::Enter});
        EXPECT_TRUE(WaitUntil([&] { return calibration.IsCounting() && AllArrived(); }));
    }
    void Type(double ticks) {
        Choose(CEncSettings::ByValue);
        Script.In<CDLG_NumPad>([=](CDLG_NumPad& pad) {
            pad.Value = ticks;
            pad.EndDialog(IDOK);
        });
    }
    /// The test reads this after 254 mm.
    void TestReads(const QString& text, int button = IDOK) {
        Script.In<CEncTest>([=, this](CEncTest& test) {
            const auto hold = Script.Hold();
            EXPECT_TRUE(WaitUntil([&] { return AllArrived(); }));
            Order("roll 254");
            EXPECT_TRUE(LabelShows(test, test.Readout, text));
            test.Control<QAbstractButton>(button).click();
        });
    }
    void Name(const QString& name) {
        Script.In<CEncNameDlg>([=](CEncNameDlg& dialog) {
            dialog.findChild<QLineEdit*>()->setText(name);
            PressKeys(dialog, {InstrumentKey::Enter});
        });
    }
    void Told(Text text) {
        Script.In<CNoticeBox>([=](CNoticeBox& box) {
            EXPECT_EQ(box.Content().Text, LangText(text));
            PressButton(box, 0);
        });
    }
    /// Whatever was sent so far has reached the instrument.
    bool AllArrived() {
        const qsizetype before = Instrument.Simulator.Received(4115).size();
        InstrumentLink().SendCommand4115();
        return WaitUntil([&] { return Instrument.Simulator.Received(4115).size() > before; });
    }

    AppHouse House;
    ConnectedInstrument Instrument{{.Generation = int16_t(GetParam())}};
    std::optional<CEncSettings> Dialog;
    DialogScript Script;
};
INSTANTIATE_TEST_SUITE_P(Generation, Encoders, testing::Values(1, 2));

} // namespace

TEST_P(Encoders, AWronglyStoredWheelIsTestedAndCalibrated) {
    Open();
    List().setCurrentRow(1);
    EXPECT_TRUE(ShowsTicks("(ticks/mm): 10.000"));
    TestReads("508.0 mm", CEncTest::Repeat);
    Travel(150, 3000);
    TestReads("508.0 mm", CEncTest::Repeat);
    Travel(300, 6000);
    TestReads("254.0 mm");
    Press(CEncSettings::Test);
    EXPECT_TRUE(ShowsTicks("20.000"));
    EXPECT_FLOAT_EQ(EncoderList().FindByName("Wheel")->scale, 0.05f);

    Dialog->close();
    EXPECT_TRUE(
        WaitUntil([&] { return Instrument.Simulator.Received(4097).endsWith(QByteArray(1, 0)); }));
}

TEST_P(Encoders, InInchesTheWayIsAFootAndAWheelMayTurnBackwards) {
    Open(LengthUnit::Inches);
    Order("backwards on");
    Travel(304.8, -6096);
    TestReads("10.000 in");
    Name("Left");
    Press(CEncSettings::New);
    ASSERT_TRUE(Lists({"Default", "Wheel", "Left"}));
    EXPECT_TRUE(ShowsTicks("(ticks/mm): -20.000")) << "as it would be typed";
}

TEST_P(Encoders, EscAsksBeforeANewCalibrationIsLost) {
    Open();
    Type(20);
    Script.In<CEncTest>([](CEncTest& test) { PressKeys(test, {InstrumentKey::Escape}); });
    Script.Press<CNoticeBox>(IDYES);
    Script.In<CEncNameDlg>([](CEncNameDlg& dialog) {
        dialog.findChild<QLineEdit*>()->setText("Roller");
        PressKeys(dialog, {InstrumentKey::Escape});
    });
    Script.Press<CNoticeBox>(IDYES);
    Press(CEncSettings::New);
    EXPECT_TRUE(Lists({"Default", "Wheel", "Roller"}));

    List().setCurrentRow(1); // an old one is only looked at
    Script.In<CEncTest>([](CEncTest& test) { PressKeys(test, {InstrumentKey::Escape}); });
    Press(CEncSettings::Test);
}

TEST_P(Encoders, ATypedValueIsLimitedAndTestedAndCancellingChangesNothing) {
    Open();
    List().setCurrentRow(1);
    Type(0);
    Told(Text::ValueMustNotBeZero);
    TestReads("50800.0 mm", CEncTest::Repeat);
    Type(5000);
    Told(Text::ValueLimited);
    TestReads("5.1 mm", CEncTest::Repeat);
    Choose(CEncSettings::NoMethod);
    Press(CEncSettings::Calibrate);
    TestReads("508.0 mm");
    Press(CEncSettings::Test);
    EXPECT_TRUE(ShowsTicks("10.000"));
}

TEST_P(Encoders, EnterWithoutTypingKeepsTheCalibration) {
    Open();
    List().setCurrentRow(1);
    Choose(CEncSettings::ByValue);
    Script.In<CDLG_NumPad>([](CDLG_NumPad& pad) {
        EXPECT_NEAR(pad.Value, 10, 0.001);
        PressKeys(pad, {InstrumentKey::Enter});
    });
    TestReads("508.0 mm");
    Press(CEncSettings::Calibrate);
    EXPECT_TRUE(ShowsTicks("10.000"));
}

TEST_P(Encoders, AreRenamedAndDeletedAndCalibratedWithoutAnyInTheList) {
    CRegistry scan("KAVORN\\PELVISTA\\TOFD"), strips("KAVORN\\PELVISTA\\MultiStrip"),
        inInches("KAVORN\\PELVISTA in inches\\BScan"); // waits for that unit
    scan.WriteString("Encoder", "Wheel");
    inInches.WriteString("Encoder", "Wheel");
    strips.WriteString("EncoderName", "Default");
    Open();
    List().setCurrentRow(1);
    Name("Roller");
    Press(CEncSettings::Rename);
    ASSERT_TRUE(Lists({"Default", "Roller"}));
    QString chosen;
    for (const CRegistry& key : {scan, inInches}) {
        key.ReadString("Encoder", chosen);
        EXPECT_EQ(chosen, "Roller") << "or the next scan has another scale";
    }
    strips.ReadString("EncoderName", chosen);
    EXPECT_EQ(chosen, "Default");
    Script.Press<CNoticeBox>(IDNO);
    Press(CEncSettings::Delete);
    Script.Press<CNoticeBox>(IDYES);
    Press(CEncSettings::Delete);
    ASSERT_TRUE(Lists({"Default"}));
    EXPECT_FALSE(Dialog->FindControl(CEncSettings::Delete)->isEnabled()) << "for a second tap";
    List().setCurrentRow(0);
    Script.Press<CNoticeBox>(IDYES);
    Press(CEncSettings::Delete);
    ASSERT_TRUE(Lists({}));

    EncoderList().AssignToAxis({}, 1); // as after a start of the program
    Travel(300, 6000);
    TestReads("254.0 mm");
    Name("First");
    Press(CEncSettings::New);
    EXPECT_TRUE(Lists({"First"}));
}

/// All places of later scans would follow from it.
TEST_P(Encoders, InASilenceNoCalibrationEndsWithTheCountOfBefore) {
    Open();
    Choose(CEncSettings::ByTravel);
    Script.In<CEncCalib>([&](CEncCalib& calibration) {
        const auto hold = Script.Hold();
        Begin(calibration);
        Order("roll 200");
        EXPECT_TRUE(WaitUntil([&] { return calibration.Ticks() == 4000; }));
        Order("still 60000");
        Order("roll 100");
        const QWidget& finish = *calibration.FindControl(CEncCalib::Finish);
        EXPECT_TRUE(WaitUntil([&] { return !finish.isEnabled(); }));
        PressKeys(calibration, {InstrumentKey::Enter});
        EXPECT_TRUE(calibration.isVisible());
        Order("still 0");
        EXPECT_TRUE(WaitUntil([&] { return finish.isEnabled(); }));
        EXPECT_EQ(calibration.Ticks(), 6000);
        calibration.reject();
    });
    Press(CEncSettings::New);
}

/// Its zero would come while the wheel is on its way: half the ticks, and places twice as far away.
TEST_P(Encoders, NoCalibrationStartsWhileTheNetworkStandsStill) {
    Open();
    Choose(CEncSettings::ByTravel);
    Script.In<CEncCalib>([&](CEncCalib& calibration) {
        const auto hold = Script.Hold();
        const QWidget& start = *calibration.FindControl(CEncCalib::Start);
        EXPECT_TRUE(WaitUntil([&] { return start.isEnabled(); }));
        Order("still 1000");
        QTest::qWait(200); // what was under way arrives
        PressKeys(calibration, {InstrumentKey::Enter});
        Order("roll 150");
        EXPECT_TRUE(WaitUntil([&] { return !start.isEnabled(); }));
        EXPECT_TRUE(WaitUntil([&] { return start.isEnabled(); }, 5000)) << "it has begun";
        calibration.reject();
    });
    Press(CEncSettings::New);
}

TEST_P(Encoders, NoMovementAndAPulledEncoderAreToldOnce) {
    Open();
    Choose(CEncSettings::ByTravel);
    std::optional<BoxReader> boxes;
    Script.In<CEncCalib>([&](CEncCalib& calibration) {
        Script.End();
        boxes.emplace();
        EXPECT_TRUE(
            WaitUntil([&] { return calibration.FindControl(calibration.Start)->isEnabled(); }));
        PressKeys(calibration, {InstrumentKey::Enter, InstrumentKey::Enter});
        EXPECT_TRUE(calibration.FindControl(calibration.Start)->isEnabled());
        Order("encoder off");
    });
    Press(CEncSettings::New);
    EXPECT_EQ(boxes->Texts,
              QStringList({LangText(Text::NoEncoderMovement), LangText(Text::NoEncoder)}));
    EXPECT_TRUE(WaitUntil([&] { return !Dialog->FindControl(CEncSettings::New)->isEnabled(); }));
}

TEST_P(Encoders, ALostConnectionEndsTheFlowAndLeavesNothingToChange) {
    Open();
    List().setCurrentRow(1);
    Choose(CEncSettings::ByTravel);
    Script.In<CEncCalib>([&](CEncCalib& calibration) {
        const auto hold = Script.Hold();
        Order("lose");
        if (!WaitUntil([&] { return !calibration.isVisible(); })) {
            ADD_FAILURE() << "it goes on";
            calibration.reject();
        }
    });
    Press(CEncSettings::Calibrate);
    EXPECT_EQ(List().count(), 0);
    for (int id = CEncSettings::New; id <= CEncSettings::Delete; ++id)
        EXPECT_FALSE(Dialog->FindControl(id)->isEnabled()) << id;
}

TEST_P(Encoders, AValueThatCanNoLongerBeStoredIsNotTested) {
    Open();
    Choose(CEncSettings::ByValue);
    Script.In<CDLG_NumPad>([this](CDLG_NumPad& pad) {
        const auto hold = Script.Hold();
        Order("lose");
        EXPECT_TRUE(Lists({}));
        pad.Value = 20;
        pad.EndDialog(IDOK);
    });
    Press(CEncSettings::New);
}

TEST_P(Encoders, TheSplitterOfALostInstrumentIsDisconnected) {
    CDLG_EncoderSplitterTest test;
    test.show();
    ASSERT_TRUE(LabelShows(test, test.BoxState, " connected!"));
    Order("lose");
    EXPECT_TRUE(LabelShows(test, test.BoxState, "disconnected!"));
    EXPECT_FALSE(test.FindControl(test.SendData)->isEnabled());
}

TEST_P(Encoders, TheSplitterShowsEachInput) {
    House.preferences.MeasUnit = LengthUnit::Inches;
    CDLG_EncoderSplitterTest test;
    test.show();
    auto& third = test.Control<QComboBox>(test.Encoder + 2);
    ASSERT_TRUE(WaitUntil([&] { return third.count() == 2; }));
    third.setCurrentIndex(1);
    PressKeys(test, {InstrumentKey::F1, InstrumentKey::F3, InstrumentKey::F8});
    ASSERT_TRUE(AllArrived());
    EXPECT_EQ(Instrument.Simulator.Received(4123),
              QList<QByteArray>{QByteArray::fromHex("07000000 05000000"
                                                    "07000000 440065006600610075006c0074000000"
                                                    "05000000 57006800650065006c000000")});
    Order("roll -127 3");
    EXPECT_TRUE(LabelShows(test, test.Position + 2, "Position: -10.00in"));
    EXPECT_TRUE(LabelShows(test, test.Ticks + 2, "Ticks: -2540"));
    EXPECT_TRUE(LabelShows(test, test.Ticks + 1, "No Data"));
    Order("encoder off 3");
    EXPECT_TRUE(LabelShows(test, test.State + 2, "Not-Active"));
    EXPECT_EQ(test.Control<QLabel>(test.State).text(), "Active");
    Order("encoder off");
    EXPECT_TRUE(LabelShows(test, test.BoxState, "disconnected!"));

    test.close();
    ASSERT_TRUE(AllArrived());
    EXPECT_EQ(Instrument.Simulator.Received(4136).back(), QByteArray(4, 0));
    EXPECT_EQ(Instrument.Simulator.Received(4097).back(), QByteArray(1, 0));
}
