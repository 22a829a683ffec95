#pragma once

#include "foundation/file_reader.h"
#include "foundation/file_writer.h"

/// Base of objects that keep a long row of records (A-scans, strip samples) compressed inside a
/// file. The object hands out one record at a time, as a chunk, and takes them back in the same
/// order.
class DataStructureCompressor {
public:
    virtual ~DataStructureCompressor() = default;

    /// Writes one block with all chunks; an empty one when there are none.
    void Compress(FileWriter& file);
    /// Reads one block. False when it is empty. Throws FormatSizeManagerException when it is
    /// damaged or a chunk is refused; the chunks before that were consumed.
    bool Decompress(FileReader& file);

protected:
    /// Appends the next record; false, and nothing appended, when there is none left.
    virtual bool NextChunk(FileWriter& chunk) = 0;
    /// Rebuilds one record. `chunk` holds exactly its bytes. False refuses it.
    virtual bool ConsumeChunk(FileReader& chunk) = 0;

private:
    size_t ConsumeChunks(std::span<const std::byte> bytes);
};
