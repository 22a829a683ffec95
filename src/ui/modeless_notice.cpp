#include "ui/modeless_notice.h"

#include "ui/progress.h"

#include <algorithm>

/// A display of progress may go at any moment, and would take a message with it.
QWidget* FrontDialogOf(QWidget* window) {
    for (QDialog* dialog : window->findChildren<QDialog*>())
        if (dialog->isModal() && dialog->isVisible() && !qobject_cast<CProgressDlg*>(dialog))
            return FrontDialogOf(dialog);
    return window;
}

bool IsBehindDialog(const QWidget& window) {
    return std::ranges::any_of(window.findChildren<QDialog*>(), [](const QDialog* dialog) {
        return dialog->isModal() && dialog->isVisible();
    });
}

namespace {
class ModelessNotice : public CNoticeBox {
public:
    using CNoticeBox::CNoticeBox;

protected:
    void OnKey(InstrumentKey key) override {
        if (key == InstrumentKey::Enter)
            OnCommand(Content().Buttons.at(Content().Default).Result);
        else if (key == InstrumentKey::Escape)
            OnCommand(Content().Buttons.back().Result);
    }
};
} // namespace

CNoticeBox* ShowModelessNotice(QWidget* window, Notice notice) {
    auto* box = new ModelessNotice(window ? FrontDialogOf(window) : nullptr, std::move(notice));
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->TakeKeys();
    box->Create();
    return box;
}
