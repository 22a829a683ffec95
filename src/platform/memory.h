#pragma once

#include <cstddef>
#include <mutex>
#include <optional>
#include <span>
#include <thread>

/// What programs could still take without swapping. Nothing when the system does not tell.
std::optional<double> AvailableMegabytes();

/// For a large array that is about to be written all over: the system hands it out faster.
void AskForLargePages(void* array, size_t bytes);

/// Megabytes straight from the system. A page takes memory only when it is first written, and all
/// go back at the end. Large pages come several times faster, and each takes 2 MB at once.
class MemoryPages {
public:
    enum class Size { Small, Large };
    MemoryPages(size_t bytes, Size pages);
    ~MemoryPages();

    std::span<std::byte> Bytes() const { return m_bytes; }
    /// Has another thread ask for all pages, once, so that no writer waits for them.
    void FetchAhead();

private:
    std::span<std::byte> m_mapped, m_bytes;
    std::once_flag m_fetching;
    std::jthread m_fetcher;
};
