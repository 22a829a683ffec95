#pragma once

#include "foundation/file_reader.h"

#include <zlib.h>

/// The first member of the archive that begins here, unpacked into one small buffer and thrown
/// away.
inline void ExpandWithZlib(FileReader& file) {
    file.Skip(26); // the header up to the lengths of what follows it
    const int name = file.Read<uint16_t>(), extra = file.Read<uint16_t>();
    file.Skip(name + extra);
    z_stream stream{};
    inflateInit2(&stream, -MAX_WBITS);
    std::vector<Bytef> packed(256 << 10), bytes(256 << 10);
    for (int result = Z_OK; result != Z_STREAM_END;) {
        if (stream.avail_in == 0) {
            stream.avail_in = uInt(std::min<int64_t>(file.BytesLeft(), std::ssize(packed)));
            stream.next_in = packed.data();
            file.Read(std::span(packed).first(stream.avail_in));
        }
        stream.next_out = bytes.data();
        stream.avail_out = uInt(bytes.size());
        if ((result = inflate(&stream, Z_NO_FLUSH)) < 0)
            std::abort();
    }
    inflateEnd(&stream);
}
