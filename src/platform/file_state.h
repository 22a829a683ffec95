#pragma once

#include <QDateTime>
#include <QString>

/// A file as it was on the disk when this was made. Tells what has become of it since; one that got
/// another name in its folder is still the same.
class FileState {
public:
    FileState() = default; ///< of no file
    explicit FileState(const QString& path);

    const QString& Path() const { return m_path; }
    /// By whichever way the path leads there.
    bool Is(const QString& path) const;
    bool IsGone() const;
    /// Something else stands in its place.
    bool HasChanged() const;

private:
    /// Without links; empty when there was no file, or when it has gone.
    QString Place() const;

    QString m_path;
    QString m_place; ///< of then
    QDateTime m_time;
    qint64 m_size = 0;
    uint64_t m_node = 0; ///< by which the disk knows it, whatever its name
};
