#pragma once

#include <QStringList>

/// False while the network drive on which the path lies doesn't answer: whoever asked the system
/// for it would wait for minutes, or for ever. For the GUI thread.
bool Answers(const QString& path);
/// And answers.
bool IsFolderThere(const QString& folder);

/// The folders of what an operator plugs in or reaches over the network, not of what the system
/// mounts for itself.
QStringList Drives();
