#pragma once

#include "views/cscan/cscan_area.h"

class QPainter;

/// The analysis of a polygon as a picture: its part of the scan with the figures below it, and the
/// histogram beside it.
inline constexpr QSize AnalysisSize = {550, 270};
/// Leaves the background as it is.
void DrawAnalysis(QPainter& painter, const CScanArea& area);

/// Names the band whose bar is at this point of the picture; empty where there is none.
QString BandTextAt(const CScanArea& area, QPoint point);
