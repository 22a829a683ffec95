#pragma once

#include <QString>

/// Where things lie on this machine. Folders end without a separator and exist after the call
/// when they can be made.
namespace Paths {
/// Inspections: "Pelvista Results" in the user's documents, or beside them while their drive
/// doesn't answer.
QString ResultsRoot();
/// Data that the program keeps: calibration files, logs, dumps.
QString ApplicationData();
QString Logs();
/// Settings of this user.
QString Configuration();
/// A folder for sockets and small temporary files, readable by this user only. On most machines it
/// lies in memory.
QString Runtime();
/// A folder for temporary files of any size, on the disk, readable by this user only.
QString Temporary();
/// A file that is delivered with the program: beside it, or in its share folder; empty when it
/// is in neither.
QString DeliveredFile(const QString& name);
/// A file that the maker of this machine put there for the program; it need not exist.
QString MachineFile(const QString& name);
/// The folder of the executable.
QString Program();
} // namespace Paths
