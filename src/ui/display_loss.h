#pragma once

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
