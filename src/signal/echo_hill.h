#pragma once

#include "signal/crests.h"

#include <span>
#include <vector>

/// An echo as one hill: each height is that of the half wave behind it, by its energy. Behind one
/// probe all echoes have the same hill, however long it rings and whichever half wave noise lifts
/// most. So one echo finds the next, also when it is clipped, or seen from its crest on only.
class EchoHill {
public:
    /// Of the echo that is seen from a sample on: from its flank, or from its crest.
    EchoHill(const Crests& trace, int from, int longestHalfWave);

    /// How many samples behind this echo the one lies that has its crest close to a sample, or that
    /// begins to rise there.
    double ToNext(const Crests& trace, int sample, bool isCrest) const;

    /// The sample in the middle of its highest half waves: a clipped echo has several.
    int Crest() const { return m_crest; }
    int HalfWave() const { return m_halfWave; }
    /// The receiver cuts it off, from the first of these samples to the last.
    bool IsClipped() const { return m_flat > m_halfWave / 2; }
    int FirstTop() const { return m_firstTop; }
    int LastTop() const { return m_firstTop + m_flat; }

private:
    double Difference(std::span<const float> others, int from, int late) const;
    int FlankOf(const Crests& trace, int crest) const;

    int m_from;
    int m_crest = 0;
    int m_firstTop;        ///< the sample where the receiver may begin to cut it off,
    int m_flat = 0;        ///< and for how long
    bool m_isFromCrest;    ///< and not from its flank
    int m_halfWave = 1;    ///< in samples
    double m_smoothed = 1; ///< so many heights make one of the hill
    std::vector<float> m_hill;
    int m_unseen = 0;  ///< so many heights of the hill lie before what is seen,
    int m_highest = 0; ///< and so many before its crest
};
