#pragma once

#include "foundation/file_writer.h"
#include "foundation/jobs.h"

#include <functional>
#include <optional>

/// What a packed member holds.
struct ChunkFormat {
    /// How many chunks are written, and the most that are read: more are damage.
    size_t Count = 0;
    /// The bytes of every chunk. 0: they differ, and each has its length in front.
    size_t Length = 0;
    /// Of chunks that differ; a longer one is damage. A small archive can unpack to any size.
    size_t Longest = 1 << 20;
    /// What some writers leave behind the last chunk.
    size_t SpareBytes = 0;
};

/// Packs a long row of records (A-scans, strip samples) into a file, each as one chunk of a ZIP
/// member, and unpacks them. Only a few megabytes of them are under way at any time. Between two
/// such pieces it tells the context how far it is, and throws when that says stop.
class DataStructureCompressor {
public:
    /// Appends one record. Called in order, on the caller's thread.
    using NextChunk = std::function<void(size_t number, FileWriter& chunk)>;
    /// Takes one record, of which `chunk` holds exactly the bytes, or throws. Called on all
    /// cores, in no order, while the next ones are unpacked: the place to evaluate it, too. The
    /// checksum is tested last, so nothing counts before the whole call has returned.
    using ConsumeChunk = std::function<void(size_t number, FileReader& chunk)>;

    DataStructureCompressor(const ChunkFormat& format, JobContext& context)
        : m_format(format), m_context(context) {}

    /// The archive in a size frame, which stays empty when there are no chunks.
    void Compress(FileWriter& file, const NextChunk& next) const;
    /// Gives how many chunks there were. Throws FormatSizeManagerException for damage.
    size_t Decompress(FileReader& file, const ConsumeChunk& consume) const;

    /// Packs into a bare archive. Those of one file can be unpacked side by side: take their
    /// sections from the reader, and give each to a task, with its share of the context.
    void Pack(FileWriter& file, const NextChunk& next) const;
    size_t Unpack(const FileSection& archive, const ConsumeChunk& consume) const;
    /// What is left of an archive that Unpack has refused, also of one without an end. Gives how
    /// many of the first chunks are whole; `consume` may get more. Takes its time.
    size_t Salvage(const FileSection& archive, const ConsumeChunk& consume) const;

private:
    /// Takes the chunk at the front off these bytes, if it is whole.
    std::optional<std::span<const std::byte>> CutChunk(std::span<const std::byte>& bytes) const;
    void ReportProgress(size_t done) const;

    ChunkFormat m_format;
    JobContext& m_context;
};
