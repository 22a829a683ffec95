#pragma once

#include "ui/screen.h"

#include <QCoreApplication>

/// A new screen that has read its file.
template <class Screen>
Screen* OpenedScreen(const ScreenSetup& setup) {
    auto* screen = new Screen;
    screen->SetUp(setup);
    bool opened = false;
    screen->OpenFile([&opened](ResultCode) { opened = true; });
    while (!opened)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return screen;
}
