#include "ui/modeless_notice.h"

#include "foundation/language.h"
#include "foundation/logger.h"
#include "ui/modal.h"
#include "ui/progress.h"
#include "ui/unattended.h"
#include "ui/under_way.h"

#include <QApplication>
#include <QPointer>
#include <QTimer>

/// A display of progress may go at any moment, and would take a message with it.
QWidget* FrontDialogOf(QWidget* window) {
    for (QDialog* dialog : window->findChildren<QDialog*>())
        if (dialog->isModal() && dialog->isVisible() && !qobject_cast<CProgressDlg*>(dialog))
            return FrontDialogOf(dialog);
    return window;
}

void BringToFront(QWidget* window) {
    window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
    window->raise();
    QWidget* front = FrontDialogOf(window);
    front->raise();
    front->activateWindow();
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

class DeviceNews : public ModelessNotice {
public:
    DeviceNews(QWidget* window, Notice notice)
        : ModelessNotice(window ? FrontDialogOf(window) : nullptr, std::move(notice)),
          m_window(window) {}

protected:
    void OnKey(InstrumentKey key) override {
        using enum InstrumentKey;
        if (key != F8 && key != F12)
            return ModelessNotice::OnKey(key);
        // Not at once: the window may close the box.
        QTimer::singleShot(0, qApp, [window = m_window, key] {
            if (auto* scan = dynamic_cast<IUnderWay*>(window.data()); scan && key == F8)
                scan->StopScan();
            else if (auto* screen = dynamic_cast<CBaseDialog*>(window.data());
                     screen && key == F12 && !IsBlocked(screen))
                screen->OnMessage({MessageId::InstrumentKey, int(key)});
        });
    }

private:
    const QPointer<QWidget> m_window;
};

CNoticeBox* Open(ModelessNotice* box) {
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->TakeKeys();
    box->Create();
    return box;
}
} // namespace

CNoticeBox* ShowModelessNotice(QWidget* window, Notice notice) {
    return Open(new ModelessNotice(window ? FrontDialogOf(window) : nullptr, std::move(notice)));
}

CNoticeBox* TellDeviceNews(QWidget* window, Notice notice) {
    Logger().Log(CLogger::LevelWarning,
                 QStringList{notice.Text, notice.Path, notice.Reason}.join(u' '));
    if (Provide<Unattended>::Current())
        return nullptr;
    notice.Buttons = {{IDOK, LangText(Text::Ok)}};
    return Open(new DeviceNews(window, std::move(notice)));
}
