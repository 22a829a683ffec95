#pragma once

#include <QFile>

/// A file that lies on no disk, for libraries that want the name of one. It ends with this object.
class MemoryFile {
public:
    explicit MemoryFile(const QByteArray& content);

    /// Others may open it by this name, and write it anew. When it could not be made they fail.
    QByteArray Name() const;
    QByteArray Content();

private:
    QFile m_file;
};
