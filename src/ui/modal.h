#pragma once

#include <functional>

class QDialog;
class QWidget;

// Every dialog that is waited for has an event loop of its own, and all these loops nest on the
// one thread, whichever windows they belong to. So they can only end in the reverse order of their
// beginning, and whoever waits for one must stay alive. Nothing else in the program runs a loop.

/// Shows the dialog, blocks its parent's window and returns the dialog's result. Other windows
/// stay usable. While a later dialog runs, this one is veiled and takes no answer; touching it
/// brings the later one to the front.
int RunModal(QDialog& dialog);

/// Whether code of this window, or of a dialog over it, waits in RunModal.
bool HasModalDialog(const QWidget* window);
/// Whether anything modal keeps clicks and keys from this window, also a display of progress that
/// isn't seen yet.
bool IsBlocked(const QWidget* window);

/// Calls `then` as soon as the window may be deleted: at once without a dialog, otherwise from the
/// event loop, when its dialogs and all later ones were cancelled, the last one first, and their
/// callers have returned. Dialogs that are begun meanwhile return IDCANCEL unseen.
void AfterDialogs(const QWidget* window, std::function<void()> then);
/// AfterDialogs for those of all windows.
void AfterAllDialogs(std::function<void()> then);
