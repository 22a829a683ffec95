#include "support/dialog_script.h"
#include "support/wait_until.h"
#include "ui/notice_box.h"
#include "ui/unsaved_work.h"

namespace {

template <class Base>
struct Holder : Base, IUnsavedWork {
    using Base::Base;
    QString SaveQuestion() const override { return Question; }
    void SaveWork(std::function<void()>) override {}
    QString Question;
};

} // namespace

TEST(UnsavedWork, IsAskedAboutAlsoBelowADialogThatHoldsNone) {
    Holder<QWidget> window;
    window.Question = QStringLiteral("Save?");
    window.show();
    Holder<QDialog> idle(&window);
    idle.setModal(true);
    idle.show();
    DialogScript script;
    script.Press<CNoticeBox>(IDNO);
    bool closed = false;
    BeforeLoss(&window, [&] { closed = true; });
    EXPECT_TRUE(WaitUntil([&] { return closed; }, 5000));
    EXPECT_FALSE(idle.isVisible());
}
