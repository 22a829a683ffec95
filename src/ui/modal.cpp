#include "ui/modal.h"

#include "ui/base_dialog.h"
#include "ui/gray_cover.h"
#include "ui/unattended.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QTimer>

namespace {

/// One call of RunModal that has not returned. Its dialog may be hidden or gone already.
struct ModalRun {
    QPointer<QDialog> Dialog;
    QList<const QWidget*> Owners = {};
    QPointer<QWidget> Veil = {};
    bool Cancelled = false;
};

/// Somebody waits until no more than `Keep` runs are left.
struct Unwinding {
    size_t Keep;
    std::function<void()> Then;
};

/// The runs, the latest last. While there are any it watches the input of the whole program.
class ModalStack : public QObject {
public:
    int Execute(QDialog& dialog);
    /// How many runs lie beneath the first one of this window; all of them if it has none.
    size_t RunsBeneath(const QWidget* window) const;
    size_t Size() const { return m_runs.size(); }
    void Unwind(size_t keep, std::function<void()> then);

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    bool IsWaiting(const QWidget* window) const;
    void UpdateVeils();
    void RaiseLatest() const;
    void KeepFocusOn(QWidget* owner);
    void StepSoon();
    void Step();

    std::vector<ModalRun*> m_runs;
    std::vector<Unwinding> m_unwindings;
    QElapsedTimer m_sinceEnd; ///< of the last run
};

ModalStack& Modals() {
    static ModalStack stack;
    return stack;
}

int ModalStack::Execute(QDialog& dialog) {
    if (!m_unwindings.empty() || Provide<Unattended>::Current())
        return IDCANCEL;
    ModalRun run{&dialog};
    for (const QWidget* owner = dialog.parentWidget(); owner; owner = owner->parentWidget())
        run.Owners << owner;
    const QPointer owner = dialog.parentWidget() ? dialog.parentWidget()->window() : nullptr;
    m_runs.push_back(&run);
    qApp->installEventFilter(this); // again: the latest filter is asked first
    UpdateVeils();
    const auto leave = qScopeGuard([&] {
        m_runs.pop_back();
        if (m_runs.empty())
            qApp->removeEventFilter(this);
        UpdateVeils();
        KeepFocusOn(owner);
        StepSoon();
    });
    dialog.setWindowModality(Qt::WindowModal);
    const int result = dialog.exec();
    return run.Cancelled ? IDCANCEL : result;
}

size_t ModalStack::RunsBeneath(const QWidget* window) const {
    const auto first = std::ranges::find_if(
        m_runs, [window](const ModalRun* run) { return run->Owners.contains(window); });
    return size_t(first - m_runs.begin());
}

// --- Dialogs that wait

/// One that owns the latest dialog is blocked like any other owner, and needs nothing more.
bool ModalStack::IsWaiting(const QWidget* window) const {
    const ModalRun& latest = *m_runs.back();
    return window != latest.Dialog && !latest.Owners.contains(window) &&
           std::ranges::any_of(m_runs,
                               [window](const ModalRun* run) { return run->Dialog == window; });
}

void ModalStack::UpdateVeils() {
    for (ModalRun* run : m_runs) {
        if (!run->Dialog || !IsWaiting(run->Dialog))
            delete run->Veil;
        else if (!run->Veil)
            run->Veil = CoverWithGray(run->Dialog);
    }
}

void ModalStack::RaiseLatest() const {
    QDialog* latest = m_runs.back()->Dialog;
    if (!latest || !latest->isVisible())
        return;
    for (QWidget* owner = latest; owner; owner = owner->parentWidget())
        if (owner->isWindow() && owner->isMinimized())
            owner->setWindowState(owner->windowState() & ~Qt::WindowMinimized);
    latest->raise();
    latest->activateWindow();
}

/// When a dialog ends right after a question over it, the desktop still hands the focus back to
/// it, and nobody has the keys.
void ModalStack::KeepFocusOn(QWidget* owner) {
    constexpr int InOneGo = 500, HandedBack = 50; // ms
    const bool follows = m_sinceEnd.isValid() && m_sinceEnd.elapsed() < InOneGo;
    m_sinceEnd.start();
    if (!follows || !owner)
        return;
    QTimer::singleShot(HandedBack, owner, [owner] {
        if (owner->isVisible() && !owner->isActiveWindow() && !HasModalDialog(owner))
            owner->activateWindow();
    });
}

bool ModalStack::eventFilter(QObject* receiver, QEvent* event) {
    if (!receiver->isWidgetType())
        return false;
    const QEvent::Type type = event->type();
    // Some window managers activate a blocked window at a click; the keys would then go nowhere.
    if (type == QEvent::WindowActivate && m_runs.back()->Owners.contains(receiver))
        QTimer::singleShot(0, this, [this] {
            if (!m_runs.empty() && m_runs.back()->Owners.contains(QApplication::activeWindow()))
                RaiseLatest();
        });
    if (m_runs.size() < 2)
        return false;
    const bool touches = type == QEvent::MouseButtonPress || type == QEvent::KeyPress ||
                         type == QEvent::MouseButtonDblClick || type == QEvent::Close;
    if (!touches && !event->isInputEvent())
        return false;
    if (!IsWaiting(static_cast<QWidget*>(receiver)->window()))
        return false;
    if (touches && (type != QEvent::Close || event->spontaneous())) // it may end by itself
        RaiseLatest();
    event->setAccepted(type != QEvent::Close);
    return true;
}

// --- Ending them

void ModalStack::Unwind(size_t keep, std::function<void()> then) {
    if (m_runs.size() <= keep)
        return then();
    m_unwindings.push_back({keep, std::move(then)});
    StepSoon();
}

/// From the event loop, so that the caller of the dialog that has just ended has returned.
void ModalStack::StepSoon() {
    if (!m_unwindings.empty())
        QTimer::singleShot(0, qApp, [this] { Step(); });
}

void ModalStack::Step() {
    if (m_unwindings.empty())
        return;
    if (m_runs.size() <= m_unwindings.front().Keep) {
        const auto then = std::move(m_unwindings.front().Then);
        m_unwindings.erase(m_unwindings.begin());
        StepSoon();
        return then();
    }
    ModalRun& latest = *m_runs.back();
    if (!latest.Dialog || !latest.Dialog->isVisible())
        return; // it has its answer, and is on its way out
    latest.Cancelled = true;
    latest.Dialog->reject(); // it may have something to take back
    if (latest.Dialog && latest.Dialog->isVisible())
        latest.Dialog->done(IDCANCEL);
}

} // namespace

int RunModal(QDialog& dialog) {
    return Modals().Execute(dialog);
}

bool HasModalDialog(const QWidget* window) {
    return Modals().RunsBeneath(window) < Modals().Size();
}

bool IsBlocked(const QWidget* window) {
    return std::ranges::any_of(window->findChildren<QDialog*>(), [](const QDialog* dialog) {
        return dialog->isModal() && dialog->isVisible();
    });
}

void AfterDialogs(const QWidget* window, std::function<void()> then) {
    Modals().Unwind(Modals().RunsBeneath(window), std::move(then));
}

void AfterAllDialogs(std::function<void()> then) {
    Modals().Unwind(0, std::move(then));
}
