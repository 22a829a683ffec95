#include "signal/saft.h"

#include "foundation/round.h"
#include "signal/avx2.h"
#include "signal/tofd_column.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <map>
#include <numbers>
#include <utility>

namespace {

/// A sum of levels in the low bits, and in those above how many they were. Running sums may
/// overflow: the difference of two is right all the same.
using Tally = uint32_t;
constexpr int TallyCountShift = 20;
/// To either side; a tally can count no more.
constexpr int MostColumnsAside = (1 << (32 - TallyCountShift)) / 2 - 1;

/// Entry i has all before column i - margin.
std::vector<Tally> RunningTallies(std::span<const uint8_t> levels, size_t margin,
                                  std::vector<Tally> tallies) {
    tallies.resize(levels.size() + 2 * margin + 1);
    Tally* next = std::fill_n(tallies.data(), margin + 1, 0);
    Tally tally = 0;
    for (const uint8_t level : levels)
        *next++ = tally += level <= TofdLevel::Lowest ? level + (1U << TallyCountShift) : 0;
    std::fill_n(next, margin, tally);
    return tallies;
}

ALSO_FOR_AVX2 void AddTallies(std::span<Tally> sums, const Tally* upTo, const Tally* before) {
    for (size_t i = 0; i < sums.size(); ++i)
        sums[i] += upTo[i] - before[i];
}

ALSO_FOR_AVX2 SaftFocus::Extremes AverageTallies(std::span<const Tally> sums, float* averages) {
    // Floats that are not negative have the order of their bits, and those the compiler can
    // compare side by side. As unsigned, NoAverage is above all; as signed, below.
    const SaftFocus::Extremes none;
    auto smallest = std::bit_cast<uint32_t>(none.Smallest);
    auto largest = std::bit_cast<int32_t>(none.Largest);
    for (size_t i = 0; i < sums.size(); ++i) {
        const auto count = int32_t(sums[i] >> TallyCountShift);
        const auto sum = int32_t(sums[i] & ((1U << TallyCountShift) - 1));
        const int32_t isEmpty = count == 0;
        const float average = float(sum - isEmpty) / float(count + isEmpty);
        averages[i] = average;
        smallest = std::min(smallest, std::bit_cast<uint32_t>(average));
        largest = std::max(largest, std::bit_cast<int32_t>(average));
    }
    static_assert(SaftFocus::NoAverage == -1);
    return {std::bit_cast<float>(smallest), std::bit_cast<float>(largest)};
}

ALSO_FOR_AVX2 void SpreadAverages(std::span<const float> averages, float smallest, float range,
                                  uint8_t* levels) {
    constexpr float AlmostHalf = 0.49999997F; // rounds as RoundToInt does
    const float* in = averages.data();
    for (size_t i = 0, count = averages.size(); i < count; ++i) {
        const auto level = int32_t((in[i] - smallest) * TofdLevel::Lowest / range + AlmostHalf);
        const int32_t isEmpty = std::bit_cast<int32_t>(in[i]) >> 31; // all bits or none
        levels[i] = uint8_t(level | isEmpty);
    }
    static_assert(TofdLevel::Empty == 255);
}

} // namespace

SaftFocus::SaftFocus(const Grid& grid) : m_runs(size_t(grid.Rows)) {
    const double spread = std::tan(HalfAperture * std::numbers::pi / 180);
    for (int row = 0; row < grid.Rows; ++row) {
        const double depth = grid.FirstDepth + row * grid.RowDistance;
        const auto aside = [&](int offset) { return offset * grid.ColumnDistance; };
        int reach = 0;
        while (reach < MostColumnsAside && aside(reach + 1) <= depth * spread)
            ++reach;
        m_halfWidth = std::max(m_halfWidth, reach);

        std::vector<Run>& runs = m_runs[size_t(row)];
        for (int offset = -reach; offset <= reach; ++offset) {
            const double lower = std::hypot(depth, aside(offset)) - depth;
            const double on = row + (offset == 0 ? 0 : lower / grid.RowDistance);
            if (!(on < grid.Rows - 0.5)) // below the picture
                continue;
            if (const int seen = RoundToInt(on); !runs.empty() && runs.back().Row == seen)
                runs.back().LastOffset = offset;
            else
                runs.push_back({seen, offset, offset});
        }
    }
}

void SaftFocus::Extremes::Include(const Extremes& other) {
    Smallest = std::min(Smallest, other.Smallest);
    Largest = std::max(Largest, other.Largest);
}

SaftFocus::Extremes SaftFocus::Average(const Picture& picture, int firstRow,
                                       std::span<float> averages) const {
    Extremes extremes;
    std::map<int, std::vector<Tally>> tallies; // of the few rows that the arcs reach
    std::vector<Tally> sums, spare;
    const size_t columns = picture.Columns;
    for (int row = firstRow; columns > 0 && averages.size() >= columns; ++row) {
        sums.assign(columns, 0);
        for (const Run& run : RunsOf(row)) {
            std::vector<Tally>& running = tallies[run.Row];
            if (running.empty())
                running =
                    RunningTallies({picture.Pixels + size_t(run.Row) * picture.Stride, columns},
                                   size_t(m_halfWidth), std::exchange(spare, {}));
            const Tally* first = running.data() + m_halfWidth;
            AddTallies(sums, first - run.FirstOffset + 1, first - run.LastOffset);
        }
        extremes.Include(AverageTallies(sums, averages.data()));
        averages = averages.subspan(columns);
        if (auto done = tallies.extract(row)) // no arc goes upwards
            spare = std::move(done.mapped());
    }
    return extremes;
}

void SaftFocus::Spread(std::span<const float> averages, Extremes extremes, uint8_t* levels) {
    const float range = extremes.Largest - extremes.Smallest;
    SpreadAverages(averages, extremes.Smallest, range > 0 ? range : 1, levels);
}
