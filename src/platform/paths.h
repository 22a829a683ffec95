#pragma once

#include <QString>

/// Where things lie on this machine. Folders end without a separator and exist after the call
/// when they can be made.
namespace Paths {
/// Inspections: "Pelvista Results" in the user's documents.
QString ResultsRoot();
/// Data that the program keeps: calibration files, logs, dumps.
QString ApplicationData();
QString Logs();
/// Settings of this user.
QString Configuration();
/// A private folder for sockets and temporary pictures, readable by this user only.
QString Runtime();
/// A file that is delivered with the program: beside it, or in its share folder; empty when it
/// is in neither.
QString DeliveredFile(const QString& name);
/// The folder of the executable.
QString Program();
} // namespace Paths
