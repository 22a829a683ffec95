// From the lines of a strip to its picture, whatever its kind.

#include "foundation/parallel.h"
#include "views/strips/strip_kinds.h"

#include <algorithm>

StripLines::StripLines(const Strip& strip, const StripGeometry& geometry, int thickness)
    : m_geometry(geometry), m_lead(strip.Lead()),
      m_image(thickness, geometry.ViewLength, QImage::Format_Indexed8), m_bits(m_image.bits()) {
    if (m_image.isNull())
        return;
    m_image.fill(StripBackground);
    const auto [first, end] = geometry.VisibleSlots();
    m_columns = {std::clamp(first - m_lead, 0, strip.Count()),
                 std::clamp(end - m_lead, 0, strip.Count())};
}

int StripLines::RowOf(int column) const {
    return std::clamp(m_geometry.ContentOf(m_lead + column) - m_geometry.Scroll, 0,
                      m_image.height());
}

std::span<uint8_t> StripLines::Line(int column) const {
    return {m_bits + RowOf(column) * m_image.bytesPerLine(), size_t(Thickness())};
}

void StripLines::Repeat(int column) const {
    const std::span<uint8_t> line = Line(column);
    for (int row = RowOf(column) + 1; row < RowOf(column + 1); ++row)
        std::ranges::copy(line, m_bits + row * m_image.bytesPerLine());
}

bool StripLines::ShowsStartOf(int column) const {
    return m_geometry.ContentOf(m_lead + column) >= m_geometry.Scroll;
}

void DrawEachColumn(const Strip& strip, const StripLines& lines,
                    const std::function<ColumnPainter(const CPulrec& settings)>& painterFor) {
    strip.ForEachRun(lines.Columns(), [&](ColumnRange run, const CPulrec& settings) {
        const ColumnPainter paint = painterFor(settings);
        ParallelFor(size_t(run.Count()), [&](size_t i) {
            const int column = run.First + int(i);
            if (const TraceRecord traces = strip.Traces(column); traces.HasSamples()) {
                paint(traces, lines.Line(column));
                lines.Repeat(column);
            }
        });
    });
}

QImage DrawStripColumns(const Strip& strip, const StripColoring& coloring,
                        const StripGeometry& geometry, int thickness) {
    QImage picture(geometry.ViewSize(thickness), QImage::Format_RGB32);
    const StripLines lines(strip, geometry, thickness);
    if (picture.isNull() || lines.Image().isNull())
        return {};
    const StripKind& kind = KindOf(strip);
    kind.Draw(strip, coloring, lines);

    // Which index belongs to the picture's first pixel, and how far it is to its neighbours'.
    const ptrdiff_t line = lines.Image().bytesPerLine(), along = geometry.Flipped ? -line : line;
    const uint8_t* corner =
        lines.Image().constScanLine(geometry.Flipped ? geometry.ViewLength - 1 : 0);
    const ptrdiff_t right = geometry.Vertical ? 1 : along, down = geometry.Vertical ? along : 1;
    const QList<QRgb> palette = kind.Palette(strip, coloring);
    const QRgb* colors = palette.constData();
    auto* pixels = reinterpret_cast<QRgb*>(picture.bits());
    const ptrdiff_t width = picture.width();
    ParallelFor(size_t(picture.height()), [=](size_t row) {
        const auto y = ptrdiff_t(row);
        for (ptrdiff_t x = 0; x < width; ++x)
            pixels[y * width + x] = colors[corner[y * down + x * right]];
    });
    return picture;
}
