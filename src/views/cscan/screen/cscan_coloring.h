#pragma once

class CScanData;
class QWidget;
struct CColorRepresentation;

/// Changes `colors` as that entry of the colouring list asks. The scan is only looked at before the
/// editor opens. True when its levels have to be made anew.
bool ChooseColoring(int entry, const CScanData& scan, CColorRepresentation& colors, QWidget* owner);
