#include "foundation/deflate.h"
#include "foundation/zip.h"
#include "foundation/zip_source.h"

static constexpr std::string_view StreamName = "ASCANS";

static ZipResult ResultOfZipError(int error) {
    switch (error) {
    case ZIP_ER_EOF:
        return ZipResult::UnexpectedEnd;
    case ZIP_ER_CRC:
    case ZIP_ER_NOZIP:
    case ZIP_ER_INCONS:
    case ZIP_ER_COMPRESSED_DATA:
        return ZipResult::BadStructure;
    case ZIP_ER_MEMORY:
        return ZipResult::OutOfMemory;
    case ZIP_ER_INTERNAL:
        return ZipResult::InternalError;
    case ZIP_ER_CANCELLED:
        return ZipResult::Cancelled;
    case ZIP_ER_TMPOPEN:
    case ZIP_ER_RENAME:
        return ZipResult::TemporaryFileFailed;
    case ZIP_ER_READ:
    case ZIP_ER_SEEK:
    case ZIP_ER_TELL:
        return ZipResult::ReadFailed;
    case ZIP_ER_WRITE:
    case ZIP_ER_CLOSE:
        return ZipResult::WriteFailed;
    case ZIP_ER_INVAL:
        return ZipResult::BadParameters;
    case ZIP_ER_OPEN:
    case ZIP_ER_NOENT:
        return ZipResult::OpenFailed;
    default:
        return ZipResult::NotCompleted;
    }
}

namespace {

/// An archive that libzip writes straight into a file, at its end.
class ZipBuilder : ZipSource {
public:
    explicit ZipBuilder(FileWriter& file)
        : m_file(file), m_start(file.GetPosition()), m_zip(nullptr, &zip_discard) {
        m_zip.reset(OpenArchive(ZIP_CREATE | ZIP_TRUNCATE));
        if (!m_zip)
            Throw(Error());
    }

    zip_t* Zip() const { return m_zip.get(); }

    /// Takes the source.
    void Add(const QString& name, zip_source_t* source, const QByteArray& password) {
        constexpr int level = 5; // of members that are not packed yet
        const auto index = source ? zip_file_add(Zip(), name.toUtf8().constData(), source,
                                                 ZIP_FL_ENC_GUESS | ZIP_FL_OVERWRITE)
                                  : -1;
        if (index < 0) {
            zip_source_free(source);
            Throw(zip_get_error(Zip()));
        }
        const auto member = zip_uint64_t(index);
        Check(zip_set_file_compression(Zip(), member, ZIP_CM_DEFLATE, level));
        // Nobody reads the date. With a fixed one, the same content mostly gives the same bytes.
        // A password is checked against the time of day, though.
        constexpr zip_uint16_t firstDay = 1 << 5 | 1; // 1 January 1980
        if (password.isEmpty())
            Check(zip_file_set_dostime(Zip(), member, 0, firstDay, 0));
        else
            Check(zip_file_set_encryption(Zip(), member, ZIP_EM_TRAD_PKWARE, password.constData()));
    }

    /// Only now are the members read. `content`: the source of one, which may have thrown.
    void Close(const ZipSource* content = nullptr) {
        const int result = zip_close(Zip());
        if (result == 0)
            m_zip.release(); // closed and freed
        else if (content)
            content->ThrowKept(zip_get_error(Zip()));
        Check(result);
    }

private:
    int64_t Answer(zip_source_cmd_t command, void* data, uint64_t size) override {
        const int64_t written = m_file.GetPosition() - m_start;
        switch (command) {
        case ZIP_SOURCE_SUPPORTS:
            return ZIP_SOURCE_SUPPORTS_WRITABLE;
        case ZIP_SOURCE_STAT:
            return Describe(data, {});
        case ZIP_SOURCE_TELL_WRITE:
            return m_position;
        case ZIP_SOURCE_SEEK_WRITE:
            return Seek(m_position, written, data, size);
        case ZIP_SOURCE_WRITE: { // it comes back to a header when the sizes are known
            const std::span bytes(static_cast<const std::byte*>(data), size);
            const size_t again = std::min(size, uint64_t(written - m_position));
            m_file.PatchBytes(m_start + m_position, bytes.first(again));
            m_file.WriteBytes(bytes.subspan(again));
            m_position += int64_t(size);
            return int64_t(size);
        }
        default:
            return 0;
        }
    }

    [[noreturn]] void Throw(zip_error_t* error) const {
        ThrowKept(error);
        throw ResultException(ResultOfZipError(zip_error_code_zip(error)));
    }
    void Check(int result) const {
        if (result < 0)
            Throw(zip_get_error(Zip()));
    }

    FileWriter& m_file;
    int64_t m_start;
    int64_t m_position = 0;
    std::unique_ptr<zip_t, void (*)(zip_t*)> m_zip;
};

/// Gives an archive content that is packed on the way.
class PackedSource : public ZipSource {
public:
    explicit PackedSource(const ParallelDeflate::Producer& produce) : m_packed(produce) {}

private:
    int64_t Answer(zip_source_cmd_t command, void* data, uint64_t size) override {
        switch (command) {
        case ZIP_SOURCE_SUPPORTS:
            return ZIP_SOURCE_SUPPORTS_READABLE;
        case ZIP_SOURCE_STAT:
            // Asked before and after. Without a size at first, libzip would write the 64-bit
            // headers, which older readers do not know.
            return Describe(data, {.Size = m_packed.Size(), .DeflatedCrc = m_packed.Crc()});
        case ZIP_SOURCE_READ: {
            const size_t count = m_packed.Read({static_cast<std::byte*>(data), size});
            if (m_packed.Size() >= UINT32_MAX)
                throw ResultException(ZipResult::EntryTooLarge);
            return int64_t(count);
        }
        default:
            return 0;
        }
    }

    ParallelDeflate m_packed;
};

} // namespace

QByteArray ZipFiles(std::span<const ZipContent> members, const QByteArray& password) {
    FileWriter file;
    ZipBuilder archive(file);
    for (const auto& [name, bytes] : members)
        archive.Add(
            name,
            zip_source_buffer(archive.Zip(), bytes.constData(), zip_uint64_t(bytes.size()), 0),
            password);
    archive.Close();
    return file.Bytes();
}

void WriteZipStream(FileWriter& file, const std::function<bool(FileWriter& content)>& produce) {
    PackedSource content(produce);
    ZipBuilder archive(file);
    archive.Add(QString::fromLatin1(StreamName), content.Make(), {});
    archive.Close(&content);
}

std::vector<uint32_t> ChecksumsOfStreams(const FileSection& file) {
    constexpr size_t Piece = 64 << 10, FixedPart = 30, Header = FixedPart + StreamName.size();
    std::vector<uint32_t> checksums;
    std::string bytes;
    for (int64_t place = 0; place + int64_t(Header) <= file.Size();) {
        bytes.resize(size_t(std::min(int64_t(Piece), file.Size() - place)));
        file.ReadAt(place, std::as_writable_bytes(std::span(bytes)));
        const size_t found = std::min(bytes.find("PK\3\4"), bytes.size() - 3);
        if (found + Header > bytes.size()) { // the next piece may begin with it
            place += int64_t(found);
            continue;
        }
        place += int64_t(found + Header);
        if (bytes.compare(found + FixedPart, StreamName.size(), StreamName) != 0)
            continue;
        FileReader fields(std::as_bytes(std::span(bytes).subspan(found, FixedPart)));
        fields.Skip(14);
        const auto checksum = fields.Read<uint32_t>();
        place += fields.Read<uint32_t>(); // over what was packed
        if (place <= file.Size())         // else the file was cut short
            checksums.push_back(checksum);
    }
    return checksums;
}
