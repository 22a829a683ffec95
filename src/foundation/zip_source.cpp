#include "foundation/zip_source.h"

#include <new>

zip_source_t* ZipSource::Make() {
    const auto answer = [](void* self, void* data, zip_uint64_t size,
                           zip_source_cmd_t command) -> zip_int64_t {
        auto& source = *static_cast<ZipSource*>(self);
        if (command == ZIP_SOURCE_ERROR)
            return zip_error_to_data(&source.m_error, data, size);
        if (command == ZIP_SOURCE_FREE) // also while the source is being destroyed
            return 0;
        try {
            return source.Answer(command, data, size);
        } catch (...) {
            source.m_thrown = std::current_exception();
            zip_error_set(&source.m_error, ZIP_ER_INTERNAL, 0);
            return -1;
        }
    };
    return zip_source_function_create(answer, this, &m_error);
}

zip_t* ZipSource::OpenArchive(int flags) {
    zip_source_t* source = Make();
    zip_t* archive = source ? zip_open_from_source(source, flags, &m_error) : nullptr;
    if (!archive)
        zip_source_free(source);
    return archive;
}

void ZipSource::ThrowKept(const zip_error_t* error) const {
    if (m_thrown)
        std::rethrow_exception(m_thrown);
    if (zip_error_code_zip(error) == ZIP_ER_MEMORY)
        throw std::bad_alloc();
}

int64_t ZipSource::Describe(void* data, const Description& description) {
    auto* stat = static_cast<zip_stat_t*>(data);
    zip_stat_init(stat);
    stat->valid = ZIP_STAT_SIZE;
    stat->size = description.Size;
    if (description.DeflatedCrc) {
        stat->valid |= ZIP_STAT_CRC | ZIP_STAT_COMP_METHOD;
        stat->crc = *description.DeflatedCrc;
        stat->comp_method = ZIP_CM_DEFLATE;
    }
    return sizeof(*stat);
}

int64_t ZipSource::Seek(int64_t& position, int64_t end, void* data, uint64_t size) {
    const int64_t wanted =
        zip_source_seek_compute_offset(uint64_t(position), uint64_t(end), data, size, &m_error);
    if (wanted < 0)
        return -1;
    position = wanted;
    return 0;
}
