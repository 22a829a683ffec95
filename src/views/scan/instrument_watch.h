#pragma once

#include "link/active_screen.h"

#include <optional>

class QWidget;

/// Hears the instrument for a recorded scan that was opened from its live screen. When the
/// instrument reports that it is ready, the way leads back there; when its calibration file cannot
/// be stored, to the main menu.
class InstrumentWatch : private MessageTarget {
public:
    explicit InstrumentWatch(QWidget& screen);

private:
    intptr_t OnMessage(const Message& message) override;
    /// What is just being saved is nothing to ask about.
    void ReturnWhenFree();

    QWidget& m_screen;
    std::optional<ActiveScreenScope> m_listening;
};
