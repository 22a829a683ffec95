#pragma once

#include <cstdint>
#include <exception>
#include <optional>
#include <zip.h>

/// Bytes that libzip reads or writes through us. An exception cannot pass through libzip: it is
/// kept, and thrown again when the call that met it has failed. Outlives the archive that uses it.
class ZipSource {
public:
    ZipSource() { zip_error_init(&m_error); }
    virtual ~ZipSource() { zip_error_fini(&m_error); }
    ZipSource(const ZipSource&) = delete;
    ZipSource& operator=(const ZipSource&) = delete;

    /// As the content of a member, and as an archive. Null on failure, of which Error tells.
    zip_source_t* Make();
    zip_t* OpenArchive(int flags);
    zip_error_t* Error() { return &m_error; }
    /// After libzip has failed with this error: throws if that came of an exception, or of a lack
    /// of memory.
    void ThrowKept(const zip_error_t* error) const;

protected:
    /// What zip_source_function(3) asks for, but errors.
    virtual int64_t Answer(zip_source_cmd_t command, void* data, uint64_t size) = 0;

    struct Description {
        uint64_t Size = 0;
        std::optional<uint32_t> DeflatedCrc = {}; ///< of content that comes packed
    };
    static int64_t Describe(void* data, const Description& description);
    int64_t Seek(int64_t& position, int64_t end, void* data, uint64_t size);

private:
    zip_error_t m_error;
    std::exception_ptr m_thrown;
};
