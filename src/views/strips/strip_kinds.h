#pragma once

#include "signal/strip_column.h"
#include "views/strips/strip_inspection.h"

#include <QImage>

// A kind of strip is a palette and a way from one A-scan to one line of palette indexes.

/// Behind StripWeakest; 254 and 255 are the kind's own.
inline constexpr uint8_t StripBackground = 253;

/// The lines of a picture into which a kind draws: one for each pixel of the content that is in
/// sight, whichever way the strip lies. They begin as background.
class StripLines {
public:
    StripLines(const Strip& strip, const StripGeometry& geometry, int thickness);

    /// Of the strip; they exist and are in sight.
    ColumnRange Columns() const { return m_columns; }
    int Thickness() const { return m_image.width(); }
    /// The first line of one of these columns. Threads may fill different ones.
    std::span<uint8_t> Line(int column) const;
    /// Copies it into the column's other lines.
    void Repeat(int column) const;
    /// The line at which the column really begins is in sight.
    bool ShowsStartOf(int column) const;
    const QImage& Image() const { return m_image; }

private:
    int RowOf(int column) const;

    StripGeometry m_geometry;
    int m_lead; ///< the slot of column 0
    ColumnRange m_columns;
    QImage m_image;
    uint8_t* m_bits;
};

/// Fills a whole line from one A-scan. Called on all cores.
using ColumnPainter = std::function<void(const TraceRecord& traces, std::span<uint8_t> line)>;
/// For the kinds whose columns know nothing of each other. `painterFor` is asked once for each run
/// of columns with the same settings.
void DrawEachColumn(const Strip& strip, const StripLines& lines,
                    const std::function<ColumnPainter(const CPulrec& settings)>& painterFor);

struct StripKind {
    /// All 256 entries.
    QList<QRgb> (*Palette)(const Strip&, const StripColoring&);
    void (*Draw)(const Strip&, const StripColoring&, const StripLines&);
    /// For a range that is being selected: one that can be seen on the palette.
    QColor (*MarkColor)(const Strip&, const StripColoring&);
};
const StripKind& KindOf(const Strip& strip);

/// The columns that the geometry has in sight, lying as it says; without marks.
QImage DrawStripColumns(const Strip& strip, const StripColoring& coloring,
                        const StripGeometry& geometry, int thickness);
