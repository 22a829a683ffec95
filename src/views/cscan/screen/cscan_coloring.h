#pragma once

#include <QStringList>

class CScanData;
class QWidget;
struct CColorRepresentation;

/// The entries of a C-scan's colouring list: the palettes by their numbers, then the editor.
QStringList ColoringNames();

/// Changes `colors` as that entry asks. The scan is only looked at before the editor opens. True
/// when its levels have to be made anew.
bool ChooseColoring(int entry, const CScanData& scan, CColorRepresentation& colors, QWidget* owner);
