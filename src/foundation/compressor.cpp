#include "foundation/compressor.h"

#include "foundation/persistence.h"
#include "foundation/zip.h"

// The unpacked stream is the chunks one after another, each with its length in front. The block
// around it is a size frame; a row without records leaves the frame empty.

void DataStructureCompressor::Compress(FileWriter& file) {
    ObjectSizeFrame frame(file);
    FileWriter chunk;
    if (!NextChunk(chunk))
        return;
    WriteZipStream(file, [&](FileWriter& content) {
        if (chunk.GetPosition() > UINT32_MAX)
            throw ResultException(ResultCode::CompressionFailed, 6); // an entry too large
        content.Write(uint32_t(chunk.GetPosition()));
        content.WriteBytes(chunk.Bytes());
        chunk.Clear();
        return NextChunk(chunk);
    });
}

/// Hands on the whole chunks at the front of these bytes and returns how many bytes they took.
size_t DataStructureCompressor::ConsumeChunks(std::span<const std::byte> bytes) {
    size_t position = 0;
    uint32_t length;
    while (bytes.size() - position >= sizeof(length)) {
        std::memcpy(&length, bytes.data() + position, sizeof(length));
        const size_t start = position + sizeof(length);
        if (bytes.size() - start < length)
            break;
        FileReader chunk(bytes.subspan(start, length));
        if (!ConsumeChunk(chunk))
            throw FormatSizeManagerException("A chunk was refused");
        position = start + length;
    }
    return position;
}

bool DataStructureCompressor::Decompress(FileReader& file) {
    ObjectSizeFrame frame(file);
    if (frame.Size() == 0)
        return false;
    const ZipArchive archive(file.Take(frame.Size()));
    ZipMember member = archive.OpenFirst();

    // The buffer grows only when it is full of one chunk's data, never by what a length says. A
    // small archive can unpack to any size, but no record is that long.
    constexpr size_t longestChunk = 64 << 20;
    std::vector<std::byte> buffer(1 << 20);
    size_t filled = 0;
    while (const size_t count = member.Read(std::span(buffer).subspan(filled))) {
        filled += count;
        const size_t used = ConsumeChunks(std::span(buffer).first(filled));
        std::copy(buffer.begin() + used, buffer.begin() + filled, buffer.begin());
        filled -= used;
        if (filled > longestChunk)
            throw FormatSizeManagerException("A chunk that is longer than any record");
        if (filled == buffer.size())
            buffer.resize(buffer.size() * 2);
    }
    if (filled)
        throw FormatSizeManagerException("The stream ends inside a chunk");
    return true;
}
