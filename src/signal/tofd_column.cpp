#include "signal/tofd_column.h"

#include "foundation/round.h"
#include "signal/row_pairs.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr uint8_t SilentLevel = 128;
/// All thresholds lie within these.
constexpr int32_t LevelTableSize = 1024;

/// Where piece `k` begins when `whole` things are cut into `pieces`, as evenly as can be.
int PieceStart(int k, int whole, int pieces) {
    return int(int64_t(k) * whole / pieces);
}

size_t LevelIndex(int32_t ordinate) {
    return size_t(std::min(std::max(ordinate, 0), LevelTableSize - 1));
}

/// Without a branch: what noise decides, no processor can foresee.
int32_t Choose(bool condition, int32_t yes, int32_t no) {
    return no ^ ((yes ^ no) & -int32_t(condition));
}

constexpr auto ExtremesOfWhole = [](const int32_t* ordinates, int count) -> RunExtremes<int32_t> {
    // The place stands in the low half, so that of equal ordinates the first one wins.
    constexpr int64_t Half = int64_t(1) << 32, Middle = MiddleOrdinate * Half;
    int64_t above = 0, below = 0;
    for (int i = 0; i < count; ++i) {
        const int64_t value = ordinates[i] * Half - Middle;
        above = std::max(above, value - i - 1);
        below = std::max(below, -value - i - 1);
    }
    const int32_t highest = MiddleOrdinate + int32_t((above + Half - 1) >> 32);
    const int32_t lowest = MiddleOrdinate - int32_t((below + Half - 1) >> 32);
    const int32_t first = Choose(uint32_t(above) > uint32_t(below), highest, lowest);
    return {first, highest + lowest - first};
};

/// Shares the samples of a run out among its rows, or its rows among the samples.
void PlanRun(SampleRun run, int rows, std::vector<SampleRun>& plan) {
    if (run.Count >= rows) {
        for (int k = 0; k < rows; ++k) {
            const int first = PieceStart(k, run.Count, rows);
            plan.push_back({run.First + first, PieceStart(k + 1, run.Count, rows) - first});
        }
        return;
    }
    for (int k = 0; k < run.Count; ++k) {
        const int own = PieceStart(k + 1, rows, run.Count) - PieceStart(k, rows, run.Count);
        plan.insert(plan.end(), size_t(own), {run.First + k, 1});
    }
}

} // namespace

LevelThresholds ThresholdsOf(TofdContrast contrast) {
    switch (contrast) {
    case TofdContrast::Soft:
        return {1022, 0};
    case TofdContrast::Sharp:
        return {638, 383};
    default:
        return {766, 256};
    }
}

uint8_t LevelOf(int32_t ordinate, LevelThresholds thresholds) {
    if (ordinate <= thresholds.Lower)
        return TofdLevel::Lowest;
    if (ordinate > thresholds.Upper)
        return TofdLevel::Highest;
    const int level =
        RoundToInt((thresholds.Upper - ordinate) * 254.0 / (thresholds.Upper - thresholds.Lower));
    return uint8_t(std::min<int>(level, TofdLevel::Lowest));
}

std::vector<int> BuildRowTable(int rows, int samples) {
    const bool inPairs = rows < samples;
    const int count = std::max(inPairs ? rows / 2 : rows, 0);
    std::vector<int> table;
    table.reserve(size_t(count));
    for (int k = 0; k < count; ++k)
        table.push_back(inPairs ? PieceStart(k + 1, samples, count) - PieceStart(k, samples, count)
                                : Respace(k, rows, samples));
    return table;
}

std::vector<SampleRun> PlanDepthRows(std::span<const int> rowOfSample, int firstSample, int rows) {
    std::vector<SampleRun> plan;
    SampleRun run{firstSample, 1};
    for (size_t i = 1; i < rowOfSample.size(); ++i) {
        const int spanned = std::min(rowOfSample[i], rows - 1) - int(plan.size());
        if (spanned <= 0) {
            ++run.Count;
            continue;
        }
        PlanRun(run, spanned, plan);
        run = {firstSample + int(i), 1};
    }
    PlanRun(run, rows - int(plan.size()), plan);
    return plan;
}

std::vector<SampleRun> PlanDepthRows(const TofdGeometry& geometry, const DepthScale& scale,
                                     int rows) {
    const double range = double(scale.BottomDepth) - scale.TopDepth;
    const double rowsPerLength = range > 0 ? (rows - 1) / range : 0;
    std::vector<int> rowOfSample;
    for (int i = scale.LateralWaveSample; i < geometry.SampleCount; ++i)
        rowOfSample.push_back(
            RoundToInt((geometry.DepthOfSample(i).value_or(0) - scale.TopDepth) * rowsPerLength));
    return PlanDepthRows(rowOfSample, scale.LateralWaveSample, rows);
}

ColumnRenderer::ColumnRenderer(TofdContrast contrast) : m_levels(LevelTableSize) {
    const LevelThresholds thresholds = ThresholdsOf(contrast);
    for (int32_t ordinate = 0; ordinate < LevelTableSize; ++ordinate)
        m_levels[size_t(ordinate)] = LevelOf(ordinate, thresholds);
}

ColumnRenderer::ColumnRenderer(int samples, int rows, TofdContrast contrast)
    : ColumnRenderer(contrast) {
    m_samples = samples;
    m_rows = rows;
    if (rows == 1) // too few for a pair
        m_depthRows = {{0, samples}};
    else
        m_rowTable = BuildRowTable(rows, samples);
}

ColumnRenderer::ColumnRenderer(const TofdGeometry& geometry, const DepthScale& scale, int rows,
                               TofdContrast contrast)
    : ColumnRenderer(contrast) {
    m_samples = geometry.SampleCount;
    m_rows = rows;
    m_depthRows = PlanDepthRows(geometry, scale, rows);
}

inline uint8_t ColumnRenderer::Level(int32_t ordinate) const {
    return m_levels[LevelIndex(ordinate)];
}

void ColumnRenderer::Render(std::span<const int32_t> ordinates, std::span<uint8_t> levels) const {
    if (m_samples < 1 || m_rows < 1 || std::ssize(ordinates) < m_samples ||
        std::ssize(levels) < m_rows)
        std::ranges::fill(levels, TofdLevel::Empty);
    else if (!m_depthRows.empty())
        RenderRuns(ordinates.data(), levels.data());
    else if (m_rows < m_samples)
        RenderPairs(ordinates.data(), levels.data());
    else
        std::ranges::transform(m_rowTable, levels.begin(),
                               [&](int sample) { return Level(ordinates[size_t(sample)]); });
}

void ColumnRenderer::RenderRuns(const int32_t* ordinates, uint8_t* levels) const {
    for (const SampleRun run : m_depthRows) {
        int32_t strongest = ordinates[run.First] - MiddleOrdinate;
        for (int i = 1; i < run.Count; ++i) {
            const int32_t value = ordinates[run.First + i] - MiddleOrdinate;
            strongest = Choose(std::abs(value) > std::abs(strongest), value, strongest);
        }
        *levels++ = Level(strongest + MiddleOrdinate);
    }
}

void ColumnRenderer::RenderPairs(const int32_t* ordinates, uint8_t* levels) const {
    const auto level = [table = m_levels.data()](int32_t ordinate) {
        return table[LevelIndex(ordinate)];
    };
    RenderRowPairs(ordinates, m_rowTable, levels, ExtremesOfWhole, level, SilentLevel);
    if (m_rows % 2)
        levels[m_rows - 1] = levels[m_rows - 2];
}
