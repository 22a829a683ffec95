#pragma once

#include "app/app_test_support.h"
#include "ascan/ctl_ascan_z8m1.h"
#include "link/active_screen.h"
#include "setup/pulser/button_states.h"
#include "setup/pulser/measure_panel.h"
#include "setup/pulser/pulrec_dlg.h"
#include "support/connected_instrument.h"
#include "ui/message_box.h"
#include "ui/num_pad.h"
#include "ui/page_menu.h"
#include "ui/param_control.h"

#include <QTest>

#include <gmock/gmock.h>

/// A straight probe on steel, with gate A over the first back wall of the 12 mm plate.
inline void SetUpForPlate(CPulrec& channel) {
    for (const auto& [param, value] : {std::pair{Param::USVelocity, 5920.0F},
                                       {Param::Range, 50},
                                       {Param::DisplayDelay, 0},
                                       {Param::Gain, 30},
                                       {Param::aSwitch, 1},
                                       {Param::aStart, 3},
                                       {Param::aWidth, 12},
                                       {Param::MeasMode, ValueOf(MeasuringMode::Peak)}})
        channel.ChangeParamValue(param, value);
    channel.SetChoice(ReadoutKind::SoundPathA);
}

/// Works with a shown pulser/receiver screen by touch and keys.
struct PulserOperator {
    CPulrecDlg* Screen = nullptr;

    CPulrec& Channel() const { return Screen->Channel(); }
    float Value(Param param) const { return Channel().GetParamFloat(param); }
    template <class T = QWidget>
    T& Control(int id) const {
        return Screen->Control<T>(id);
    }
    CSmallButton& Button(PulserButton id) const { return Control<CSmallButton>(int(id)); }
    CCTL_AScanZ8M1& AScan() const { return Control<CCTL_AScanZ8M1>(1022); }
    CCTL_AScanZ8M1& Reference() const { return Control<CCTL_AScanZ8M1>(1100); }
    MeasurePanel& Measure() const { return Control<MeasurePanel>(1031); }
    CParamControl& Slot(int slot) const { return Control<CParamControl>(1016 + slot); }

    /// What was asked for in passing has happened, and is shown.
    static void Settle() {
        for (int turn = 0; turn < 3; ++turn)
            QCoreApplication::processEvents();
    }
    static void Touch(QWidget& control, QPoint place = {}) {
        Settle();
        EXPECT_TRUE(control.isVisible() && control.isEnabled()) << ControlId(&control);
        QTest::mouseClick(&control, Qt::LeftButton, {}, place);
        Settle();
    }
    void Touch(PulserButton id) const { Touch(Control(int(id))); }
    /// The screen obeys once it has A-scans of its settings.
    void PressFreeze() const {
        const FreezeMode before = Channel().Freeze;
        Touch(PulserButton::Freeze);
        EXPECT_TRUE(WaitUntil([&] { return Channel().Freeze != before; }));
        Settle();
    }
    void ShowPage(int page) const {
        QWidget& menu = Control(1024);
        Touch(menu, {menu.width() * (2 * page + 1) / 16, 10});
    }
    void Keys(std::initializer_list<Qt::Key> keys) const {
        for (const Qt::Key key : keys) {
            QTest::keyClick(Screen, key);
            Settle();
        }
    }
    void Set(Param param, float value) const {
        Channel().ChangeParamValue(param, value);
        Settle();
    }
    /// Looks at what lies farther right, by this part of the display. A second later it is back.
    void DragTrace(double part) const {
        const QPoint from(AScan().width() * (part > 0 ? 9 : 1) / 10, 12);
        QTest::mousePress(&AScan(), Qt::LeftButton, {}, from);
        const QPoint to(from.x() - int(part * AScan().width()), from.y());
        QMouseEvent move(QEvent::MouseMove, to, AScan().mapToGlobal(to), Qt::NoButton,
                         Qt::LeftButton, {});
        QCoreApplication::sendEvent(&AScan(), &move);
        QTest::mouseRelease(&AScan(), Qt::LeftButton, {}, to);
        Settle();
    }
    /// The question about a DAC point; it comes with an A-scan that belongs to the settings.
    [[nodiscard]] CDLG_MessageBox* DacQuestion() const {
        CDLG_MessageBox* question = nullptr;
        WaitUntil([&] { return (question = Screen->findChild<CDLG_MessageBox*>()) != nullptr; });
        return question;
    }
    /// Answers it once its echo has the right height.
    [[nodiscard]] bool ConfirmDacPoint() const {
        return DacQuestion() && WaitUntil([&] {
                   Keys({Qt::Key_Return});
                   return !Screen->findChild<CDLG_MessageBox*>();
               });
    }
    /// The number that the readout shows comes this close.
    [[nodiscard]] testing::AssertionResult Reads(double expected, double tolerance) const {
        static const QRegularExpression number("^-?[0-9.]+");
        if (WaitUntil([&] {
                const auto match = number.match(Measure().Value());
                return match.hasMatch() &&
                       std::abs(match.captured().toDouble() - expected) <= tolerance;
            }))
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << "it reads " << Measure().Value().toStdString();
    }
    /// The highest point of what is drawn between two sound paths, as a part of the screen.
    float HeightBetween(const CCTL_AScan& view, float from, float to) const {
        const std::vector<float>& trace = view.Drawing.Trace;
        const auto at = [&](float path) {
            return trace.begin() + int(path / Value(Param::Range) * float(trace.size()));
        };
        return trace.empty() ? 0 : *std::max_element(at(from), at(to)) / 511;
    }
};

/// The live screen on the simulated plate. The parameter is the hardware generation.
class LivePulser : public testing::TestWithParam<int>, public PulserOperator {
protected:
    void Open(const ScreenSetup& setup = {}) {
        m_screen = std::make_unique<CPulrecDlg>();
        Screen = m_screen.get();
        Screen->SetUp(setup);
        Screen->show();
        AwaitRecords();
    }
    /// Until the screen shows an A-scan that was taken after all that has happened so far.
    void AwaitRecords() {
        struct : MessageTarget {
            intptr_t OnMessage(const Message& message) override {
                Records += message.id == MessageId::AScanData;
                return Send(To, message);
            }
            TargetRef To;
            int Records = 0;
        } counter;
        counter.To = Screen;
        const ActiveScreenScope listening(&counter);
        ASSERT_TRUE(WaitUntil([&] { return counter.Records >= 4; }));
        ASSERT_TRUE(WaitUntil([&] { return Button(PulserButton::Next).isEnabled(); }));
    }
    void Close() { m_screen.reset(); }
    void SetUp() override {
        LoadScanTypeSettings({});
        SetUpForPlate(GetActivePulrec());
        Order("probe 20");
    }
    void Order(const QString& order) { Instrument.Simulator.Order(order); }
    [[nodiscard]] bool InstrumentHas(Param param, float value) {
        return WaitUntil(
            [&] { return Instrument.Simulator.Channel().Params[size_t(param)] == value; });
    }

    static constexpr double OneSample = 50.0 / 400 + 0.05; ///< mm, and the readout's rounding
    AppHouse House;
    KeyRouter Router{qApp};
    ConnectedInstrument Instrument{{.Generation = int16_t(GetParam())}};

private:
    std::unique_ptr<CPulrecDlg> m_screen;
};
