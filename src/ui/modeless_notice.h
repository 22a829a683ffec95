#pragma once

#include "ui/notice_box.h"

/// The dialog in front of all that this window has opened, or the window itself.
QWidget* FrontDialogOf(QWidget* window);
/// The window with its dialogs, also when it was minimized.
void BringToFront(QWidget* window);

/// For what comes unasked: shows the notice in front of the window and its dialogs, and returns at
/// once. The box blocks nothing, but has the window's keys. It deletes itself when it is answered.
CNoticeBox* ShowModelessNotice(QWidget* window, Notice notice);

/// For the news of a device, which may come in the middle of a scan: with an OK button. F8 still
/// stops the window's scan, also when the trigger box presses it, and does nothing else; F12 saves
/// as ever. Null with nobody there.
CNoticeBox* TellDeviceNews(QWidget* window, Notice notice);
