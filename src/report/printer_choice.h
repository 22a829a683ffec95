#pragma once

#include <QStringList>

// On which printer reports come out is the operator's choice for this program. One that writes a
// PDF file is always among them.

/// As the operator sees them; the last one writes a PDF file.
QStringList PrinterNames();
/// The one to print on; null for a PDF file. Before anything was chosen, and when the chosen one
/// is gone, it is the desktop's default printer.
QString ChosenPrinter();
/// The index is that of PrinterNames.
int ChosenPrinterIndex(const QStringList& names);
void ChoosePrinter(const QStringList& names, int index);

/// The paper that reports are made for: A4 upright, unless the settings store has
/// "ReportPaperLetter" or "ReportLandscape"; no screen changes them.
bool ReportPaperLetter();
bool ReportLandscape();
