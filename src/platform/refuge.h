#pragma once

#include <QStringList>

// Folders for what finds no room among the user's own files. Everybody can write there.

/// The best one first: /tmp may not outlast a restart.
QStringList Refuges();

/// A word to the program's next start, when the settings cannot be written either.
bool LeaveNote(const QString& note, const QStringList& folders = Refuges());
/// What this user's earlier processes have left there, which is gone then.
QStringList TakeNotes(const QStringList& folders = Refuges());
