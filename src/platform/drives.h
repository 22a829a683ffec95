#pragma once

#include <QStringList>

#include <future>
#include <set>

// A network drive may stop answering at any time. Whoever asks the system for something on it then
// waits for minutes, or for ever. All this is for the GUI thread, which waits for seconds at most.

/// Ready once the drive on which the path lies has answered, which may be never. Nobody has to wait
/// for it. From any thread.
std::future<void> AskDrive(const QString& path);

/// Where the path leads by way of links. No drive is asked for those that lie on it.
QString PlaceOf(const QString& path);
/// Whether the path lies on a drive that may fall silent. From any thread.
bool IsOnDrive(const QString& path);
/// False while the drive on which the path lies doesn't answer.
bool Answers(const QString& path);
/// And answers.
bool IsFolderThere(const QString& folder);

/// The folders of what an operator plugs in or reaches over the network, not of what the system
/// mounts for itself.
QStringList Drives();

/// All that is mounted and may fall silent. A folder may have them, and links to them, beside its
/// own.
std::set<QString> MountedDrives();
std::set<QString> SilentDrives();
