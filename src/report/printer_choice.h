#pragma once

#include <QStringList>

#include <optional>

class QWidget;

// On which printer reports come out is the operator's choice for this program. One that writes a
// PDF file is always among them. CUPS knows the others; the window waits for it (see RunCups).

struct PrinterChoice {
    QStringList Names; ///< as the operator sees them; the last one writes a PDF file
    int Chosen = 0;
};
PrinterChoice FindPrinters(QWidget* window);
void ChoosePrinter(const QStringList& names, int index);

/// The one to print on; empty for a PDF file. Before anything was chosen, it is the desktop's
/// default printer. None when the operator gives up waiting for CUPS.
std::optional<QString> ChosenPrinter(QWidget* window);

/// The paper that reports are made for: A4 upright, unless the settings store has
/// "ReportPaperLetter" or "ReportLandscape"; no screen changes them.
bool ReportPaperLetter();
bool ReportLandscape();
