#pragma once

#include <QByteArray>

class CPulrec;

// In DGS mode a channel record carries the settings that were in force before it, as a registry
// hive: the keys "Pulser", "Receiver" and "Digital" with text values. The settings store keeps the
// same settings under the channel's context, followed by "\PreDGS", in its own types.

/// The hive of the channel's stored settings; where there are none, of its defaults. Empty when
/// it cannot be made.
QByteArray MakeDgsHive(const CPulrec& channel);
/// Puts the settings of a hive in place of the stored ones. Only known names are taken; a hive
/// that is damaged leaves none.
void StoreDgsHive(const QByteArray& hive, const CPulrec& channel);
