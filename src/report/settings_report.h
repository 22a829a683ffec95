#pragma once

#include <QString>

#include <array>
#include <vector>

class CPrinter;
class CPulrec;
enum class Text : int;

struct SettingRow {
    Text Label;
    QString Value;
};
/// In the order of SettingsHeading.
using SettingGroups = std::array<std::vector<SettingRow>, 8>;
enum class SettingsShown { OnPaper, OnScreen };

/// A channel's settings in words.
SettingGroups DescribeSettings(const CPulrec& channel, SettingsShown shown);

/// Appends a channel's settings: a heading and a table. Screens print it for the settings in use,
/// and once more for the recorded ones where they differ (CPulrec::HasSameSettings).
void WriteSettingsReport(const CPulrec& channel, CPrinter& printer);
