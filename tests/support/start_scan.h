#pragma once

#include "support/dialog_script.h"
#include "support/wait_until.h"
#include "views/live/live_line_screen.h"

/// Waits until Start can be pressed; presses again if a busy machine heard nothing just then.
[[nodiscard]] inline bool StartScan(const CLiveLineScreen& screen) {
    return WaitUntil([&] {
        if (!screen.IsUnderWay() && screen.FindControl(CLiveLineScreen::IdStartStop)->isEnabled())
            PressKeys(screen, {InstrumentKey::F8});
        return screen.IsUnderWay();
    });
}
