#include "foundation/inflater.h"
#include "foundation/zip.h"
#include "foundation/zip_source.h"

namespace {

/// Gives libzip an archive to read.
class SectionSource : public ZipSource {
public:
    explicit SectionSource(FileSection section) : m_section(std::move(section)) {}

private:
    int64_t Answer(zip_source_cmd_t command, void* data, uint64_t size) override {
        switch (command) {
        case ZIP_SOURCE_SUPPORTS:
            return ZIP_SOURCE_SUPPORTS_SEEKABLE;
        case ZIP_SOURCE_STAT:
            return Describe(data, {.Size = uint64_t(m_section.Size())});
        case ZIP_SOURCE_OPEN:
            return m_position = 0;
        case ZIP_SOURCE_TELL:
            return m_position;
        case ZIP_SOURCE_SEEK:
            return Seek(m_position, m_section.Size(), data, size);
        case ZIP_SOURCE_READ:
            size = std::min(size, uint64_t(m_section.Size() - m_position));
            m_section.ReadAt(m_position, {static_cast<std::byte*>(data), size});
            m_position += int64_t(size);
            return int64_t(size);
        default:
            return 0;
        }
    }

    FileSection m_section;
    int64_t m_position = 0;
};

/// What the file itself threw comes first: a failing disk or Cancel is no damage.
[[noreturn]] void ThrowDamaged(const ZipSource& source, zip_error_t* error) {
    source.ThrowKept(error);
    throw FormatSizeManagerException(zip_error_strerror(error));
}

size_t ReadZipFile(const ZipSource& source, zip_file_t* file, std::span<std::byte> buffer) {
    const auto count = zip_fread(file, buffer.data(), buffer.size());
    if (count < 0)
        ThrowDamaged(source, zip_file_get_error(file));
    return size_t(count);
}

} // namespace

ZipMember::ZipMember(zip* archive, ZipSource& source, int64_t index)
    : m_source(source), m_file(nullptr, &zip_fclose) {
    zip_stat_t stat;
    if (index < 0 || zip_stat_index(archive, uint64_t(index), 0, &stat) < 0)
        ThrowDamaged(source, zip_get_error(archive));
    // Of a deflated member libzip takes off only the password, which leaves the checks to us. Of an
    // empty one some versions give no packed bytes.
    const bool deflated =
        stat.comp_method == ZIP_CM_DEFLATE && (stat.valid & ZIP_STAT_CRC) && stat.size > 0;
    m_file.reset(zip_fopen_index(archive, uint64_t(index), deflated ? ZIP_FL_COMPRESSED : 0));
    if (!m_file)
        ThrowDamaged(source, zip_get_error(archive));
    m_size = stat.size;
    m_crc = stat.crc;
    if (deflated)
        m_inflater =
            std::make_unique<Inflater>([&source, file = m_file.get()](std::span<std::byte> buffer) {
                return ReadZipFile(source, file, buffer);
            });
}

ZipMember::ZipMember(ZipMember&&) noexcept = default;
ZipMember::~ZipMember() = default;

size_t ZipMember::ReadSome(std::span<std::byte> buffer) {
    if (!m_inflater)
        return ReadZipFile(m_source, m_file.get(), buffer);
    const size_t count = m_inflater->Read(buffer);
    if (count == 0 && (m_inflater->Size() != m_size || m_inflater->Crc() != m_crc))
        throw FormatSizeManagerException("CRC error");
    return count;
}

size_t ZipMember::Read(std::span<std::byte> buffer) {
    size_t filled = 0;
    while (filled < buffer.size()) {
        const size_t count = ReadSome(buffer.subspan(filled));
        if (count == 0)
            break;
        filled += count;
    }
    return filled;
}

QByteArray ZipMember::ReadAll(qsizetype limit) {
    // Grows with the data: the size that the archive claims is not to be trusted.
    QByteArray bytes(64 << 10, Qt::Uninitialized);
    qsizetype filled = 0;
    while (const size_t count = Read(std::as_writable_bytes(
               std::span(bytes.data() + filled, size_t(bytes.size() - filled))))) {
        filled += qsizetype(count);
        if (filled > limit)
            throw FormatSizeManagerException("A member is too large");
        if (filled == bytes.size())
            bytes.resize(bytes.size() * 2);
    }
    bytes.truncate(filled);
    return bytes;
}

ZipArchive::ZipArchive(FileSection archive, const QByteArray& password)
    : m_source(std::make_unique<SectionSource>(std::move(archive))),
      m_zip(m_source->OpenArchive(ZIP_RDONLY), &zip_discard) {
    if (!m_zip)
        ThrowDamaged(*m_source, m_source->Error());
    if (!password.isEmpty())
        zip_set_default_password(m_zip.get(), password.constData());
}

ZipArchive::~ZipArchive() = default;

QStringList ZipArchive::Names() const {
    QStringList names;
    const auto count = zip_get_num_entries(m_zip.get(), 0);
    for (zip_int64_t i = 0; i < count; i++)
        names.append(QString::fromUtf8(zip_get_name(m_zip.get(), zip_uint64_t(i), 0)));
    return names;
}

ZipMember ZipArchive::Open(const QString& name) const {
    return {m_zip.get(), *m_source,
            zip_name_locate(m_zip.get(), name.toUtf8().constData(), ZIP_FL_NOCASE)};
}

ZipMember ZipArchive::OpenFirst() const {
    return {m_zip.get(), *m_source, 0};
}
