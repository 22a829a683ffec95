#pragma once

#include "foundation/current.h"

#include <functional>

/// Calls back when the display server or the session manager has gone, as when the operator logs
/// out of a plain desktop. Qt ends the process then, and all that it does before is to write a
/// warning: this is that moment. No event loop can run any more, and the process ends after the
/// call. Lives no longer than the application object does.
class DisplayLoss {
public:
    explicit DisplayLoss(std::function<void()> onLoss);
    ~DisplayLoss();
    DisplayLoss(const DisplayLoss&) = delete;
    DisplayLoss& operator=(const DisplayLoss&) = delete;
};

/// Lives while OpenGL begins, which crashes where the display server doesn't answer: a loss is told
/// at once then. All else goes on until Qt notices, and is never left half done.
struct OpenGlStart {
    Provide<OpenGlStart> Provision{*this};
};
