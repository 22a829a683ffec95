#pragma once

#include "foundation/messages.h"

#include <vector>

/// Makes a screen the one that hears the instrument, for as long as this object lives; whoever
/// heard it before does so again afterwards. Scopes may end in any order.
class ActiveScreenScope {
public:
    /// `entries` of the channel list, from 1, are those that the screen measures with: they alone
    /// are active and feed the alarm output. A dialog that only
    /// listens names none, and leaves the channels as they are.
    explicit ActiveScreenScope(TargetRef screen, std::vector<int> entries = {});
    ~ActiveScreenScope();
    ActiveScreenScope(const ActiveScreenScope&) = delete;
    ActiveScreenScope& operator=(const ActiveScreenScope&) = delete;

private:
    void ActivateEntries() const;

    TargetRef m_screen;
    std::vector<int> m_entries;
};
