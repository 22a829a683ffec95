#include "views/cscan/cscan_pictures.h"

#include "foundation/parallel.h"
#include "foundation/round.h"

namespace {

using SectionKind = CScanSectionState::Kind;

/// Neighbouring pixels that show the same cells.
struct PixelRun {
    CScanAxis::Range Cells;
    int First = 0, Count = 0;
};

std::vector<PixelRun> RunsOfPixels(const CScanAxis& axis, int first, int count) {
    std::vector<PixelRun> runs;
    for (int i = 0; i < count; ++i) {
        const CScanAxis::Range cells = axis.CellsOf(first + i);
        if (runs.empty() || runs.back().Cells != cells)
            runs.push_back({cells, i});
        ++runs.back().Count;
    }
    return runs;
}

/// Has `fill(cells, line)` make each run of lines once, on all cores.
template <class Fill>
void FillLines(QImage& image, std::span<const PixelRun> runs, Fill fill) {
    uchar* const pixels = image.bits();
    const qsizetype stride = image.bytesPerLine();
    ParallelFor(runs.size(), [&](size_t i) {
        uchar* const line = pixels + runs[i].First * stride;
        fill(runs[i].Cells, line);
        for (int copy = 1; copy < runs[i].Count; ++copy)
            std::copy_n(line, stride, line + copy * stride);
    });
}

/// Where cells share a pixel the lower level wins, so that no small flaw vanishes.
template <class LevelOf>
void FillPlan(QImage& image, std::span<const PixelRun> across, std::span<const PixelRun> down,
              uint8_t lowest, LevelOf levelOf) {
    const int firstRow = across.front().Cells.First;
    FillLines(image, down, [&](CScanAxis::Range columns, uchar* line) {
        // A loop of its own for the volume, so that many of its far-apart bytes are under way.
        std::vector<uint8_t> levels(size_t(across.back().Cells.End - firstRow), LevelNotDrawn);
        for (int column = columns.First; column < columns.End; ++column)
            for (size_t i = 0; i < levels.size(); ++i)
                levels[i] = std::min(levels[i], levelOf(CScanCell{firstRow + int(i), column}));
        for (const PixelRun& run : across) {
            const auto rows = levels.begin() + (run.Cells.First - firstRow);
            const uint8_t level =
                std::max(*std::min_element(rows, rows + (run.Cells.End - run.Cells.First)), lowest);
            for (int x = 0; x < run.Count; ++x)
                line[run.First + x] = level;
        }
    });
}

enum MaskEntry : uint8_t { MaskWall, MaskBehindEcho, MaskNothing };

} // namespace

// --- Plan

PlanLevels::PlanLevels(const CScanData& data)
    : m_volume(data.Volume()),
      m_secondVolume(data.ShowsSecondVolume() ? data.Layers().Amplitudes.data() : nullptr) {
    const CScanGrid& grid = data.Grid();
    if (!data.HasSections())
        return;
    if (data.View.Section.Mode == SectionKind::Slice)
        m_slice = grid.SliceAt(data.SliceDepth());
    for (int sample = 0; sample < data.SampleCount(); ++sample) {
        const double part = (data.DepthOfSample(sample) - grid.DepthStart) / grid.DepthExtent;
        m_levelOfSample.push_back(
            uint8_t(std::clamp<int>(RoundToInt(part * LevelWeakest), 0, LevelWeakest)));
    }
}

uint8_t PlanLevels::Amplitude(CScanCell cell) const {
    if (m_secondVolume)
        return m_secondVolume[m_volume.Grid().IndexOf(cell)];
    if (m_slice < 0)
        return m_volume.Strongest(cell);
    const uint8_t level = m_volume.Levels(cell)[size_t(m_slice)];
    return level < LevelNoData ? level : LevelNotDrawn;
}

uint8_t PlanLevels::Distance(CScanCell cell) const {
    const uint16_t sample = m_volume.FirstEcho(cell);
    if (m_slice >= 0 && Amplitude(cell) >= LevelNoData)
        return LevelNotDrawn;
    if (sample < m_levelOfSample.size())
        return m_levelOfSample[sample];
    return sample == CScanVolume::NoRecord ? LevelNotDrawn : LevelNoData;
}

ColorTable AmplitudeColors(const CScanData& data, bool withCut) {
    ColorTable colors = ScanColorTable(data.Colors, data.ShownColorMode());
    if (withCut)
        ApplyFilterCut(colors, data.ChosenCut());
    return colors;
}

QImage PlanPicture(const CScanData& data, const CScanAxis& length, const CScanAxis& width,
                   const QRect& pixels) {
    constexpr uint8_t StrongestShown = 5; // the palettes begin with black
    const auto rows = RunsOfPixels(length, pixels.left(), pixels.width());
    const auto columns = RunsOfPixels(width, pixels.top(), pixels.height());
    const bool distances = data.View.DistanceMap && data.HasSections();
    const PlanLevels levels(data);
    QImage image(pixels.size(), QImage::Format_Indexed8);
    image.setColorTable(AmplitudeColors(data, !distances));
    if (distances)
        FillPlan(image, rows, columns, 0, [&](CScanCell cell) { return levels.Distance(cell); });
    else
        FillPlan(image, rows, columns, StrongestShown,
                 [&](CScanCell cell) { return levels.Amplitude(cell); });
    return image;
}

// --- Sections

DepthProfile::DepthProfile(const CScanData& data, Of direction, CScanAxis::Range cells)
    : m_levels(size_t(data.Grid().Slices), LevelNoData), m_mask(data.View.ThicknessMask) {
    const CScanVolume& volume = data.Volume();
    const CScanGrid& grid = data.Grid();
    const CScanSectionState& section = data.View.Section;
    const bool side = direction == Of::Rows;
    const CScanCell lines = grid.CellAt({section.Length, section.Width});
    uint16_t firstEcho = CScanVolume::NoRecord;
    for (int i = cells.First; i < cells.End; ++i) {
        const CScanVolume::Projection seen =
            section.Mode == SectionKind::Line
                ? volume.OfCell(side ? CScanCell{i, lines.Column} : CScanCell{lines.Row, i})
            : side ? volume.OfRow(i)
                   : volume.OfColumn(i);
        std::ranges::transform(m_levels, seen.Levels, m_levels.begin(),
                               [](uint8_t a, uint8_t b) { return std::min(a, b); });
        firstEcho = std::min(firstEcho, seen.FirstEcho);
    }

    const bool hasEcho = firstEcho < CScanVolume::NoEcho;
    m_recorded = m_mask && !side ? hasEcho : firstEcho != CScanVolume::NoRecord;
    m_echoDepth = hasEcho ? data.DepthOfSample(firstEcho) : grid.DepthStart;
    if (side && m_mask && data.ChosenCut() != NoFilterCut) {
        // The wall ends at the first echo that the filter leaves.
        const int cut = data.ShownCut();
        const auto echo = std::ranges::find_if(m_levels, [cut](int level) { return level <= cut; });
        const auto slice = echo == m_levels.end() ? 0 : echo - m_levels.begin();
        m_echoDepth = grid.DepthStart + double(slice) * grid.DepthStep;
    }
}

uint8_t DepthProfile::Entry(CScanAxis::Range slices, double depth) const {
    if (m_mask)
        return !m_recorded ? MaskNothing : depth > m_echoDepth ? MaskBehindEcho : MaskWall;
    return m_recorded
               ? *std::min_element(m_levels.begin() + slices.First, m_levels.begin() + slices.End)
               : LevelNotDrawn;
}

std::optional<int> DepthProfile::StrongestOf(CScanAxis::Range slices) const {
    const auto first = m_levels.begin();
    const auto level = std::min_element(first + slices.First, first + slices.End);
    return *level < LevelNoData ? std::optional(int(level - first)) : std::nullopt;
}

ColorTable SectionColors(const CScanData& data) {
    if (data.View.ThicknessMask)
        return {qRgb(0, 0, 177), qRgb(234, 234, 234), qRgb(255, 255, 255)};
    return AmplitudeColors(data);
}

QImage SectionPicture(const CScanData& data, DepthProfile::Of direction, const CScanAxis& along,
                      int first, int count, const CScanAxis& depth) {
    const auto slices = RunsOfPixels(depth, 0, depth.Pixels);
    const double start = data.Grid().DepthStart, step = depth.ToMillimetres(1);
    QImage image(depth.Pixels, count, QImage::Format_Indexed8);
    image.setColorTable(SectionColors(data));
    FillLines(image, RunsOfPixels(along, first, count), [&](CScanAxis::Range cells, uchar* line) {
        const DepthProfile profile(data, direction, cells);
        for (const PixelRun& run : slices)
            for (int x = run.First; x < run.First + run.Count; ++x)
                line[x] = profile.Entry(run.Cells, start + (x + 1) * step);
    });
    return direction == DepthProfile::Of::Columns
               ? std::move(image).mirrored(true, false)
               : image.transformed(QTransform().rotate(90)).mirrored(true, false);
}
