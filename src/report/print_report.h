#pragma once

#include "foundation/result_code.h"

#include <functional>

class CPrinter;
class QWidget;
enum class Text : int;

/// Fills an empty report.
using ReportBuilder = std::function<void(CPrinter&)>;

/// What a Print command does: has the report built, since the probe moves on while the operator
/// answers; asks where it goes (printer or Word) and for the name of a file, brings it there, and
/// tells the operator how it ended.
void PrintReport(QWidget* window, const ReportBuilder& build);
/// PrintReport without the choice of Word.
void PrintOnChosenPrinter(QWidget* window, const ReportBuilder& build);

/// Tells the operator how saving a file ended: with the text of this number, or with what went
/// wrong. True for a file that was saved.
bool TellSaved(QWidget* window, const QString& path, ResultCode result, Text successText);
