#pragma once

#include "app/navigation.h"
#include "support/line_scan_desk.h"

inline bool Comes(const char* screen) {
    return WaitUntil([=] {
        return NavigationScreen() && NavigationScreen()->inherits(screen) &&
               !QApplication::activeModalWidget();
    });
}

using LiveBScanTest = DeskTest<BScanDesk>;
