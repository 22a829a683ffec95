#pragma once

#include "app/app_test_support.h"
#include "app/motor_client_desk.h"
#include "app/navigation.h"
#include "app/settings_menu.h"
#include "pulser/pulser_test_support.h"
#include "setup/cscan/setup_page.h"
#include "support/dialog_script.h"
#include "support/motor_client_record.h"

#include <QLabel>
#include <QTemporaryDir>

/// The program on a simulated instrument, with the stand-in as its motor-control client. The
/// parameter is the hardware generation.
class SetupPages : public testing::TestWithParam<int> {
protected:
    SetupPages() { m_boxes.AnswersNews = false; }

    void UseInches() { ChangeUnit(LengthUnit::Inches); }
    void Order(const QString& order) { m_instrument.Simulator.Order(order); }
    QList<QByteArray> Received(Command code) { return m_instrument.Simulator.Received(int(code)); }

    static CBaseDialog& Screen() { return *NavigationScreen(); }
    [[nodiscard]] static bool Reaches(ScreenCode code) {
        return WaitUntil([=] {
            const auto* screen = dynamic_cast<IScreen*>(NavigationScreen());
            return screen && screen->Setup().Code == code && Screen().isEnabled();
        });
    }
    /// As if the screen of this code had been left.
    [[nodiscard]] bool Step(ScreenCode from, int result, ScreenCode to) {
        m_navigation.Navigate(NavigationScreen(), from, result);
        return WaitUntil([&, before = QPointer(NavigationScreen())] { return !before; }) &&
               Reaches(to);
    }
    /// From the menu to the pulser/receiver screen, with gate A over the plate's back wall.
    void OpenChannel(int choice, ScreenCode code) {
        ASSERT_TRUE(Step(ScreenCode::CScanMenu, choice, code));
        if (!GetActivePulrec().InInches())
            return SetUpForPlate(GetActivePulrec());
        for (const auto& [param, value] : {std::pair{Param::Range, 2.0F},
                                           {Param::aSwitch, 1},
                                           {Param::aStart, 0.1F},
                                           {Param::aWidth, 0.4F}})
            GetActivePulrec().ChangeParamValue(param, value);
    }

    static bool IsEnabled(int id) { return Screen().FindControl(id)->isEnabled(); }
    /// As soon as it can be pressed.
    static void Click(auto id) {
        ASSERT_TRUE(WaitUntil([=] { return IsEnabled(int(id)); }, 20'000)) << int(id);
        Screen().Control<QAbstractButton>(int(id)).click();
    }
    static CPulrecParam& ParamOf(int id) { return *Screen().Control<CParamControl>(id).GetParam(); }
    static QString TextOf(int id) { return Screen().Control<QLabel>(id).text(); }
    [[nodiscard]] static testing::AssertionResult Shows(int id, const QString& text) {
        if (WaitUntil([&] { return TextOf(id) == text; }, 20'000))
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << "it shows " << TextOf(id).toStdString();
    }
    /// The texts of the popups that are open.
    static QStringList Popups() {
        QStringList texts;
        for (const auto* box : Screen().findChildren<CDLG_MessageBox*>())
            if (box->isVisible())
                texts << box->Control<QLabel>(1177).text();
        return texts;
    }
    [[nodiscard]] static bool PopsUp(Text text) {
        return WaitUntil([=] { return Popups() == QStringList{LangText(text)}; });
    }
    /// Until the screen has heard of all that has happened so far.
    static void AwaitRecords() {
        struct : MessageTarget {
            intptr_t OnMessage(const Message& message) override {
                Records += message.id == MessageId::AScanData;
                return Send(NavigationScreen(), message);
            }
            int Records = 0;
        } counter;
        const ActiveScreenScope listening(&counter);
        ASSERT_TRUE(WaitUntil([&] { return counter.Records >= 4; }));
    }
    QStringList Heard() const { return m_heard.Lines(); }
    [[nodiscard]] testing::AssertionResult Hears(const QString& line) const {
        if (WaitUntil([&] { return Heard().contains(line); }))
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << "it heard " << Heard().join(u'|').toStdString();
    }

    QTemporaryDir m_folder;
    MotorClientRecord m_heard;
    AppHouse m_house;
    KeyRouter m_keys{qApp};
    ConnectedInstrument m_instrument{{.Generation = int16_t(GetParam())}};
    CMotorClient m_motor{{.Program = "MotionAgent"}};
    MotorClientDesk m_desk{m_motor};
    CNavigation m_navigation;
    BoxReader m_boxes;
};
