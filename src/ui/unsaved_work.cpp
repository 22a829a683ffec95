#include "ui/unsaved_work.h"

#include "foundation/language.h"
#include "ui/message_box.h"
#include "ui/picker.h"
#include "ui/screen_tools.h"

#include <QDialog>
#include <QPointer>

int AskToSave(QWidget* window, const QString& question) {
    return CNoticeBox(window, {.Text = question,
                               .Icon = MessageIcon::Question,
                               .Buttons = {{IDYES, LangText(Text::Save)},
                                           {IDNO, LangText(Text::DiscardWork)},
                                           {IDCANCEL, LangText(Text::Cancel)}}})
        .DoModal();
}

bool MayDelete(QWidget* window, Text question) {
    return !HasUnsavedWork(window) || Agrees(window, question);
}

static bool HasOwnWork(const QWidget* window) {
    const auto* holder = dynamic_cast<const IUnsavedWork*>(window);
    return holder && !holder->SaveQuestion().isEmpty();
}

/// A dialog with work of its own that stands over the window, and would go with it.
static QPointer<QDialog> DialogWithWork(const QWidget* window) {
    for (QDialog* dialog : window->findChildren<QDialog*>())
        if (dialog->isVisible() && HasOwnWork(dialog))
            return dialog;
    return {};
}

/// Nothing is lost with these, and none of them may stand between the operator and a question.
static void CancelIdleDialogs(const QWidget* window) {
    for (const QPointer<QDialog> dialog : window->findChildren<QDialog*>())
        if (dialog && dialog->isVisible() && dialog->isModal() &&
            dynamic_cast<const IUnsavedWork*>(dialog.data()))
            dialog->done(QDialog::Rejected);
}

bool HasUnsavedWork(const QWidget* window) {
    return HasOwnWork(window) || DialogWithWork(window);
}

void BeforeLoss(QWidget* window, std::function<void()> then) {
    Picker::LeaveAllOf(*window);
    if (const QPointer<QDialog> dialog = DialogWithWork(window))
        return BeforeLoss(dialog, [=, then = std::move(then)] {
            if (dialog)
                dialog->done(QDialog::Rejected); // it may have borrowed something of the window
            BeforeLoss(window, then);
        });
    if (!HasOwnWork(window))
        return then();
    CancelIdleDialogs(window);
    AfterKey(*window, [window, then = std::move(then)] {
        auto* holder = dynamic_cast<IUnsavedWork*>(window);
        if (const int answer = AskToSave(window, holder->SaveQuestion()); answer == IDYES)
            holder->SaveWork(then);
        else if (answer == IDNO)
            then();
    });
}
