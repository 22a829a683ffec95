#include "platform/memory.h"

#include <fstream>
#include <memory>
#include <string>
#include <sys/mman.h>

std::optional<double> AvailableMegabytes() {
    std::ifstream table("/proc/meminfo");
    for (std::string word; table >> word;)
        if (long long kilobytes = 0; word == "MemAvailable:" && table >> kilobytes)
            return double(kilobytes) / 1024;
    return {};
}

void AskForLargePages(void* array, size_t bytes) {
    constexpr size_t LargePage = 2 << 20;
    if (std::align(LargePage, LargePage, array, bytes))
        madvise(array, bytes / LargePage * LargePage, MADV_HUGEPAGE); // only a wish
}
