#pragma once

class QDir;
class QString;

/// Writes a few files of this FuzzedKind and of its relatives, with much in them and yet quick to
/// open. Needs a settings store. (Layouts that we no longer write lie in older_layouts/, as the
/// tests of their readers make them.)
void WriteSmallFiles(const QDir& folder, const QString& kind);
