#pragma once

#include "platform/file_lock.h"

/// The place of the one running program of this user.
class SingleInstance {
public:
    SingleInstance();

    /// False when another program has the place: this one ends without a word.
    bool IsFirst() const { return !m_lock.IsTaken(); } // a missing folder keeps nobody out

private:
    FileLock m_lock;
};
