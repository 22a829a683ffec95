#pragma once

#include <map>

class CCTL_AScanZ8M1;
class CPrinter;
class ChannelsSettingsManager;

/// The report of the list's active channels, a page for each. `ascans` are the views that show
/// them, by channel number.
void WriteSetupReport(const ChannelsSettingsManager& list,
                      const std::map<int, const CCTL_AScanZ8M1*>& ascans, CPrinter& printer);
