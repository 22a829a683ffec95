#include "foundation/parallel.h"
#include "foundation/round.h"
#include "signal/gain_table.h"
#include "views/tofd/tofd_data.h"

#include <algorithm>
#include <numeric>

namespace {

/// Keeps the memory of a picture that has the size already; its pixels are as chance left them.
void FitPicture(QImage& picture, QSize size, const TofdDisplay& display) {
    if (picture.size() != size)
        picture = QImage(size, QImage::Format_Indexed8);
    if (picture.isNull())
        throw std::bad_alloc();
    picture.setColorTable(display.Colors());
}

/// Calls body(first, count) for pieces of that many of `whole` things, on all cores.
template <class Body>
void ForPieces(size_t whole, size_t piece, const Body& body) {
    ParallelFor((whole + piece - 1) / piece,
                [&](size_t i) { body(i * piece, std::min(piece, whole - i * piece)); });
}

} // namespace

// --- Zoom and colours

int TofdData::MaxZoomLevel() const {
    return SampleCount() <= ViewHeight ? 0 : SampleCount() <= 2 * ViewHeight ? 1 : 2;
}

int TofdData::RowsAtZoom(int level) const {
    const int all = std::max(SampleCount(), ViewHeight);
    return level <= 0 ? ViewHeight : level == 1 ? std::min(all, 2 * ViewHeight) : all;
}

int TofdData::GetZoomPercent(int level) const {
    if (level < 0 || level > MaxZoomLevel())
        return 0;
    return std::min(RoundToInt(100.0 * RowsAtZoom(level) / ViewHeight), 100 << level);
}

void TofdData::SetVerticalZoom(int level) {
    level = std::clamp(level, 0, MaxZoomLevel());
    if (level == m_zoomLevel)
        return;
    const int rowsBefore = ImageRows();
    m_zoomLevel = level;
    InSight.setY(
        std::clamp(Respace(InSight.y(), rowsBefore, ImageRows()), 0, ImageRows() - ViewHeight));
    View.FollowCursor = View.FollowCursor && level > 0;
    RenderImage();
}

void TofdData::SetDisplay(const TofdDisplay& display) {
    if (std::exchange(m_display, display).Contrast != display.Contrast)
        return RenderImage();
    for (QImage* picture : {&m_picture, &m_saftPicture})
        picture->setColorTable(display.Colors());
}

// --- Pixels

ColumnRenderer TofdData::MakeRenderer() const {
    if (const auto scale = m_linearized ? GetDepthScale() : std::nullopt)
        return {Geometry(), *scale, ViewHeight, m_display.Contrast};
    return {SampleCount(), ImageRows(), m_display.Contrast};
}

void TofdData::RenderImage() {
    FitPicture(m_picture, {GetAScanCount(), ImageRows()}, m_display);
    std::vector<int> columns(m_gains.size());
    std::iota(columns.begin(), columns.end(), 0);
    RenderColumns(columns);
    if (IsSaftOn())
        ComputeSaftImage();
}

void TofdData::RenderColumn(int column, const ColumnRenderer& renderer,
                            std::span<uint8_t> levels) const {
    if (!IsFilled(column)) {
        std::ranges::fill(levels, TofdLevel::Empty);
        return;
    }
    thread_local std::vector<int32_t> amplitudes, ordinates;
    amplitudes.resize(size_t(SampleCount()));
    ordinates.resize(amplitudes.size());
    WriteAmplitudes(column, amplitudes);
    GainTable().ScaleAScan(amplitudes, ordinates, ScalingOf(GetSettingsAt(column), GainAt(column)));
    renderer.Render(ordinates, levels);
}

void TofdData::RenderColumns(std::span<const int> columns) {
    constexpr size_t TileWidth = 64; // a line of the cache
    const ColumnRenderer renderer = MakeRenderer();
    const auto rows = size_t(renderer.Rows()), stride = size_t(m_picture.bytesPerLine());
    uint8_t* const pixels = m_picture.bits();
    ForPieces(columns.size(), TileWidth, [&](size_t first, size_t count) {
        thread_local std::vector<uint8_t> tile; // column by column
        tile.resize(count * rows);
        const std::span<const int> own = columns.subspan(first, count);
        for (size_t i = 0; i < count; ++i)
            RenderColumn(own[i], renderer, std::span(tile).subspan(i * rows, rows));
        const size_t height = rows;
        for (size_t row = 0; row < height; ++row) {
            const uint8_t* level = &tile[row];
            uint8_t* const line = pixels + row * stride;
            for (size_t i = 0; i < count; ++i)
                line[own[i]] = level[i * height];
        }
    });
}

SaftFocus::Grid TofdData::DepthGrid() const {
    const DepthScale scale = GetDepthScale().value_or(DepthScale());
    return {.Rows = ViewHeight,
            .ColumnDistance = ColumnDistance(),
            .RowDistance = (double(scale.BottomDepth) - scale.TopDepth) / (ViewHeight - 1),
            .FirstDepth = scale.TopDepth};
}

void TofdData::ComputeSaftImage() {
    constexpr size_t RowsAtOnce = 16;
    const SaftFocus focus(DepthGrid());
    FitPicture(m_saftPicture, m_picture.size(), m_display);
    const size_t columns = m_gains.size(), stride = size_t(m_picture.bytesPerLine());
    const SaftFocus::Picture picture{m_picture.constBits(), columns, stride};
    const auto memory = std::make_unique_for_overwrite<float[]>(columns * ViewHeight);
    const auto averages = [&](size_t row, size_t rows) {
        return std::span(&memory[row * columns], rows * columns);
    };

    std::array<SaftFocus::Extremes, ViewHeight> found;
    ForPieces(ViewHeight, RowsAtOnce, [&](size_t row, size_t rows) {
        found[row] = focus.Average(picture, int(row), averages(row, rows));
    });
    SaftFocus::Extremes extremes;
    for (const SaftFocus::Extremes& part : found)
        extremes.Include(part);
    uint8_t* const pixels = m_saftPicture.bits();
    ParallelFor(ViewHeight, [&](size_t row) {
        SaftFocus::Spread(averages(row, 1), extremes, pixels + row * stride);
    });
}
