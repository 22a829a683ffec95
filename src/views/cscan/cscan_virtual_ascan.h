#pragma once

#include "views/cscan/cscan_view.h"

class CScanData;

/// The ordinates of a floor map along View.Line, from its start on; none while it is off.
std::vector<int16_t> BuildVirtualAScan(const CScanData& data);

/// A line from `start` at the bottom through a place.
VirtualAScanLine VirtualLineThrough(const CScanData& data, int start, CScanPlace through);
/// Where a line leaves the map.
CScanPlace VirtualLineEnd(const CScanData& data, const VirtualAScanLine& line);
/// Its degrees on the floor; the map is stretched, and the line's own are those of the picture.
double VirtualLineAngle(const CScanData& data, const VirtualAScanLine& line);
