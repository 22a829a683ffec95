#pragma once

#include "views/scan/scan_input.h"
#include "views/strips/strip_inspection.h"

/// A strip for the B-scan or the TOFD view. The record borrows samples and settings. The other view
/// gets the settings of the file as its recorded ones, and the strip's as those in force.
CScanPPInput PrepareViewParams(const StripInspection& inspection, const Strip& strip,
                               const QString& path);
