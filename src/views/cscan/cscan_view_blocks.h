#pragma once

#include "views/cscan/cscan_data.h"

#include <QPoint>

// The two blocks of a C-scan file that say how it was looked at. Readers throw for damage; a value
// that only lies beside the scan is moved into it.

void WriteDisplayBlock(FileWriter& file, const CScanData& data);
void ReadDisplayBlock(FileReader& file, CScanKind kind, CScanView& view);

/// What the view block has of measurements and settings, without its marks and lines.
void WriteEvaluation(FileWriter& file, const CScanData& data);
void WriteViewBlock(FileWriter& file, const CScanData& data);
/// Gives the mark's pixel, which has a place only when the records are evaluated.
std::optional<QPoint> ReadViewBlock(FileReader& file, CScanData& data);
