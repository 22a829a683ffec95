#pragma once

#include <QByteArray>

#include <memory>

class CPulrec;

// In DGS mode a channel record carries the settings that were in force before it, as a registry
// hive: the keys "Pulser", "Receiver" and "Digital" with text values.

/// Empty when it cannot be made.
QByteArray MakeDgsHive(const CPulrec& before);
/// Only known names are taken. What a hive lacks is at its default, as all is in a damaged one.
std::shared_ptr<const CPulrec> ReadDgsHive(const QByteArray& hive, const CPulrec& channel);
