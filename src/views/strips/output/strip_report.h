#pragma once

#include "views/strips/output/strip_sections.h"

/// What a report of recorded strips takes from their screen.
struct StripReportInput {
    QString Path; ///< the file that the report names
    bool Vertical = false;
    std::vector<ShownAScan> AScans = {}; ///< of each strip, as far as there are any
};

/// The scan; settings, picture and measurement of each strip that is not hidden; defects and
/// segments. Nothing of the inspection changes.
void WriteStripReport(const StripInspection& inspection, const StripReportInput& input,
                      CPrinter& printer);
