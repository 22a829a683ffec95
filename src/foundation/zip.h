#pragma once

#include "foundation/file_writer.h"

#include <QStringList>

#include <functional>
#include <memory>

struct zip;
struct zip_file;

/// One member of an archive, unpacked while it is read front to back. The archive outlives it.
class ZipMember {
public:
    /// The next bytes; fewer than asked for only at the end. Throws for a damaged member.
    size_t Read(std::span<std::byte> buffer);
    /// All that is left.
    QByteArray ReadAll();

private:
    friend class ZipArchive;
    explicit ZipMember(zip_file* file);
    std::unique_ptr<zip_file, int (*)(zip_file*)> m_file;
};

/// A ZIP archive in memory that somebody else may have made. Its members are asked for by the
/// names that the program expects; a name found inside must never be used as a path. Whatever
/// is missing or damaged, and a wrong password, throws FormatSizeManagerException.
class ZipArchive {
public:
    /// Borrows the bytes. `password`: for the old ZIP password scheme.
    explicit ZipArchive(std::span<const std::byte> archive, const QByteArray& password = {});

    QStringList Names() const;
    ZipMember Open(const QString& name) const;
    ZipMember OpenFirst() const;

private:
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
void WriteZipStream(FileWriter& file, const std::function<bool(FileWriter& content)>& produce);
