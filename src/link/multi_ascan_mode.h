#pragma once

class CPulrec;

/// While this object lives, the instrument sends the wide A-scan of a channel with all its
/// samples. For the channel of a file it does nothing, neither at its beginning nor at its end.
/// A-scans of the length before still arrive for a while.
class MultiAScanMode {
public:
    explicit MultiAScanMode(const CPulrec& wideChannel);
    ~MultiAScanMode();
    MultiAScanMode(const MultiAScanMode&) = delete;
    MultiAScanMode& operator=(const MultiAScanMode&) = delete;

    /// Again, after the channel's range has changed or all its parameters were sent.
    void SendModeOn() const;
    /// Whether it is on: the instrument may have missed it, or had it from another program.
    static void SendAgain();

private:
    const CPulrec& m_wideChannel;
};
