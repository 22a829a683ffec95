#pragma once

/// The place of the one running program of this user. The system gives it back when the process
/// ends, however it ends.
class SingleInstance {
public:
    SingleInstance();
    ~SingleInstance();
    SingleInstance(const SingleInstance&) = delete;
    SingleInstance& operator=(const SingleInstance&) = delete;

    /// False when another program has the place: this one ends without a word.
    bool IsFirst() const { return m_isFirst; }

private:
    int m_lockFile;
    bool m_isFirst;
};
