#pragma once

#include "model/ascan.h"

#include <array>
#include <bitset>
#include <memory>
#include <mutex>
#include <vector>

/// Where all A-scans come from and go back to, from any thread. Returned records are kept, without
/// their samples, and handed out again.
class ObjectPool {
    class Shelf;

public:
    /// Gives the record back when it is dropped.
    struct Return {
        Shelf* shelf = nullptr;
        void operator()(CAScan* scan) const { shelf->ReturnObject(scan); }
    };
    using Handle = std::unique_ptr<CAScan, Return>;

    ObjectPool();
    ~ObjectPool() { ReportAndClear(); }
    ObjectPool(const ObjectPool&) = delete;
    ObjectPool& operator=(const ObjectPool&) = delete;

    /// An empty A-scan.
    Handle Take();
    CAScan* TakeObject() { return Take().release(); }
    /// A record that is not from here, or returned twice, is refused with a warning in the log.
    void ReturnObject(CAScan* scan);
    /// At shut-down: warns when records are still out, and frees all.
    void ReportAndClear();

private:
    /// A part of the pool with a lock of its own.
    class alignas(64) Shelf {
    public:
        CAScan* TakeObject();
        void ReturnObject(CAScan* scan);
        bool Owns(const CAScan* scan);
        /// True if records were still out.
        bool Clear();

    private:
        static constexpr size_t ChunkSize = 128;
        /// Records are made by the chunk, so that one costs no allocation of its own.
        struct Chunk {
            std::unique_ptr<CAScan[]> Records;
            std::bitset<ChunkSize> HandedOut;
        };
        void AddChunk();
        /// The chunk of a record, or null.
        Chunk* FindChunk(const CAScan* scan);
        bool TakeBack(const CAScan* scan);

        std::mutex m_lock;
        std::vector<Chunk> m_chunks; ///< by address
        std::vector<CAScan*> m_free;
    };

    /// Each thread takes from its own, so that they hardly ever wait for each other.
    std::array<Shelf, 16> m_shelves;
};

/// The pool that the application provides; a process-wide one where none was provided.
ObjectPool& AScanPool();
