#include "foundation/median.h"
#include "foundation/parallel.h"
#include "foundation/round.h"
#include "signal/correlation.h"
#include "signal/gain_table.h"
#include "views/tofd/tofd_data.h"

#include <algorithm>
#include <array>
#include <functional>

// Straightening, and the removal of the straightened lateral wave.

namespace {

/// The ways that the lateral wave may have gone through the columns beside the reference, one to
/// each place where it may be now. A way counts by how much the columns on it are like the
/// reference, and loses by what the wave moves without the rest of its column. So no column decides
/// alone, and one slip doesn't lead to the next.
class WaveWays {
public:
    WaveWays(int start, int reach) : m_columns{{.First = start - reach}} {
        m_scores.assign(size_t(2 * reach + 1), Never);
        m_scores[size_t(reach)] = 0;
    }
    size_t Last() const { return m_columns.size() - 1; }
    /// Where the best way to this column ends.
    int PlaceIn(size_t column) const {
        return column == Last() ? m_columns.back().First + IndexOfBest()
                                : m_columns[column + 1].Before[m_scores.size() / 2];
    }

    /// To the next column. With it, the coupling has moved everything by so many samples.
    void GoOn(std::span<const int32_t> wave, std::span<const int32_t> ordinates, int moved) {
        const int count = int(m_scores.size());
        const int ahead = IndexOfBest() - count / 2; // the best way stays in the middle
        Column next{.First = m_columns.back().First + ahead + moved,
                    .Before = std::vector<int>(m_scores.size())};
        std::vector<float> scores(m_scores.size());
        const auto before = [&](int i) {
            return i >= 0 && i < count ? m_scores[size_t(i)] : Never;
        };
        for (int i = 0; i < count; ++i) {
            const float along = before(i + ahead);
            // Or the plate is thinner from here on: only the back wall has moved.
            const float stayed = before(i + ahead + moved) - CostOfSample;
            scores[size_t(i)] = std::max(along, stayed);
            next.Before[size_t(i)] = next.First + i - (along >= stayed ? moved : 0);
        }
        const auto tryFrom = [&](size_t from, size_t to) {
            if (scores[from] - CostOfSample <= scores[to])
                return;
            scores[to] = scores[from] - CostOfSample;
            next.Before[to] = next.Before[from];
        };
        for (size_t i = 1; i < scores.size(); ++i)
            tryFrom(i - 1, i);
        for (size_t i = scores.size() - 1; i > 0; --i)
            tryFrom(i, i - 1);
        FindLikenesses(wave, ordinates, next.First, m_scores);
        std::ranges::transform(m_scores, scores, m_scores.begin(), std::plus());
        m_columns.push_back(std::move(next));
    }

    /// The places of the best way to this column, from the reference on.
    std::vector<int> BestTo(size_t column) const {
        std::vector<int> places(column + 1);
        places.back() = PlaceIn(column);
        for (size_t i = column; i > 0; --i)
            places[i - 1] = m_columns[i].Before[size_t(places[i] - m_columns[i].First)];
        return places;
    }

private:
    static constexpr float Never = -1e9F;
    /// With less, noise bends the way; with more, it stays a cycle aside behind a jump or a crack.
    static constexpr float CostOfSample = 0.2F;
    struct Column {
        int First = 0;                ///< of the places that it may have here
        std::vector<int> Before = {}; ///< for each, the best one in the column before
    };
    int IndexOfBest() const { return int(std::ranges::max_element(m_scores) - m_scores.begin()); }

    std::vector<Column> m_columns;
    std::vector<float> m_scores; ///< of the last one's places
};

/// What a crack adds comes later than the lateral wave: its beginning tells where that is.
std::span<const int32_t> BeginningOf(std::span<const int32_t> wave) {
    const auto [lowest, highest] = std::ranges::minmax_element(wave);
    return {wave.begin(), std::max(lowest, highest) + 1};
}

} // namespace

int TofdData::AlignSide(const TofdWindow& window, int step, std::span<int> shifts) const {
    std::vector<int> columns = {window.Reference};
    for (int c = window.Reference + step; step < 0 ? c >= window.Left : c <= window.Right;
         c += step)
        if (IsFilled(c)) // the wave goes on behind a gap
            columns.push_back(c);
    using Line = std::vector<int32_t>;
    const auto form = [&](int column, Line& ordinates) {
        thread_local Line amplitudes;
        amplitudes.resize(size_t(SampleCount()));
        ordinates.resize(amplitudes.size());
        WriteAmplitudes(column, amplitudes);
        GainTable().ScaleAScan(amplitudes, ordinates, ScalingOf(BaseSettings(), GainAt(column)));
    };
    constexpr size_t AtOnce = 8;           // while the wave hardly drifts
    constexpr size_t Formed = 16 * AtOnce; // together, as cores take long to begin and to end
    std::vector<Line> lines(Formed + 2);   // the latest
    const auto lineOf = [&](size_t i) -> Line& { return lines[i % lines.size()]; };
    form(window.Reference, lines[0]);
    const Line wave(lines[0].begin() + window.FirstSample,
                    lines[0].begin() + window.LastSample + 1);
    const std::span<const int32_t> beginning = BeginningOf(wave);
    const int length = int(wave.size());

    constexpr int Farthest = 60; // samples from one column to the next
    const int reach = std::min(length, Farthest);
    WaveWays ways(window.FirstSample, reach);
    double moved = 0; // by the coupling, since the reference
    for (size_t first = 1; first < columns.size(); first += AtOnce) {
        const size_t count = std::min(AtOnce, columns.size() - first);
        if (first % Formed == 1)
            ParallelFor(std::min(Formed, columns.size() - first),
                        [&](size_t i) { form(columns[first + i], lineOf(first + i)); });
        const int place = ways.PlaceIn(ways.Last());
        const int room = std::min(reach, (SampleCount() - place) / 3);
        std::vector<double> steps(count);
        ParallelFor(count, [&](size_t i) {
            const size_t own = first + i;
            const auto stepFrom = [&](size_t other) {
                return CorrelateColumns(lineOf(other), lineOf(own), place, place + 2 * room - 1);
            };
            const auto found = stepFrom(own - 1);
            // Behind one that is unlike both.
            steps[i] = found ? *found : stepFrom(own - std::min<size_t>(own, 2)).value_or(0);
        });
        for (size_t i = 0; i < count; ++i) {
            const int before = RoundToInt(moved);
            moved += steps[i];
            ways.GoOn(beginning, lineOf(first + i), RoundToInt(moved) - before);
        }
    }

    // What lies behind the last column with the wave isn't moved, and has no say.
    size_t last = ways.Last();
    for (; last > 0; --last) {
        std::array<float, 5> likenesses;
        form(columns[last], lines[0]);
        FindLikenesses(wave, lines[0], ways.PlaceIn(last) - 2, likenesses);
        if (std::ranges::max(likenesses) >= Alike)
            break;
    }
    const std::vector<int> places = ways.BestTo(last);
    for (size_t i = 1; i <= last; ++i)
        shifts[size_t(columns[i])] = places[i] - window.FirstSample;
    return columns[last];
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
