#pragma once

#include <QString>

// The one way out for faults that nothing in the program handles: a fatal signal or an uncaught
// exception writes a report in plain text, and the process ends with exit code 1. The operator is
// asked at the next start whether to keep the report.

/// The commit behind the version, so that a report leads to its sources. Told before the handlers
/// are installed.
void NameBuildInCrashReports(const char* revision);

/// Installed once at start-up; stays until the process ends. Without a folder the report goes to
/// the standard error output only.
void InstallCrashHandlers(const QString& dumpFolder);

/// What a crash does before it writes its report; null for nothing. It may do only what a signal
/// handler may, and has to end within two seconds.
void SetLastAct(void (*act)());

/// Whether an earlier run left reports that nobody was asked about.
bool HasPendingCrashReports(const QString& dumpFolder);
/// Gives these reports their final names, or deletes them.
void SettleCrashReports(const QString& dumpFolder, bool keep);
