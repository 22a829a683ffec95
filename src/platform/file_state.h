#pragma once

#include <QDateTime>
#include <QString>

#include <future>
#include <optional>

/// The folder lies where a medium was mounted when this was asked last, or a file of it was opened
/// or saved, and that was taken out. What is written into it now would be hidden once the medium is
/// back.
bool IsMediumOut(const QString& folder);

/// A digest of it, once it is read.
using FileContent = std::shared_future<std::optional<size_t>>;

/// A file as it was on the disk when this was made. Tells what has become of it since; one that got
/// another name in its folder is still the same, and so is one that was only written anew.
class FileState {
public:
    FileState() = default; ///< of no file
    enum class Content { Read, ReadLater };
    explicit FileState(const QString& path, Content content = Content::Read);
    /// Nobody waits for it. Until then, and for ever if it was written meanwhile, each new time of
    /// the file is a change.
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
    uint64_t m_node = 0;    ///< by which the disk knows it, whatever its name
    uint64_t m_beneath = 0; ///< the device on which that of its folder was mounted
    FileContent m_content;
    mutable QDateTime m_timeSince; ///< when somebody has written it last, and what
    mutable FileContent m_contentSince;
};
