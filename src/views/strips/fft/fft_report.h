#pragma once

#include "views/strips/fft/fft_inspection.h"
#include "views/strips/output/strip_sections.h"

/// Settings, the spectrum that is shown, the whole strip with its marks, and what was measured.
/// `path` is the file that the report names.
void WriteFftReport(const FftInspection& inspection, const QString& path, const ShownAScan& shown,
                    CPrinter& printer);
