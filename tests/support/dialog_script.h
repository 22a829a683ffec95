#pragma once

#include "ui/base_dialog.h"

#include <QAbstractButton>
#include <QApplication>
#include <QElapsedTimer>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QScopeGuard>
#include <QTimer>

#include <deque>
#include <functional>
#include <gtest/gtest.h>
#include <iostream>

/// Does what an operator would do in the modal dialogs that come up while it lives, step by step.
/// A dialog that the script doesn't expect fails the test and is cancelled.
class DialogScript {
public:
    DialogScript() {
        m_timer.callOnTimeout([this] { TakeStep(); });
        m_timer.start(5);
    }
    ~DialogScript() { EXPECT_EQ(m_steps.size(), 0u) << "dialogs that never came"; }

    /// The step may end the dialog, open another over it, or leave it to the next step.
    template <class Dialog>
    DialogScript& In(std::function<void(Dialog&)> step) {
        m_steps.push_back({[](QDialog* open) { return dynamic_cast<Dialog*>(open) != nullptr; },
                           [step](QDialog& open) { step(dynamic_cast<Dialog&>(open)); }});
        return *this;
    }
    template <class Dialog>
    DialogScript& Press(int id) {
        return In<Dialog>([id](Dialog& d) { d.template Control<QAbstractButton>(id).click(); });
    }
    /// Types a name into the file dialog; without one the proposed name stays.
    DialogScript& ChooseFile(const QString& name = {}) {
        return In<QFileDialog>([name](QFileDialog& dialog) {
            if (!name.isEmpty())
                dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"))->setText(name);
            QMetaObject::invokeMethod(&dialog, "accept");
        });
    }
    DialogScript& Cancel() {
        return In<QDialog>([](QDialog& dialog) { dialog.reject(); });
    }
    /// For a step that waits for something in its dialog: no other is taken while this lives.
    [[nodiscard]] auto Hold() {
        m_timer.stop();
        return qScopeGuard([this] { m_timer.start(); });
    }
    /// The dialogs from now on are somebody else's business.
    void End() { m_timer.stop(); }

private:
    /// Or else the news of a device, which blocks nothing, if the script waits for a box.
    QDialog* FindDialog() const {
        if (QWidget* modal = QApplication::activeModalWidget(); modal || m_steps.empty())
            return qobject_cast<QDialog*>(modal);
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->isVisible() && window->inherits("CNoticeBox"))
                return static_cast<QDialog*>(window);
        return nullptr;
    }
    void TakeStep() {
        constexpr int Patience = 2000; // ms: a question comes a moment after what it is about
        const QPointer dialog = FindDialog();
        if (!dialog || dialog->inherits("CProgressDlg") || m_waiting)
            return m_shown.invalidate();
        if (!m_shown.isValid())
            m_shown.start();
        if (!m_steps.empty() && !m_steps.front().Fits(dialog) && m_shown.elapsed() < Patience)
            return;
        // Not from this timer's own event: it has to tick on while the step waits for a dialog.
        m_waiting = true;
        QTimer::singleShot(0, &m_timer, [this, dialog] {
            m_waiting = false;
            if (!dialog || dialog != FindDialog())
                return;
            if (m_steps.empty()) {
                ADD_FAILURE() << "one dialog too many: " << dialog->metaObject()->className();
                return dialog->done(IDCANCEL);
            }
            const Step step = std::move(m_steps.front());
            m_steps.pop_front();
            m_shown.invalidate();
            if (step.Fits(dialog))
                return step.Take(*dialog);
            ADD_FAILURE() << "not expected: " << dialog->metaObject()->className();
            for (const auto* label : dialog->findChildren<QLabel*>())
                std::cout << label->text().toStdString() << '\n';
            dialog->done(IDCANCEL);
        });
    }

    struct Step {
        std::function<bool(QDialog*)> Fits;
        std::function<void(QDialog&)> Take;
    };

    QTimer m_timer;
    std::deque<Step> m_steps;
    QElapsedTimer m_shown; ///< how long the same dialog waits for its step
    bool m_waiting = false;
};

/// Gives instrument keys to whoever has them in this window.
inline void PressKeys(const QWidget& window, std::initializer_list<InstrumentKey> keys) {
    for (const InstrumentKey key : keys)
        Send(KeyTargetOf(&window), {MessageId::InstrumentKey, int(key)});
}
