#pragma once

#include <QString>

/// Two probes on the virtual plate: the first for a map of the flaws, the second, 20 mm ahead, for
/// the wall's thickness.
struct TwoChannelSample {
    static constexpr const char* SettingsFiles[] = {"Two probes - 1, flaws.prms",
                                                    "Two probes - 2, thickness.prms"};
    static constexpr const char* SetupFile = "Two probes.lmcs";
    static constexpr int PulseRate = 500;
};

/// Writes the three files. Gives the path of the set-up; empty for a failure.
QString WriteTwoChannelSample(const QString& folder, bool imperial = false);
