#pragma once

#include "foundation/file_writer.h"

#include <QStringList>

#include <functional>
#include <limits>
#include <memory>

class Inflater;
class ZipSource;
struct zip;
struct zip_file;

/// One member of an archive, unpacked while it is read front to back. The archive outlives it.
class ZipMember {
public:
    ZipMember(ZipMember&&) noexcept;
    ~ZipMember();

    /// The next bytes; fewer than asked for only at the end, where the checksum is tested. Throws
    /// for a damaged member.
    size_t Read(std::span<std::byte> buffer);
    /// All that is left. More than `limit` bytes are damage.
    QByteArray ReadAll(qsizetype limit = std::numeric_limits<qsizetype>::max());

private:
    friend class ZipArchive;
    ZipMember(zip* archive, ZipSource& source, int64_t index);
    size_t ReadSome(std::span<std::byte> buffer);

    ZipSource& m_source;
    std::unique_ptr<zip_file, int (*)(zip_file*)> m_file;
    std::unique_ptr<Inflater> m_inflater; ///< null for a member that libzip unpacks itself
    uint64_t m_size = 0;                  ///< what the archive claims
    uint32_t m_crc = 0;
};

/// A ZIP archive that somebody else may have made, for one thread. Its members are asked for by the
/// names that the program expects; a name found inside must never be used as a path. Whatever
/// is missing or damaged, and a wrong password, throws FormatSizeManagerException.
class ZipArchive {
public:
    /// `password`: for the old ZIP password scheme.
    explicit ZipArchive(FileSection archive, const QByteArray& password = {});
    ~ZipArchive();

    QStringList Names() const;
    ZipMember Open(const QString& name) const;
    ZipMember OpenFirst() const;

private:
    std::unique_ptr<ZipSource> m_source;
    std::unique_ptr<zip, void (*)(zip*)> m_zip;
};

struct ZipContent {
    QString name;
    QByteArray bytes;
};
/// An archive of these members. Throws ResultException (CompressionFailed).
QByteArray ZipFiles(std::span<const ZipContent> members, const QByteArray& password = {});

/// Writes an archive of the one member "ASCANS", whose content is never in memory as a whole:
/// each call of `produce` appends the next piece to `content` and says whether more follow.
/// Throws what that throws, and ResultException (CompressionFailed) for 4 GB and more.
void WriteZipStream(FileWriter& file, const std::function<bool(FileWriter& content)>& produce);
/// The checksums of all that this has written into a file: the same samples have the same, whatever
/// else the file says.
std::vector<uint32_t> ChecksumsOfStreams(const FileSection& file);
