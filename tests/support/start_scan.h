#pragma once

#include "support/dialog_script.h"
#include "support/wait_until.h"
#include "views/live/live_line_screen.h"

#include <QScopeGuard>

/// Waits until Start can be pressed; presses again if a busy machine heard nothing just then. The
/// next press may follow at once: tests are faster than a hand, which would mean this one.
[[nodiscard]] inline bool StartScan(const CLiveLineScreen& screen) {
    const auto restore = qScopeGuard([before = QApplication::doubleClickInterval()] {
        QApplication::setDoubleClickInterval(before);
    });
    QApplication::setDoubleClickInterval(0);
    return WaitUntil([&] {
        if (!screen.IsUnderWay() && screen.FindControl(CLiveLineScreen::IdStartStop)->isEnabled())
            PressKeys(screen, {InstrumentKey::F8});
        return screen.IsUnderWay();
    });
}
