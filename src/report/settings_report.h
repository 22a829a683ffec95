#pragma once

class CPrinter;
class CPulrec;

/// Appends a channel's settings: a heading and a table. Screens print it for the settings in use,
/// and once more for the recorded ones where they differ (CPulrec::HasSameSettings).
void WriteSettingsReport(const CPulrec& channel, CPrinter& printer);
