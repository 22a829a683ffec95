#pragma once

#include "model/channel/settings_to_compare.h"

class CSegmentTree;
class LineScanData;

// The parts of an evaluation that all kinds of scans have, as bytes to compare; see
// FileWork::Evaluation.

void WriteSettings(FileWriter& file, const CSegmentTree& segments);
/// Those of the whole scan and of its segments.
void WriteSettings(FileWriter& file, const LineScanData& scan);
