#pragma once

#include "foundation/result_code.h"
#include "platform/file_state.h"
#include "platform/paths.h"
#include "ui/notice_box.h"

#include <QPointer>
#include <QWidget>

#include <functional>

// What screens of every kind do in the same way.

/// For the screens on the road to an instrument: each is as large as the one that it follows.
void FillDisplay(QWidget& window);

/// Carries out a key from the event loop: a dialog must not run inside the key's own handling.
/// Nothing happens when the key before it has opened one, or has left the screen.
void AfterKey(QWidget& screen, std::function<void()> command);

/// A box that waits for the operator, from the event loop and in front of the screen's dialogs.
void TellSoon(QWidget& screen, const QString& text, MessageIcon icon);
/// The same for TellDeviceNews, which waits for nobody.
void TellDeviceNewsSoon(QWidget& screen, const QString& text, MessageIcon icon);
/// That a file which was read with this result comes from a newer program; else nothing. Who
/// replaces it is told, too.
void TellIfNewer(QWidget* owner, const FileState& file, ResultCode read);

/// For a file dialog to begin in: this folder, or else the other one. It is made if need be, but
/// only among the results: that of a stick that was taken out would lie beneath the stick.
QString UsableFolder(const QString& folder, const QString& otherwise = Paths::ResultsRoot());

/// Lives while controls are disabled or hidden. From one that goes, Qt hands the focus to any
/// button, and Enter would press that; the screen gets it instead.
class FocusGuard {
public:
    explicit FocusGuard(QWidget& screen) : m_screen(screen), m_focus(screen.focusWidget()) {}
    ~FocusGuard();
    FocusGuard(const FocusGuard&) = delete;
    FocusGuard& operator=(const FocusGuard&) = delete;

private:
    QWidget& m_screen;
    const QPointer<QWidget> m_focus;
};
