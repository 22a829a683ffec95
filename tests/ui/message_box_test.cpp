#include "foundation/exceptions.h"
#include "support/box_reader.h"
#include "ui/buttons.h"
#include "ui/message_box.h"
#include "ui/notice_box.h"
#include "ui/zoom.h"

#include <QLabel>
#include <QTest>
#include <QTimer>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

/// A screen that asks and goes on working.
struct Screen : CBaseDialog {
    Screen() : CBaseDialog({.Size = {400, 300}}) { show(); }
    std::vector<int> Answers;
    intptr_t OnMessage(const Message& message) override {
        if (message.id == MessageId::MessageBoxAnswer)
            Answers.push_back(message.code);
        return CBaseDialog::OnMessage(message);
    }
};

CSmallButton* Button(const QWidget& box, const char* text) {
    for (CSmallButton* button : box.findChildren<CSmallButton*>())
        if (button->isVisible() && button->text() == QLatin1String(text))
            return button;
    return nullptr;
}

const MessageBoxContent Question = {.Caption = QStringLiteral("Scan"),
                                    .Text = QStringLiteral("Replace it?"),
                                    .Button1 = QStringLiteral("Add"),
                                    .Button2 = QStringLiteral("Replace"),
                                    .Button1Keys = {InstrumentKey::Enter},
                                    .Button2Keys = {InstrumentKey::F2}};

} // namespace

TEST(MessageBox, ScreenLearnsTheAnswerWhenTheBoxHasHandledIt) {
    Screen screen;
    auto box = std::make_unique<CDLG_MessageBox>(&screen);
    box->SetContent(Question);
    box->Create();
    QTest::mouseClick(Button(*box, "Replace"), Qt::LeftButton);
    EXPECT_TRUE(screen.Answers.empty()) << "the screen may delete the box when it hears of it";
    EXPECT_FALSE(box->isVisible());
    QCoreApplication::processEvents();
    EXPECT_THAT(screen.Answers, ElementsAre(1));
}

TEST(MessageBox, KeysAnswer) {
    KeyRouter router(qApp);
    struct Case {
        bool cancel;
        Qt::Key key;
        int answer; ///< -1: the box stays
    };
    const Case cases[] = {{true, Qt::Key_Escape, 2},
                          {false, Qt::Key_Escape, -1},
                          {false, Qt::Key_Return, 0},
                          {false, Qt::Key_F2, 1},
                          {false, Qt::Key_F3, -1}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.key);
        Screen screen;
        CDLG_MessageBox box(&screen);
        MessageBoxContent content = Question;
        content.Cancel = c.cancel;
        box.SetContent(content);
        box.Create();
        QTest::keyClick(&box, c.key);
        EXPECT_EQ(box.Answer(), c.answer);
        EXPECT_EQ(box.isVisible(), c.answer == -1);
        EXPECT_EQ(KeyTargetOf(&screen) == TargetRef(&box), box.isVisible());
    }
}

TEST(MessageBox, TabBeginsWithTheFirstButton) {
    KeyRouter router(qApp);
    Screen screen;
    CDLG_MessageBox box(&screen);
    box.SetContent(Question);
    box.Create();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&box));
    for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Return})
        QTest::keyClick(QApplication::focusWidget(), key);
    EXPECT_EQ(box.Answer(), 0);
    EXPECT_FALSE(box.isVisible());
}

TEST(MessageBox, StaysOpenWhereItIsToldTo) {
    Screen screen;
    CDLG_MessageBox box(&screen);
    MessageBoxContent content = Question;
    content.CloseOnAnswer = false;
    content.Cancel = true;
    box.SetContent(content);
    box.Create();
    QTest::mouseClick(Button(box, "Add"), Qt::LeftButton);
    QTest::mouseClick(Button(box, "Add"), Qt::LeftButton);
    EXPECT_TRUE(box.isVisible());
    box.close(); // as the desktop does: the same as Cancel
    EXPECT_FALSE(box.isVisible());
    QCoreApplication::processEvents();
    EXPECT_THAT(screen.Answers, ElementsAre(0, 0, 2));
}

TEST(MessageBox, IsAsHighAsItsTextAndHoldsItsButtons) {
    int before = 0;
    for (const int words : {3, 40, 120}) {
        CDLG_MessageBox box;
        MessageBoxContent content = Question;
        content.Cancel = true;
        content.Text = QStringLiteral("inspection ").repeated(words);
        box.SetContent(content);
        box.SetPlacement([] { return QRect(100, 100, 300, 100); });
        box.Create();
        EXPECT_GT(box.height(), before);
        before = box.height();
        const QLabel* text = box.findChild<QLabel*>();
        EXPECT_GE(text->height(), text->heightForWidth(text->width())) << "the text is cut off";
        int right = 0;
        for (const CSmallButton* button : box.findChildren<CSmallButton*>()) {
            EXPECT_GE(button->x(), right);
            right = button->geometry().right();
        }
        EXPECT_LT(right, box.ClientRect().width());
    }
}

TEST(MessageBox, StandardBoxesReturnWhatWasPressed) {
    QWidget owner;
    owner.show();
    const auto press = [](int button) {
        QTimer::singleShot(0, qApp, [button] {
            auto* box = OpenBox();
            ASSERT_TRUE(box);
            if (button < 0)
                QTest::keyClick(box, Qt::Key_Escape);
            else
                PressButton(*box, size_t(button));
        });
    };
    press(1);
    EXPECT_EQ(ModalMessageBox(&owner, QStringLiteral("Go on?"), MessageIcon::Question,
                              MessageButtons::YesNo),
              IDNO);
    press(-1);
    EXPECT_EQ(ModalMessageBox(&owner, QStringLiteral("Go on?"), MessageIcon::Question,
                              MessageButtons::YesNoCancel),
              IDCANCEL);
    press(-1);
    EXPECT_EQ(ModalMessageBox(&owner, QStringLiteral("Leave it as it is?"), MessageIcon::Question,
                              MessageButtons::YesUnlessNo),
              IDYES);
    const QStringList labels = {QStringLiteral("First"), QStringLiteral("Second")};
    press(1);
    EXPECT_EQ(MessageBoxWithCustomButtons(&owner, QStringLiteral("Which?"), labels), 2);
}

TEST(MessageBox, AQuestionShowsItsTextWholeOnSmallAndLargeDisplays) {
    const Notice notice = {.Text =
                               QStringLiteral("What had not been saved is in\n\n/home/inspector/"
                                              "Documents/Results/Strips/plate 0001.lmss")
                                   .repeated(3),
                           .Path = "/stick/a.lbsi",
                           .Reason = QStringLiteral("no space is left ").repeated(6),
                           .Buttons = {{IDOK, "OK"}}};
    for (int percent = 60; percent <= 300; percent += 3) {
        QWidget owner;
        ZoomControls(owner, percent / 100.);
        CNoticeBox box(&owner, notice);
        box.Create();
        for (const QLabel* text : box.findChildren<QLabel*>())
            EXPECT_GE(text->height(), text->heightForWidth(text->width()))
                << percent << " %: " << text->text().toStdString();
    }
}

TEST(MessageBox, AFailureSaysWhatWhereAndWhy) {
    BoxReader boxes;
    const auto fail = [] {
        return GuardFileOperation(
            []() -> ResultCode { throw ResultException(ResultCode::SystemError, ENOSPC); });
    };
    TellFailure(nullptr, "Not saved.", "/stick/a.lbsi", ResultCode::Cancelled);
    TellFailure(nullptr, "Not saved.", "/stick/a.lbsi", fail());
    ShowResultMessage(nullptr, ResultCode::FileMissing);
    EXPECT_THAT(boxes.Texts,
                ElementsAre("Not saved.\n/stick/a.lbsi\nNo space left on device (0x0000001c)",
                            "File does not exist. (0x00000011)"));
}
