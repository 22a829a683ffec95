#pragma once

#include "views/strips/fft/fft_inspection.h"

class QPainter;

// What is drawn over a horizontal strip of spectra, whose view lies at (0, 0).

/// The main frequency and its band in each column, and the frequency range.
void DrawFrequencyMarks(QPainter& painter, const FftInspection& inspection,
                        const StripGeometry& geometry, int thickness);
/// A line along the strip at a row that is being picked.
void DrawLevelLine(QPainter& painter, int row, const StripGeometry& geometry, int thickness);

/// Between the pixels across a strip and the rows of FftInspection.
int RowAtPixel(int pixel, int thickness);
int PixelOfRow(int row, int thickness);
