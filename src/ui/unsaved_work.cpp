#include "ui/unsaved_work.h"

#include "foundation/language.h"
#include "ui/file_work.h"
#include "ui/message_box.h"
#include "ui/modeless_notice.h"
#include "ui/num_pad.h"
#include "ui/picker.h"
#include "ui/screen_tools.h"

#include <QDialog>
#include <QPointer>

std::pair<Text, Text> IUnsavedWork::SaveAnswers() const {
    return {Text::Save, Text::DiscardWork};
}

/// Save is IDYES, Discard IDNO; Esc is Cancel.
static int AskToSave(QWidget* window, const IUnsavedWork& work) {
    const auto [save, discard] = work.SaveAnswers();
    return CNoticeBox(window, {.Text = work.SaveQuestion(),
                               .Icon = MessageIcon::Question,
                               .Buttons = {{IDYES, LangText(save)},
                                           {IDNO, LangText(discard)},
                                           {IDCANCEL, LangText(Text::Cancel)}}})
        .DoModal();
}

static bool HasOwnWork(const QWidget* window) {
    const auto* holder = dynamic_cast<const IUnsavedWork*>(window);
    return holder && !holder->SaveQuestion().isEmpty();
}

/// Dialogs that hold work and would go with the window, the topmost first.
static QList<QPointer<QDialog>> WorkDialogsOver(const QWidget* window) {
    QList<QPointer<QDialog>> dialogs;
    for (QDialog* dialog : window->findChildren<QDialog*>())
        if (dialog->isVisible() && dynamic_cast<const IUnsavedWork*>(dialog))
            dialogs.prepend(dialog);
    return dialogs;
}

bool HasUnsavedWork(const QWidget* window) {
    return HasOwnWork(window) || std::ranges::any_of(WorkDialogsOver(window), HasOwnWork);
}

/// What the operator has agreed to lose, as it was then.
using DiscardedWork = std::map<const QWidget*, QByteArray>;

static QByteArray WorkOf(const QWidget* holder) {
    const auto* file = dynamic_cast<const FileWork*>(holder);
    return dynamic_cast<const IUnsavedWork&>(*holder).SaveQuestion().toUtf8() +
           (file ? file->Evaluation() : QByteArray());
}

/// Asks about one after the other, and looks at all again after each: what was settled may have
/// been changed meanwhile, or another one has taken its file.
static void Settle(const std::function<QWidgetList()>& windows, const DiscardedWork& discarded,
                   const std::function<void()>& then) {
    for (QWidget* window : windows()) {
        if (CDLG_NumPad::IsOpenOver(*window))
            BringToFront(window);
        if (!CDLG_NumPad::TakeAllOver(*window))
            return; // the keypad has the keys, and says why
        Picker::LeaveAllOf(*window);
        QWidgetList holders = {window};
        for (QDialog* dialog : WorkDialogsOver(window))
            holders.insert(holders.size() - 1, dialog);
        const auto holder = std::ranges::find_if(holders, [&](const QWidget* each) {
            const auto known = discarded.find(each);
            return HasOwnWork(each) && (known == discarded.end() || known->second != WorkOf(each));
        });
        if (holder == holders.end())
            continue;
        BringToFront(window);
        return AfterKey(*holders.front(), [=, front = holders.front(), holder = *holder] {
            DiscardedWork withThis = discarded;
            withThis[holder] = WorkOf(holder);
            auto& work = dynamic_cast<IUnsavedWork&>(*holder);
            if (const int answer = AskToSave(front, work); answer == IDYES)
                work.SaveWork([=] { Settle(windows, discarded, then); });
            else if (answer == IDNO)
                Settle(windows, withThis, then);
        });
    }
    then();
}

void BeforeLoss(const std::function<QWidgetList()>& windows, const std::function<void()>& then) {
    Settle(windows, {}, then);
}

void BeforeLoss(QWidget* window, std::function<void()> then) {
    const auto only = [window] { return QWidgetList{window}; };
    Settle(only, {}, [window, then = std::move(then)] {
        for (const QPointer<QDialog>& dialog : WorkDialogsOver(window))
            if (dialog)
                dialog->done(QDialog::Rejected); // it may have borrowed something of the window
        then();
    });
}
