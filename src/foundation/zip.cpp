#include "foundation/zip.h"

#include "foundation/deflate.h"
#include "foundation/file_reader.h"

#include <zip.h>

static constexpr int ZipLevel = 5;

// ---- Reading

[[noreturn]] static void ThrowDamaged(zip_error_t* error) {
    if (zip_error_code_zip(error) == ZIP_ER_MEMORY)
        throw std::bad_alloc();
    throw FormatSizeManagerException(zip_error_strerror(error));
}

ZipMember::ZipMember(zip_file* file) : m_file(file, &zip_fclose) {}

size_t ZipMember::Read(std::span<std::byte> buffer) {
    size_t filled = 0;
    while (filled < buffer.size()) {
        const auto count = zip_fread(m_file.get(), buffer.data() + filled, buffer.size() - filled);
        if (count < 0)
            ThrowDamaged(zip_file_get_error(m_file.get()));
        if (count == 0)
            break;
        filled += size_t(count);
    }
    return filled;
}

QByteArray ZipMember::ReadAll() {
    // Grows with the data: the size that the archive claims is not to be trusted.
    QByteArray bytes(64 << 10, Qt::Uninitialized);
    qsizetype filled = 0;
    while (const size_t count = Read(std::as_writable_bytes(
               std::span(bytes.data() + filled, size_t(bytes.size() - filled))))) {
        filled += qsizetype(count);
        if (filled == bytes.size())
            bytes.resize(bytes.size() * 2);
    }
    bytes.truncate(filled);
    return bytes;
}

ZipArchive::ZipArchive(std::span<const std::byte> archive, const QByteArray& password)
    : m_zip(nullptr, &zip_discard) {
    zip_error_t error;
    zip_error_init(&error);
    zip_source_t* source = zip_source_buffer_create(archive.data(), archive.size(), 0, &error);
    if (source)
        m_zip.reset(zip_open_from_source(source, ZIP_RDONLY, &error));
    if (!m_zip) {
        zip_source_free(source);
        ThrowDamaged(&error);
    }
    if (!password.isEmpty())
        zip_set_default_password(m_zip.get(), password.constData());
}

QStringList ZipArchive::Names() const {
    QStringList names;
    const auto count = zip_get_num_entries(m_zip.get(), 0);
    for (zip_int64_t i = 0; i < count; i++)
        names.append(QString::fromUtf8(zip_get_name(m_zip.get(), zip_uint64_t(i), 0)));
    return names;
}

ZipMember ZipArchive::Open(const QString& name) const {
    zip_file_t* file = zip_fopen(m_zip.get(), name.toUtf8().constData(), ZIP_FL_NOCASE);
    if (!file)
        ThrowDamaged(zip_get_error(m_zip.get()));
    return ZipMember(file);
}

ZipMember ZipArchive::OpenFirst() const {
    zip_file_t* file = zip_fopen_index(m_zip.get(), 0, 0);
    if (!file)
        ThrowDamaged(zip_get_error(m_zip.get()));
    return ZipMember(file);
}

// ---- Writing

/// The number by which GetZipResultText knows this error.
static int ZipResult(int error) {
    switch (error) {
    case ZIP_ER_EOF:
        return 2;
    case ZIP_ER_CRC:
    case ZIP_ER_NOZIP:
    case ZIP_ER_INCONS:
    case ZIP_ER_COMPRESSED_DATA:
        return 3;
    case ZIP_ER_MEMORY:
        return 4;
    case ZIP_ER_INTERNAL:
        return 5;
    case ZIP_ER_CANCELLED:
        return 9;
    case ZIP_ER_TMPOPEN:
    case ZIP_ER_RENAME:
        return 10;
    case ZIP_ER_READ:
    case ZIP_ER_SEEK:
    case ZIP_ER_TELL:
        return 11;
    case ZIP_ER_WRITE:
    case ZIP_ER_CLOSE:
        return 14;
    case ZIP_ER_INVAL:
        return 16;
    case ZIP_ER_OPEN:
    case ZIP_ER_NOENT:
        return 18;
    default:
        return 17;
    }
}

namespace {

/// An archive that is being built in memory.
class ZipBuilder {
public:
    ZipBuilder() : m_zip(nullptr, &zip_discard), m_target(nullptr, &zip_source_free) {
        zip_error_t error;
        zip_error_init(&error);
        m_target.reset(zip_source_buffer_create(nullptr, 0, 0, &error));
        if (m_target) {
            zip_source_keep(m_target.get()); // one reference for the archive, one for us
            m_zip.reset(zip_open_from_source(m_target.get(), ZIP_CREATE | ZIP_TRUNCATE, &error));
            if (!m_zip)
                zip_source_free(m_target.get());
        }
        if (!m_zip)
            Throw(&error);
    }

    zip_t* Zip() const { return m_zip.get(); }

    /// Takes the source.
    void Add(const QString& name, zip_source_t* source, const QByteArray& password) {
        const auto index = source ? zip_file_add(Zip(), name.toUtf8().constData(), source,
                                                 ZIP_FL_ENC_GUESS | ZIP_FL_OVERWRITE)
                                  : -1;
        if (index < 0) {
            zip_source_free(source);
            Throw(zip_get_error(Zip()));
        }
        const auto member = zip_uint64_t(index);
        Check(zip_set_file_compression(Zip(), member, ZIP_CM_DEFLATE, ZipLevel));
        if (!password.isEmpty())
            Check(zip_file_set_encryption(Zip(), member, ZIP_EM_TRAD_PKWARE, password.constData()));
    }

    void WriteTo(FileWriter& file) {
        Check(zip_close(Zip()));
        m_zip.release(); // closed and freed
        std::vector<std::byte> buffer(64 << 10);
        zip_int64_t count = zip_source_open(m_target.get());
        while (count >= 0 &&
               (count = zip_source_read(m_target.get(), buffer.data(), buffer.size())) > 0)
            file.WriteBytes(std::span(buffer).first(size_t(count)));
        if (count < 0)
            Throw(zip_source_error(m_target.get()));
        zip_source_close(m_target.get());
    }

private:
    [[noreturn]] static void Throw(zip_error_t* error) {
        const int code = zip_error_code_zip(error);
        if (code == ZIP_ER_MEMORY)
            throw std::bad_alloc();
        throw ResultException(ResultCode::CompressionFailed, ZipResult(code));
    }
    void Check(int result) {
        if (result < 0)
            Throw(zip_get_error(Zip()));
    }

    std::unique_ptr<zip_t, void (*)(zip_t*)> m_zip;
    std::unique_ptr<zip_source_t, void (*)(zip_source_t*)> m_target;
};

/// Gives an archive content that is packed already.
struct PackedSource {
    const ParallelDeflate& content;
    size_t block = 0;
    qsizetype position = 0;
    zip_error_t error{};

    zip_int64_t Read(char* buffer, zip_uint64_t size) {
        const auto& blocks = content.Blocks();
        while (block < blocks.size() && position == blocks[block].size()) {
            block++;
            position = 0;
        }
        if (block == blocks.size())
            return 0;
        const auto count = std::min(qsizetype(size), blocks[block].size() - position);
        std::memcpy(buffer, blocks[block].constData() + position, size_t(count));
        position += count;
        return count;
    }
    zip_int64_t Describe(zip_stat_t* stat) const {
        zip_stat_init(stat);
        stat->valid = ZIP_STAT_SIZE | ZIP_STAT_COMP_SIZE | ZIP_STAT_CRC | ZIP_STAT_COMP_METHOD;
        stat->size = content.Size();
        stat->comp_size = content.PackedSize();
        stat->crc = content.Crc();
        stat->comp_method = ZIP_CM_DEFLATE;
        return sizeof(*stat);
    }

    static zip_int64_t Answer(void* self, void* data, zip_uint64_t size, zip_source_cmd_t command) {
        auto& source = *static_cast<PackedSource*>(self);
        switch (command) {
        case ZIP_SOURCE_OPEN:
            source.block = 0;
            source.position = 0;
            return 0;
        case ZIP_SOURCE_READ:
            return source.Read(static_cast<char*>(data), size);
        case ZIP_SOURCE_STAT:
            return source.Describe(static_cast<zip_stat_t*>(data));
        case ZIP_SOURCE_ERROR:
            return zip_error_to_data(&source.error, data, size);
        case ZIP_SOURCE_SUPPORTS:
            return zip_source_make_command_bitmap(ZIP_SOURCE_OPEN, ZIP_SOURCE_READ,
                                                  ZIP_SOURCE_CLOSE, ZIP_SOURCE_STAT,
                                                  ZIP_SOURCE_ERROR, ZIP_SOURCE_FREE, -1);
        default: // closing and freeing
            return 0;
        }
    }
};

} // namespace

QByteArray ZipFiles(std::span<const ZipContent> members, const QByteArray& password) {
    ZipBuilder archive;
    for (const auto& [name, bytes] : members)
        archive.Add(
            name,
            zip_source_buffer(archive.Zip(), bytes.constData(), zip_uint64_t(bytes.size()), 0),
            password);
    FileWriter file;
    archive.WriteTo(file);
    return file.Bytes();
}

void WriteZipStream(FileWriter& file, const std::function<bool(FileWriter& content)>& produce) {
    ParallelDeflate packed;
    FileWriter content;
    bool more = true;
    while (more) {
        content.Clear();
        while (content.GetPosition() < ParallelDeflate::BatchSize && (more = produce(content)))
            ;
        packed.Add(std::as_bytes(std::span(content.Bytes())));
    }
    packed.Finish();

    PackedSource source{packed};
    ZipBuilder archive;
    archive.Add(QStringLiteral("ASCANS"),
                zip_source_function(archive.Zip(), &PackedSource::Answer, &source), {});
    archive.WriteTo(file);
}
