#pragma once

#include "tools/color_representation.h"

// Palette files (.kcrt): one colour representation, as the palette editor keeps it.

ResultCode SavePaletteFile(const QString& path, const CColorRepresentation& colors,
                           const FileSaver& save = &FileWriter::SaveTo);
/// Anything but Ok has changed nothing. Values out of range are taken at their limits.
ResultCode LoadPaletteFile(const QString& path, CColorRepresentation& colors);
