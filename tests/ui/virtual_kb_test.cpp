#include "support/box_reader.h"
#include "ui/buttons.h"
#include "ui/name_dialog.h"
#include "ui/virtual_kb.h"

#include <QLineEdit>
#include <QTest>
#include <QTimer>

#include <gtest/gtest.h>

namespace {

struct KeyboardWithEdit : QWidget {
    KeyboardWithEdit() {
        resize(600, 240);
        Edit.setGeometry(0, 0, 600, 30);
        Keys.setGeometry(0, 40, 600, 200);
        Keys.SetTarget(&Edit);
        show();
    }
    CSmallButton* Key(const QString& label) {
        for (CSmallButton* key : Keys.findChildren<CSmallButton*>())
            if (key->text() == label)
                return key;
        return nullptr;
    }
    void Touch(std::initializer_list<const char*> labels) {
        for (const char* label : labels) {
            CSmallButton* key = Key(QString::fromUtf8(label));
            ASSERT_TRUE(key) << label;
            QTest::mouseClick(key, Qt::LeftButton);
        }
    }
    QLineEdit Edit{this};
    CVirtualKB Keys{this};
};

} // namespace

TEST(VirtualKeyboard, TypesIntoItsEdit) {
    KeyboardWithEdit window;
    window.Touch({"w", "Shift", "E", "Shift", "2"});
    EXPECT_EQ(window.Edit.text(), QStringLiteral("wE2"));
    window.Edit.setCursorPosition(1);
    window.Touch({"Del", "EN", "y", "ß"});
    EXPECT_EQ(window.Edit.text(), QStringLiteral("wyß2"));
}

TEST(VirtualKeyboard, AccentsWaitForTheirLetter) {
    KeyboardWithEdit window;
    window.Touch({"EN", "´", "e", "^", "x", "´", "´"});
    EXPECT_EQ(window.Edit.text(), QStringLiteral("é^x´"));
}

TEST(VirtualKeyboard, ShowsTheKeysOfARealOne) {
    KeyboardWithEdit window;
    QTest::keyPress(&window.Edit, Qt::Key_Q, {}, 0);
    EXPECT_TRUE(window.Key(QStringLiteral("q"))->IsPressed());
    QTest::keyRelease(&window.Edit, Qt::Key_Q);
    EXPECT_FALSE(window.Key(QStringLiteral("q"))->IsPressed());
    EXPECT_EQ(window.Edit.text(), QStringLiteral("q"));
    QTest::keyPress(&window.Edit, Qt::Key_Q, {}, 0);
    QFocusEvent leave(QEvent::FocusOut);
    QCoreApplication::sendEvent(&window.Edit, &leave);
    EXPECT_FALSE(window.Key(QStringLiteral("q"))->IsPressed()) << "its release goes elsewhere";
}

TEST(NameDialog, RefusesNamesThatAreTaken) {
    struct Case {
        const char* name;
        const char* typed;
        bool withList;
        int result; ///< 0: the dialog stays open
    };
    const Case cases[] = {
        {"", "  ", true, 0},   {"Enc1", "ENC1", true, IDCANCEL}, {"", "default", true, 0},
        {"", "enc2", true, 0}, {"", " Enc3 ", true, IDOK},       {"", "Default", false, IDOK},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.typed);
        CEncNameDlg dialog;
        dialog.Name = QString::fromLatin1(c.name);
        if (c.withList)
            dialog.UsedNames = {QStringLiteral("Enc1"), QStringLiteral("Enc2")};
        dialog.Create();
        dialog.findChild<QLineEdit*>()->setText(QString::fromLatin1(c.typed));
        QTimer::singleShot(0, &dialog, [] { // the box that refuses
            if (auto* box = OpenBox())
                box->reject();
        });
        QTest::mouseClick(dialog.FindControl(IDOK), Qt::LeftButton);
        EXPECT_EQ(dialog.isVisible() ? 0 : dialog.result(), c.result);
        if (c.result == IDOK) {
            EXPECT_EQ(dialog.Name, QString::fromLatin1(c.typed).trimmed());
        }
    }
}
