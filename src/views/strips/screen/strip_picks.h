#pragma once

#include "views/strips/screen/strip_markers.h"

// What the operator picks on recorded strips. A stretch is dragged; a short click takes only its
// start, and the next one its end. `done` is not called for a pick that is cancelled.

/// Milliseconds. A button that is held longer drags.
inline constexpr int LongestStripClick = 250;

/// On this strip, or on all while markers are aligned.
void BeginCursorPick(StripMarkers& markers, int strip);
void BeginMeasurementPick(StripMarkers& markers, int strip);

/// Whole slots, shown on these strips.
void BeginRangePick(StripMarkers& markers, std::vector<int> strips,
                    std::function<void(ColumnRange range)> done);

/// A column with an A-scan.
void BeginColumnPick(StripMarkers& markers, int strip, std::function<void(int column)> done);
/// The columns of a new segment, then one of them with an A-scan.
void BeginSegmentPick(StripMarkers& markers, int strip,
                      std::function<void(ColumnRange segment, int column)> done);
