#include "foundation/language.h"
#include "model/channel/pulrec.h"
#include "report/texts.h"
#include "ui/num_pad.h"
#include "ui/page_menu.h"
#include "ui/param_control.h"
#include "ui/single_param_dialog.h"
#include "ui/under_way.h"
#include "ui/zoom.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QSignalSpy>
#include <QTest>

#include <gtest/gtest.h>

namespace {

CPulrecParamDesc Offset(float value = 5) {
    CPulrecParamDesc spec;
    spec.Min = 0;
    spec.Max = 10;
    spec.Value = value;
    spec.Steps = {0.5f, 1};
    spec.Decimals = 1;
    return spec;
}

/// Buttons from left to right: down, step size, up.
std::array<CSmallButton*, 3> Buttons(const QWidget& control) {
    auto found = control.findChildren<CSmallButton*>();
    std::ranges::sort(found, {}, [](const CSmallButton* button) { return button->x(); });
    return {found.at(0), found.at(1), found.at(2)};
}

void Press(CSmallButton* button) {
    QTest::mouseClick(button, Qt::LeftButton);
}

/// The one that is open over this widget, or null.
CDLG_NumPad* OpenKeypad(const QWidget& widget) {
    for (auto* pad : widget.findChildren<CDLG_NumPad*>())
        if (pad->isVisible())
            return pad;
    return nullptr;
}

} // namespace

TEST(ParamControl, TheButtonsOfAGrownColumnStandInLine) {
    QWidget area;
    std::array<CParamControl, 6> rows;
    for (int i = 0; i < int(rows.size()); ++i) {
        rows[size_t(i)].setParent(&area);
        rows[size_t(i)].setGeometry(0, 31 * i, 300, 31);
    }
    for (const double zoom : {1.3, 1.63, 1.78}) {
        ZoomControls(area, zoom);
        area.grab(); // which places them
        for (const CParamControl& row : rows)
            for (size_t button = 0; button < 3; ++button)
                EXPECT_EQ(Buttons(row)[button]->x(), Buttons(rows[0])[button]->x()) << zoom;
    }
}

TEST(ParamControl, StepsAParameterBetweenItsLimits) {
    CPulrecParam param;
    param.Setup(Offset(9));
    CParamControl control;
    control.resize(300, 40);
    control.Bind(param);
    control.show();
    const auto [down, size, up] = Buttons(control);

    Press(size);
    EXPECT_EQ(param.StepIndex(), 1);
    Press(up);
    EXPECT_EQ(param.GetValue(), 10);
    EXPECT_FALSE(up->isEnabled());
    Press(down);
    EXPECT_EQ(param.GetValue(), 9);
    EXPECT_TRUE(up->isEnabled());

    param.Enable(false); // by somebody else
    EXPECT_FALSE(up->isEnabled() || down->isEnabled() || size->isEnabled());
}

TEST(ParamControl, AHeldArrowStepsNoParameterThatTakesThePlace) {
    CPulrecParam held, next;
    held.Setup(Offset());
    next.Setup(Offset());
    CParamControl control;
    control.Bind(held);
    control.resize(300, 40);
    control.show();
    CSmallButton* up = Buttons(control)[2];
    QTest::mousePress(up, Qt::LeftButton);
    EXPECT_GT(held.GetValue(), 5);
    control.Bind(next); // a key has turned the page
    QTest::qWait(500);
    QTest::mouseRelease(up, Qt::LeftButton);
    EXPECT_EQ(next.GetValue(), 5);
    Press(up);
    EXPECT_GT(next.GetValue(), 5);
}

TEST(ParamControl, TellsWhichKeyItBelongsTo) {
    CPulrecParam param;
    param.Setup(Offset());
    CParamControl control;
    control.resize(300, 40);
    control.Bind(param);
    control.show();
    QSignalSpy clicks(&control, &CParamControl::Clicked);
    Press(Buttons(control)[0]);
    EXPECT_EQ(clicks.count(), 0);
    const std::tuple<int, int, int> table[] = {{2, -1, 2}, {2, 40, 40}, {7, -1, -1}, {-1, 3, 3}};
    for (const auto& [key, clickId, told] : table) {
        clicks.clear();
        control.SetKeyIndex(key, clickId);
        QTest::mouseClick(&control, Qt::LeftButton, {}, {10, 20});
        EXPECT_EQ(clicks.isEmpty() ? -1 : clicks[0][0].toInt(), told);
    }
}

TEST(ParamControl, TakesATypedValueDownToItsStep) {
    KeyRouter router(qApp);
    CPulrecParam param;
    param.Setup(Offset());
    CParamControl control;
    control.resize(300, 40);
    control.Bind(param);
    control.show();
    QSignalSpy cancelled(&control, &CParamControl::NumericPadCancelled);
    const auto type = [&](Qt::Key last) {
        QTest::mouseDClick(&control, Qt::LeftButton, {}, {10, 20});
        EXPECT_FALSE(OpenKeypad(control)) << "opened inside the click";
        QApplication::processEvents();
        CDLG_NumPad* pad = OpenKeypad(control);
        ASSERT_TRUE(pad);
        QTest::mouseClick(&control, Qt::LeftButton, {}, {10, 20});
        EXPECT_TRUE(pad->isVisible()) << "one click too many";
        for (const Qt::Key key : {Qt::Key_7, Qt::Key_Period, Qt::Key_8, last})
            QTest::keyClick(pad, key);
    };
    type(Qt::Key_Return);
    EXPECT_EQ(param.GetValue(), 7.5f);
    EXPECT_EQ(cancelled.count(), 0);
    type(Qt::Key_Escape);
    EXPECT_EQ(param.GetValue(), 7.5f);
    EXPECT_EQ(cancelled.count(), 1);
}

TEST(ParamControl, TakesASizeAsExactlyAsItIsShown) {
    KeyRouter router(qApp);
    const std::tuple<bool, const char*, float> cases[] = {
        {true, "3.15", 3.15f}, {true, "3.149", 3.15f}, {false, "3.15", 3.0f}};
    for (const auto& [isMeasure, keys, taken] : cases) {
        CPulrecParamDesc size = Offset();
        size.Decimals = 2;
        size.IsMeasure = isMeasure;
        CPulrecParam param;
        param.Setup(size);
        CParamControl control;
        control.Bind(param);
        control.show();
        control.OnEditValue();
        CDLG_NumPad* pad = OpenKeypad(control);
        ASSERT_TRUE(pad);
        QTest::keyClicks(pad->findChild<QLineEdit*>(), QLatin1String(keys));
        QTest::keyClick(pad, Qt::Key_Return);
        EXPECT_EQ(param.GetValue(), taken) << keys;
    }
}

TEST(ParamControl, TheFirstDigitOpensTheKeypadOfTheSelectedOne) {
    KeyRouter router(qApp);
    CDialogNC dialog({.Size = {200, 60}});
    std::array<CPulrecParam, 2> params;
    for (CPulrecParam& param : params) {
        param.Setup(Offset());
        auto* control = new CParamControl;
        dialog.AddControl(control, 10 + int(&param - params.data()));
        control->Bind(param);
        control->SetSelected(&param == &params[1]);
    }
    auto* list = new QComboBox;
    dialog.AddControl(list, 12);
    list->addItems({"none", "7 mm", "5 mm"});
    dialog.show();
    for (QWidget* focused : {static_cast<QWidget*>(&dialog), static_cast<QWidget*>(list)}) {
        params[1].SetValue(5);
        QTest::keyClicks(focused, QStringLiteral("7.5")); // faster than the keypad gets the focus
        EXPECT_EQ(params[1].GetValue(), 5) << "nothing is taken yet";
        QTest::keyClick(&dialog, Qt::Key_Return);
        EXPECT_EQ(params[1].GetValue(), 7.5f);
        EXPECT_EQ(params[0].GetValue(), 5);
        EXPECT_EQ(list->currentIndex(), 0);
    }
    dialog.Control<CParamControl>(11).SetSelected(false);
    QTest::keyClicks(list, QStringLiteral("7"));
    EXPECT_EQ(list->currentText(), "7 mm") << "whoever uses the list itself";
}

namespace {
/// A form with one value, which notes with which one it was asked to work.
struct Form : CDialogNC, IUnderWay {
    Form() : CDialogNC({.Size = {200, 90}}) {
        Value.Setup(Offset());
        AddControl(&Control, 10);
        AddControl(&Work, 11);
        Control.setGeometry(0, 0, 200, 40);
        Work.setGeometry(0, 60, 200, 40);
        Control.Bind(Value);
        Control.SetSelected(true);
        TakeKeys();
        show();
    }
    void OnCommand(int id) override {
        if (id == 11 || id == IDCANCEL)
            Done.push_back(Value.GetValue());
    }
    void OnKey(InstrumentKey key) override {
        if (key == InstrumentKey::F8)
            OnCommand(11);
    }
    bool IsUnderWay() const override { return Runs; }
    CPulrecParam Value;
    CParamControl Control;
    CSmallButton Work;
    std::vector<float> Done;
    bool Runs = false; ///< and the work is to stop that
};
} // namespace

TEST(ParamControl, WhatWorksBesideTheKeypadTakesItsValueFirst) {
    const Texts texts;
    KeyRouter router(qApp);
    const std::pair<const char*, std::function<void(Form&)>> ways[] = {
        {"click", [](Form& form) { Press(&form.Work); }},
        {"key", [](Form& form) { QTest::keyClick(OpenKeypad(form), Qt::Key_F8); }},
        {"key that comes before the keypad has the focus",
         [](Form& form) { QTest::keyClick(&form, Qt::Key_F8); }},
        {"close", [](Form& form) {
             QCloseEvent close;
             QSpontaneKeyEvent::setSpontaneous(&close);
             qApp->notify(&form, &close);
         }}};
    for (const auto& [name, work] : ways) {
        SCOPED_TRACE(name);
        Form form;
        QTest::keyClicks(&form, QStringLiteral("7.5"));
        work(form);
        EXPECT_EQ(form.Done, std::vector{7.5f});
        EXPECT_FALSE(OpenKeypad(form));

        QTest::keyClicks(&form, QStringLiteral("42"));
        work(form);
        EXPECT_EQ(form.Done.size(), 1) << "done with another value than the one that was typed";
        ASSERT_TRUE(OpenKeypad(form));
        QTest::keyClick(&form, Qt::Key_9);
        work(form);
        EXPECT_EQ(form.Done, (std::vector{7.5f, 9.0f}));

        form.Runs = true;
        QTest::keyClicks(&form, QStringLiteral("42"));
        work(form);
        EXPECT_EQ(form.Done.size(), 3) << "Stop waits for nothing";
        EXPECT_EQ(form.Value.GetValue(), 9);
        form.Control.OnEditValue(); // just now, and nothing is typed
        work(form);
        EXPECT_EQ(form.Done.size(), 4);
    }
}

TEST(ParamControl, TellsScreenReadersItsNameAndValue) {
    const Texts texts;
    LetControlsSpeak();
    CPulrec channel;
    CParamControl control;
    control.SetChannel(&channel);
    control.Bind(channel.At(Param::Gain));
    QAccessibleInterface* spoken = QAccessible::queryAccessibleInterface(&control);
    ASSERT_TRUE(spoken);
    EXPECT_EQ(spoken->text(QAccessible::Name), LangText(Text::Gain));
    EXPECT_EQ(spoken->text(QAccessible::Value), QStringLiteral("30 dB"));
    ASSERT_TRUE(spoken->valueInterface());
    spoken->valueInterface()->setCurrentValue(42.5);
    EXPECT_EQ(channel.GetParamFloat(Param::Gain), 42.5f);
    ASSERT_EQ(spoken->childCount(), 3);
    CSmallButton picture;
    picture.setToolTip(QStringLiteral("Open"));
    EXPECT_EQ(QAccessible::queryAccessibleInterface(&picture)->text(QAccessible::Name), "Open");
}

TEST(ParamControl, StepsWhatStandsOnTheChosenPage) {
    CPulrec channel;
    CMenuControl pages;
    pages.resize(800, 40);
    pages.SetChannel(&channel);
    pages.show();
    CParamControl control;
    control.resize(300, 40);
    control.SetChannel(&channel);
    pages.SelectPage(0);
    control.Bind(channel.At(channel.PageParam(channel.CurrentPage(), 0)));
    const float before = control.GetParam()->GetValue();
    control.show();
    Press(Buttons(control)[2]);
    EXPECT_GT(control.GetParam()->GetValue(), before);

    QSignalSpy selected(&pages, &CMenuControl::PageSelected);
    QTest::mouseClick(&pages, Qt::LeftButton, {}, {250, 20});
    QTest::mouseClick(&pages, Qt::LeftButton, {}, {250, 20}); // selected already
    EXPECT_EQ(selected.count(), 1);
    EXPECT_EQ(channel.CurrentPage(), 2);
}

TEST(SingleParamDialog, EditsWithKeysAndSavesOrDiscards) {
    struct Dialog : CDLGT_SingleParam {
        CPulrecParamDesc GetParamSpec() override { return Offset(); }
        void OnSave() override { Saved = m_param.GetValue(); }
        float Saved = -1;
    };
    KeyRouter router(qApp);
    Dialog saved;
    saved.show();
    for (const Qt::Key key :
         {Qt::Key_Up, Qt::Key_Right, Qt::Key_Right, Qt::Key_Left, Qt::Key_Return})
        QTest::keyClick(&saved, key);
    EXPECT_EQ(saved.Saved, 6);
    EXPECT_EQ(saved.result(), IDOK);

    Dialog discarded;
    discarded.show();
    QTest::keyClick(&discarded, Qt::Key_Escape);
    EXPECT_EQ(discarded.Saved, -1);
    EXPECT_EQ(discarded.result(), IDCANCEL);
    EXPECT_FALSE(discarded.isVisible());
}
