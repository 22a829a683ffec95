#pragma once

#include <QDateTime>
#include <QSaveFile>

#include <atomic>
#include <span>

/// The one way in which the program writes a file: in as many pieces as the caller likes, beside
/// its place, and put there by Commit only when every byte is on the disk. Without that, or after
/// any failure, an earlier file stays as it was; so does one that somebody else has put there since
/// this was made. Has no buffer: pieces should be large.
class SafeFile {
public:
    enum class Readers { AsUsual, OnlyOwner };
    explicit SafeFile(const QString& path, Readers readers = Readers::AsUsual);

    /// False from the first failure on. It is enough to ask Commit.
    bool Write(std::span<const std::byte> bytes);
    bool Write(const QByteArray& bytes) { return Write(std::as_bytes(std::span(bytes))); }
    /// Overwrites bytes that were written before, such as a size that is known only now.
    bool Patch(int64_t position, std::span<const std::byte> bytes);
    int64_t GetPosition() const { return m_size; }
    QString Path() const { return m_file.fileName(); }

    /// Puts all that was written onto the disk, which may take long. A network drive may tell only
    /// now that it is full. Commit does the same.
    [[nodiscard]] bool Sync();
    [[nodiscard]] bool Commit();
    /// For whoever waits on another thread no longer: what isn't in its place yet stays out of it.
    void GiveUp() { m_isGivenUp = true; }
    /// The system's number of the first failure; 0 while there is none.
    int Error() const { return m_error; }

private:
    /// Keeps errno when the step did not succeed.
    bool Check(bool succeeded);

    QSaveFile m_file;
    const std::pair<QDateTime, qint64> m_before; ///< time and size of the file in its place
    int64_t m_size = 0;
    int m_error = 0;
    std::atomic<bool> m_isGivenUp = false;
};
