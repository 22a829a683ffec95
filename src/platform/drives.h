#pragma once

#include <QStringList>

/// False also while the network drive that it lies on doesn't answer: whoever asked the system
/// himself would wait for minutes, or for ever. For the GUI thread.
bool IsFolderThere(const QString& folder);

/// The folders of what an operator plugs in or reaches over the network, not of what the system
/// mounts for itself.
QStringList Drives();
