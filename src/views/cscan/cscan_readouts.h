#pragma once

#include "tools/palette_bar.h"
#include "views/cscan/cscan_data.h"

#include <QStringList>

// A C-scan's view in words, in the scan's own unit: the same for the screen and for the report.

QString CScanLengthText(const CScanData& scan, double millimetres);
/// A hundredth of an inch would hide how thin a wall is.
QString CScanDepthText(const CScanData& scan, double millimetres);

/// The green cursor, the red one, and what lies between them; empty where there is none.
QStringList MeasurementLines(const CScanData& scan, CScanMeasure measure);
/// "Length", "Width" or "Height".
QString MeasurementName(CScanMeasure measure);

// These say "Off" where they are.
QString FilterStatus(const CScanData& scan);
QString ProfileReadout(const CScanData& scan);
/// Two lines.
QString VirtualAScanReadout(const CScanData& scan);

QStringList GateLines(const CScanData& scan);
/// Empty for the gain as recorded.
QString GainChangeText(const CScanData& scan);
/// What was changed since the recording, and changes the numbers of a table of depths, or of an
/// analysis of what the plan shows: a line for each. It stands above them.
QStringList ChangesOfDepths(const CScanData& scan);
QStringList ChangesOfPlan(const CScanData& scan);

/// The colour scale that the plan view has, without the cut.
PaletteBar::Content ColorScaleOf(const CScanData& scan);
