#include "foundation/median.h"
#include "foundation/parallel.h"
#include "signal/correlation.h"
#include "signal/gain_table.h"
#include "views/tofd/tofd_data.h"

#include <algorithm>

// Straightening, and the removal of the straightened lateral wave.

int TofdData::AlignSide(const TofdWindow& window, int step, std::span<int> shifts) const {
    const auto samples = size_t(SampleCount());
    std::vector<int32_t> neighbour(samples), candidate(samples);
    std::vector<int32_t> neighbourOrdinates(samples), candidateOrdinates(samples);
    int last = window.Reference;
    CAScanProcParams scaling = ScalingOf(BaseSettings(), GainAt(last));
    WriteAmplitudes(last, neighbour);
    GainTable().ScaleAScan(neighbour, neighbourOrdinates, scaling);
    const std::vector<int32_t> reference(neighbourOrdinates.begin() + window.FirstSample,
                                         neighbourOrdinates.begin() + window.LastSample + 1);
    std::vector<int32_t> standIn; // for the reference
    // Neighbours may look different: behind an interface gate, noise decides with which half wave
    // a column begins, and now and then one begins with another echo. Where half a cycle has few
    // samples, each may show either side.
    constexpr int FewSamples = 3;
    const bool behindGate = OwnSettings().FollowsInterfaceEcho();
    const int reach = behindGate ? int(reference.size()) / 2 : HalfCycleOf(reference);
    const bool mayDiffer = behindGate || reach <= FewSamples;
    const int mostUnlike = mayDiffer ? 3 : 0; // in a row
    int unlike = 0;
    int drifted = window.FirstSample; // where the wave is if it has only drifted, and never jumped

    for (int c = last + step; step < 0 ? c >= window.Left : c <= window.Right; c += step) {
        if (!IsFilled(c)) // the wave goes on behind a gap
            continue;
        // Both are compared at the gain of the new one.
        if (std::exchange(scaling.Gain, GainAt(c)) != GainAt(c))
            GainTable().ScaleAScan(neighbour, neighbourOrdinates, scaling);
        WriteAmplitudes(c, candidate);
        GainTable().ScaleAScan(candidate, candidateOrdinates, scaling);

        // The search follows the wave, however far it drifts, and where it jumps with the coupling.
        const int before = window.FirstSample + shifts[size_t(last)];
        const auto found = CorrelateColumns(neighbourOrdinates, candidateOrdinates, before,
                                            before + int(reference.size()) - 1);
        const int beside = before + found.value_or(WaveStep()).Later;
        const int start = found && found->Jumped ? beside : before;
        drifted += start - before;
        // A slip from one neighbour to the next would stay to the end of the scan, so the reference
        // column has the last word, wherever it is alike, also where the wave is without its jumps:
        // they may lead to a crack's tip. Elsewhere a column from there stands in for it: a slow
        // drift is less than a sample from one neighbour to the next.
        const auto [least, most] = std::minmax(start, drifted);
        std::optional<int> place =
            FindPiece(reference, candidateOrdinates, least - reach, most + reach + 1);
        if (!found && !(mayDiffer && place)) {
            if (++unlike > mostUnlike)
                break;
            shifts[size_t(c)] = shifts[size_t(last)];
            continue;
        }
        unlike = 0;
        if (!place)
            place = FindPiece(standIn, candidateOrdinates, beside - 1, beside + 2);
        if (!place) {
            place = beside;
            const auto wave = candidateOrdinates.begin() + beside;
            standIn.assign(wave, wave + std::ssize(reference));
        }
        shifts[size_t(c)] = *place - window.FirstSample;
        const int mostDrift = (reach + 1) / 2; // from one column to the next
        drifted += std::clamp(*place - start, -mostDrift, mostDrift);
        last = c;
        neighbour.swap(candidate);
        neighbourOrdinates.swap(candidateOrdinates);
    }
    return last;
}

/// The reference column may have begun a cycle beside the others, and the zero line is theirs.
void TofdData::StayWithMost(const TofdWindow& window, std::span<int> shifts) const {
    const int first = std::min(window.Left, window.Reference);
    const int last = std::max(window.Right, window.Reference);
    std::vector<int> ofFilled;
    for (int column = first; column <= last; ++column)
        if (IsFilled(column))
            ofFilled.push_back(shifts[size_t(column)]);
    const int most = MedianOf(std::move(ofFilled));
    for (int column = first; column <= last; ++column)
        shifts[size_t(column)] -= most;
}

bool TofdData::FindShifts(TofdWindow window) {
    SwitchStraightening(false);
    m_removedWave.clear();
    if (!IsFilled(window.Reference) || !IsValidIndex(window.Left) || !IsValidIndex(window.Right) ||
        window.FirstSample < 0 || window.LastSample < window.FirstSample ||
        window.LastSample >= SampleCount())
        return false;

    std::vector<int> shifts(m_gains.size());
    std::array<int, 2> ends{};
    ParallelFor(ends.size(),
                [&](size_t side) { ends[side] = AlignSide(window, side ? 1 : -1, shifts); });
    const auto [left, right] = ends;
    if (left == right)
        return false;
    window.Left = left < window.Reference ? left : left + 1;
    window.Right = right > window.Reference ? right : right - 1;
    if (OwnSettings().FollowsInterfaceEcho())
        StayWithMost(window, shifts);
    m_window = window;
    m_shifts = std::move(shifts);
    SwitchStraightening(true);
    return true;
}

int TofdData::FirstOfWave() const {
    return std::clamp(m_window->FirstSample - ShiftAt(m_window->Reference), 0,
                      SampleCount() - 1 - m_window->LastSample + m_window->FirstSample);
}

void TofdData::TakeRemovedWave() {
    const std::vector<int32_t> reference = Amplitudes(m_window->Reference);
    const auto first = reference.begin() + FirstOfWave();
    m_removedWave.assign(first, first + m_window->LastSample - m_window->FirstSample + 1);
}

bool TofdData::StraightenColumns(const TofdWindow& window) {
    const bool aligned = FindShifts(window);
    RenderImage();
    return aligned;
}

bool TofdData::IsAlignedAlong(const TofdWindow& window) const {
    constexpr double GreatestDrift = 0.2; // microseconds, from one column to the next
    const bool beginsAnywhere = OwnSettings().FollowsInterfaceEcho(); // in the wave
    const double sample = Geometry().TimeRange() / std::max(SampleCount() - 1, 1);
    std::optional<int> before;
    for (int column = window.Left; column <= window.Right; ++column) {
        if (!IsFilled(column))
            continue;
        const int drift = std::abs(ShiftAt(column) - ShiftAt(before.value_or(column)));
        if (column < m_window->Left || column > m_window->Right ||
            (!beginsAnywhere &&
             drift * sample > GreatestDrift * (column - before.value_or(column))))
            return false;
        before = column;
    }
    return true;
}

bool TofdData::RemoveLateralWave(const TofdWindow& window) {
    const bool aligned = FindShifts(window);
    if (aligned)
        TakeRemovedWave();
    RenderImage();
    return aligned;
}

void TofdData::RestoreLateralWave() {
    if (!std::exchange(m_removedWave, {}).empty())
        RenderImage();
}

void TofdData::EndStraightening() {
    m_removedWave.clear(); // never without straightening
    if (!m_straightened)
        return;
    SwitchStraightening(false);
    RenderImage();
}

void TofdData::ResumeStraightening() {
    SwitchStraightening(true);
    RenderImage();
}
