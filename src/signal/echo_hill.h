#pragma once

#include "signal/crests.h"

#include <span>
#include <vector>

/// An echo as one hill: its heights, each added to those of the half wave behind it. Behind one
/// probe all echoes have the same hill, however long it rings and whichever half wave noise lifts
/// most. So one echo finds the next, also when it is clipped, or seen from its crest on only.
class EchoHill {
public:
    /// Of the echo that begins at a sample, with its flank or with its crest.
    EchoHill(const Crests& trace, int from, int longestHalfWave);

    /// How many samples behind this echo the one lies that has its crest close to a sample, or that
    /// begins to rise there.
    double ToNext(const Crests& trace, int sample, bool isCrest) const;

    /// The sample in the middle of its highest half waves: a clipped echo has several.
    int Crest() const { return m_crest; }
    int HalfWave() const { return m_halfWave; }

private:
    double Difference(std::span<const float> hill, int from) const;
    int BehindCrest(std::span<const float> hill) const;

    int m_crest;
    int m_halfWave = 1; ///< in samples, as all of these
    int m_length = 0;   ///< of what the trace shows of it, but for the last of its fall
    int m_rise = 0;     ///< to its crest
    int m_unseen = 0;   ///< of its rise: there the trace hadn't begun
    int m_firstTop = 0; ///< the sample where the receiver may begin to cut it off,
    int m_flat = 0;     ///< and for how long
    std::vector<float> m_hill;
};
