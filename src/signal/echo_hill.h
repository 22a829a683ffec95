#pragma once

#include "signal/crests.h"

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
    /// How high it is so many samples before its crest or behind it, as a part of the crest. It
    /// rises at most as long as it falls, and other half waves lie otherwise between the samples.
    double HighestAside(const Crests& trace, int distance) const;
    void Heights(const Crests& trace, int from, std::span<float> heights) const;

    int m_from, m_crest;
    int m_halfWave = 1; ///< in samples, as all of these
    int m_rise = 0;     ///< from where a gate may find such an echo to its crest, at most
    int m_end = 0;      ///< it is much lower from here on
    std::vector<float> m_heights;
};
