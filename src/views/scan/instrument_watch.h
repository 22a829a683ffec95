#pragma once

#include "link/active_screen.h"

#include <optional>

class QWidget;

/// Hears the instrument for a recorded scan that was opened from its live screen. When the
/// instrument is ready anew by itself, the way leads back there.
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
