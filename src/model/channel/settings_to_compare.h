#pragma once

#include "foundation/file_writer.h"

class CPulrec;

/// A channel's settings as bytes that only differ when the operator has changed something: without
/// the A-scan that they show, a standard level that is off, the texts of the language, and how the
/// parameters are changed: in which steps, and whether at all.
void WriteSettings(FileWriter& file, const CPulrec& settings);
QByteArray SettingsToCompare(const CPulrec& settings);
