#include "platform/memory.h"

#include <fstream>
#include <memory>
#include <new>
#include <string>
#include <sys/mman.h>

static constexpr size_t LargePage = 2 << 20;

std::optional<double> AvailableMegabytes() {
    std::ifstream table("/proc/meminfo");
    for (std::string word; table >> word;)
        if (long long kilobytes = 0; word == "MemAvailable:" && table >> kilobytes)
            return double(kilobytes) / 1024;
    return {};
}

void AskForLargePages(void* array, size_t bytes) {
    if (std::align(LargePage, LargePage, array, bytes))
        madvise(array, bytes / LargePage * LargePage, MADV_HUGEPAGE); // only a wish
}

MemoryPages::MemoryPages(size_t bytes, Size pages) {
    const size_t size = (bytes + LargePage - 1) / LargePage * LargePage;
    size_t room = size + LargePage; // to begin where a large page does
    void* start = mmap(nullptr, room, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (start == MAP_FAILED)
        throw std::bad_alloc();
    m_mapped = {static_cast<std::byte*>(start), room};
    m_bytes = {static_cast<std::byte*>(std::align(LargePage, size, start, room)), size};
    if (pages == Size::Large)
        AskForLargePages(m_bytes.data(), size);
}

MemoryPages::~MemoryPages() {
    m_fetcher = {};
    munmap(m_mapped.data(), m_mapped.size());
}

void MemoryPages::FetchAhead() {
    std::call_once(m_fetching, [this] {
        m_fetcher = std::jthread([this](const std::stop_token& stop) {
            // Page by page: meanwhile no other thread gets memory. What they hold stays as it is.
            for (size_t at = 0; at < m_bytes.size() && !stop.stop_requested(); at += LargePage)
                madvise(&m_bytes[at], LargePage, MADV_POPULATE_WRITE); // only a wish
        });
    });
}
