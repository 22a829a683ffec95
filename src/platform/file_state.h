#pragma once

#include <QDateTime>
#include <QString>

#include <optional>

/// The folder lies where a medium was mounted when this was asked last, or a file of it was opened
/// or saved, and that was taken out. What is written into it now would be hidden once the medium is
/// back.
bool IsMediumOut(const QString& folder);

/// A file as it was on the disk when this was made. Tells what has become of it since; one that got
/// another name in its folder is still the same, and so is one that was only written anew.
class FileState {
public:
    FileState() = default; ///< of no file
    /// Reading all of a large file takes a while; who can't wait lets a job do it.
    enum class Content { Read, ReadLater };
    explicit FileState(const QString& path, Content content = Content::Read);
    /// Until then, and for ever if it was written meanwhile, each new time of it is a change.
    void ReadContent();

    const QString& Path() const { return m_path; }
    /// By whichever way the path leads there.
    bool Is(const QString& path) const;
    /// Something else stands in its place.
    bool HasChanged() const;
    /// No disk has it any more: it was deleted, or overwritten. One that went along with its
    /// medium, when that was taken out, isn't gone.
    bool IsGone() const;

private:
    /// In its folder; empty when it isn't there.
    QString NewName() const;

    QString m_path;
    QString m_place; ///< of then, without links; empty when there was no file
    QDateTime m_time;
    qint64 m_size = 0;
    uint64_t m_node = 0;             ///< by which the disk knows it, whatever its name
    uint64_t m_beneath = 0;          ///< the device on which that of its folder was mounted
    std::optional<size_t> m_content; ///< a digest of it
};
