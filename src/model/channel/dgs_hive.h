#pragma once

#include <QByteArray>

#include <memory>

class CPulrec;

// In DGS mode a channel record carries the settings that were in force before it, as a registry
// hive: the keys "Pulser", "Receiver" and "Digital" with text values.

/// Empty when it cannot be made.
QByteArray MakeDgsHive(const CPulrec& before);
/// Only known names are taken. What another program's hive lacks is as in the channel; one that is
/// damaged gives a channel at its defaults.
std::shared_ptr<const CPulrec> ReadDgsHive(const QByteArray& hive, const CPulrec& channel);
