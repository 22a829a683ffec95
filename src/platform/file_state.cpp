#include "platform/file_state.h"

#include "platform/drives.h"

#include <QDir>
#include <QDirIterator>
#include <QFileInfo>
#include <QHash>

#include <fstream>
#include <sys/stat.h>
#include <thread>

using namespace std::chrono_literals;

/// All 0 when there is nothing.
static struct stat StatusOf(const QString& path) {
    struct stat status = {};
    stat(QFile::encodeName(path).constData(), &status);
    return status;
}

/// Of folders only: some systems have files on another device than their folder.
static uint64_t DeviceOf(const QString& folder) {
    return StatusOf(folder).st_dev;
}

static QString FolderOf(const QString& path) {
    return QFileInfo(path).path();
}

/// The device beneath the one of each folder, as it was last with its medium.
static QHash<QString, uint64_t>& KnownFolders() {
    static QHash<QString, uint64_t> folders;
    return folders;
}

/// 0 for the device of the root.
static uint64_t DeviceBeneath(QString folder) {
    const uint64_t own = DeviceOf(folder);
    while (DeviceOf(folder) == own && folder != FolderOf(folder))
        folder = FolderOf(folder);
    const uint64_t beneath = DeviceOf(folder);
    return beneath == own ? 0 : beneath;
}

/// What is left of the way to the folder lies on the device beneath then.
static bool LiesOn(QString folder, uint64_t beneath) {
    while (DeviceOf(folder) == 0 && folder != FolderOf(folder))
        folder = FolderOf(folder);
    return beneath != 0 && DeviceOf(folder) == beneath;
}

bool IsMediumOut(const QString& folder) {
    const QString path = QDir(folder).absolutePath();
    if (LiesOn(path, KnownFolders().value(path)))
        return true;
    if (QFileInfo::exists(path))
        KnownFolders()[path] = DeviceBeneath(path);
    return false;
}

/// A colleague's evaluation may differ in one number, anywhere. Empty for a file that can't be
/// read.
static std::optional<size_t> DigestOf(const std::string& path, int64_t size) {
    std::ifstream file(path, std::ios::binary);
    std::string piece(1 << 17, 0); // a slow drive answers between two of them
    size_t digest = 0;
    for (int64_t left = size; left > 0 && file; left -= file.gcount()) {
        file.read(piece.data(), std::min(left, std::ssize(piece)));
        digest = qHashBits(piece.data(), size_t(file.gcount()), digest);
    }
    return file ? std::optional(digest) : std::nullopt;
}

/// On a thread for which nobody has to wait: the drive may be slow, or fall silent. What is written
/// meanwhile stays unknown.
static FileContent ReadAside(const QString& path, const QDateTime& time, int64_t size) {
    std::packaged_task<std::optional<size_t>()> read([=] {
        const auto digest = DigestOf(QFile::encodeName(path).toStdString(), size);
        return QFileInfo(path).lastModified() == time ? digest : std::nullopt;
    });
    FileContent content = read.get_future().share();
    std::thread(std::move(read)).detach();
    return content;
}

static std::optional<size_t> Known(const FileContent& content) {
    return content.valid() && content.wait_for(0s) == std::future_status::ready ? content.get()
                                                                                : std::nullopt;
}

FileState::FileState(const QString& path, Content content) : m_path(path) {
    if (!Answers(path))
        return;
    const QFileInfo file(path);
    m_place = file.canonicalFilePath();
    m_time = file.lastModified();
    m_size = file.size();
    m_node = StatusOf(path).st_ino;
    m_beneath = m_place.isEmpty() ? 0 : DeviceBeneath(FolderOf(m_place));
    if (!m_place.isEmpty())
        KnownFolders()[file.absolutePath()] = m_beneath;
    if (content == Content::Read)
        ReadContent();
}

void FileState::ReadContent() {
    m_content = ReadAside(m_place, m_time, m_size);
}

QString FileState::NewName() const {
    // A link may lead to a silent drive, where Qt would ask.
    QDirIterator files(FolderOf(m_place), QDir::Files | QDir::Hidden | QDir::NoSymLinks);
    while (files.hasNext()) {
        const QFileInfo file(files.next());
        // A disk gives the number of a deleted file to the next one.
        if (file.size() == m_size && file.lastModified() == m_time &&
            StatusOf(file.filePath()).st_ino == m_node)
            return file.canonicalFilePath();
    }
    return {};
}

/// There was a file, and its drive answers.
static bool IsKnown(const QString& place) {
    return !place.isEmpty() && Answers(place);
}

bool FileState::HasChanged() const {
    const QFileInfo now(m_place);
    if (!IsKnown(m_place) || !now.exists())
        return false;
    const QDateTime time = now.lastModified();
    if (now.size() != m_size || time == m_time)
        return now.size() != m_size;
    if (std::exchange(m_timeSince, time) != time) {
        m_contentSince = ReadAside(m_place, time, m_size);
        m_contentSince.wait_for(1s); // until it is read, it counts as changed
    }
    const std::optional<size_t> content = Known(m_content);
    return !content || Known(m_contentSince) != content;
}

bool FileState::IsGone() const {
    if (!IsKnown(m_place))
        return false;
    const bool isLost =
        QFileInfo::exists(m_place) ? HasChanged() : !LiesOn(FolderOf(m_place), m_beneath);
    return isLost && NewName().isEmpty();
}

bool FileState::Is(const QString& path) const {
    if (!IsKnown(m_place))
        return false;
    const QString renamed = QFileInfo::exists(m_place) && !HasChanged() ? QString() : NewName();
    const QString place = QFileInfo(path).canonicalFilePath();
    return !place.isEmpty() && place == (renamed.isEmpty() ? m_place : renamed);
}
