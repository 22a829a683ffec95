#include "model/ascan_pool.h"

#include "foundation/current.h"
#include "foundation/logger.h"

#include <algorithm>
#include <atomic>
#include <functional>

ObjectPool::ObjectPool() {
    Logger(); // made before the pool, so that it is still there for the pool's last report
}

void ObjectPool::Shelf::AddChunk() {
    Chunk chunk{std::make_unique<CAScan[]>(ChunkSize), {}};
    for (size_t i = ChunkSize; i-- > 0;)
        m_free.push_back(&chunk.Records[i]);
    const auto place = std::ranges::lower_bound(m_chunks, chunk.Records.get(), std::less<>(),
                                                [](const Chunk& c) { return c.Records.get(); });
    m_chunks.insert(place, std::move(chunk));
}

ObjectPool::Shelf::Chunk* ObjectPool::Shelf::FindChunk(const CAScan* scan) {
    const std::less<const CAScan*> before;
    const auto next = std::ranges::upper_bound(m_chunks, scan, before, [](const Chunk& c) {
        return static_cast<const CAScan*>(c.Records.get());
    });
    if (next == m_chunks.begin())
        return nullptr;
    Chunk& chunk = *std::prev(next);
    return before(scan, chunk.Records.get() + ChunkSize) ? &chunk : nullptr;
}

CAScan* ObjectPool::Shelf::TakeObject() {
    const std::lock_guard guard(m_lock);
    if (m_free.empty())
        AddChunk();
    CAScan* scan = m_free.back();
    m_free.pop_back();
    Chunk& chunk = *FindChunk(scan);
    chunk.HandedOut.set(size_t(scan - chunk.Records.get()));
    return scan;
}

bool ObjectPool::Shelf::TakeBack(const CAScan* scan) {
    const std::lock_guard guard(m_lock);
    Chunk* chunk = FindChunk(scan);
    if (!chunk) {
        Logger().Warning("ObjectPool --> Warning - Object is returned to the object pool but is "
                         "not allocated by it");
        return false;
    }
    const auto index = size_t(scan - chunk->Records.get());
    if (!chunk->HandedOut.test(index)) {
        Logger().Warning("ObjectPool --> Warning - Object already returned to the pool");
        return false;
    }
    chunk->HandedOut.reset(index);
    return true;
}

void ObjectPool::Shelf::ReturnObject(CAScan* scan) {
    if (!TakeBack(scan))
        return;
    *scan = CAScan(); // frees the samples; outside the lock
    const std::lock_guard guard(m_lock);
    m_free.push_back(scan);
}

bool ObjectPool::Shelf::Owns(const CAScan* scan) {
    const std::lock_guard guard(m_lock);
    return FindChunk(scan) != nullptr;
}

bool ObjectPool::Shelf::Clear() {
    const std::lock_guard guard(m_lock);
    const bool someOut =
        std::ranges::any_of(m_chunks, [](const Chunk& c) { return c.HandedOut.any(); });
    m_free.clear();
    m_chunks.clear();
    return someOut;
}

ObjectPool::Handle ObjectPool::Take() {
    static std::atomic<size_t> threads = 0;
    thread_local const size_t mine = threads++;
    Shelf& shelf = m_shelves[mine % m_shelves.size()];
    return Handle(shelf.TakeObject(), Return{&shelf});
}

void ObjectPool::ReturnObject(CAScan* scan) {
    const auto owner = std::ranges::find_if(m_shelves, [&](Shelf& s) { return s.Owns(scan); });
    (owner == m_shelves.end() ? m_shelves.front() : *owner).ReturnObject(scan);
}

void ObjectPool::ReportAndClear() {
    bool someOut = false;
    for (Shelf& shelf : m_shelves)
        someOut |= shelf.Clear();
    if (someOut)
        Logger().Warning("ObjectPool --> Warning: Not all objects has been returned to the pool");
}

ObjectPool& AScanPool() {
    static ObjectPool fallback;
    ObjectPool* provided = Provide<ObjectPool>::Current();
    return provided ? *provided : fallback;
}
