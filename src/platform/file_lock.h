#pragma once

#include <QString>

/// A lock on a small file, which is made for it. It counts for whoever can see the file, also on
/// another machine, and the system gives it back when the process ends, however it ends.
class FileLock {
public:
    explicit FileLock(const QString& path);
    ~FileLock();
    FileLock(const FileLock&) = delete;
    FileLock& operator=(const FileLock&) = delete;

    bool IsHeld() const { return m_state == State::Held; }
    /// Somebody else has it. Where files can't be locked, it is neither held nor taken.
    bool IsTaken() const { return m_state == State::Taken; }

private:
    enum class State { Held, Taken, Impossible };
    int m_file;
    State m_state;
};
