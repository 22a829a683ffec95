#pragma once

#include <QDateTime>
#include <QString>

/// A file as it was on the disk when this was made. Tells what has become of it since.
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
    QString m_path;
    QString m_place; ///< without links; empty when there was no file
    QDateTime m_time;
    qint64 m_size = 0;
};
