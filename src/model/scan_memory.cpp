#include "model/scan_memory.h"

#include <mutex>

namespace {

struct ReservedScanMemory {
    std::mutex Mutex;
    double Megabytes = 0;
};

ReservedScanMemory& AllScanMemory() {
    static ReservedScanMemory reserved;
    return reserved;
}

} // namespace

double ScanMemory::Need::Megabytes() const {
    constexpr double BesideVolume = 8; // bytes of each cell
    return (Cells * (Slices * 1.5 + BesideVolume) + RecordBytes) / (1 << 20);
}

ScanMemory::~ScanMemory() {
    ReservedScanMemory& all = AllScanMemory();
    const std::lock_guard lock(all.Mutex);
    all.Megabytes -= m_megabytes;
}

bool ScanMemory::Reserve(const Need& need, std::optional<double> available) {
    constexpr double Room = 100, Most = 3500;
    const bool isOpened = m_megabytes == 0 && need.RecordBytes > 0;
    const double partOfAvailable = isOpened ? 0.9 : 0.8;
    const double wanted = need.Megabytes();
    ReservedScanMemory& all = AllScanMemory();
    const std::lock_guard lock(all.Mutex);
    if (wanted > m_megabytes) {
        const double total = all.Megabytes - m_megabytes + wanted + Room;
        // What it has taken so far is missing from what is available.
        if (!available || total > Most || total > partOfAvailable * (*available + m_megabytes))
            return false;
    }
    all.Megabytes += wanted - m_megabytes;
    m_megabytes = wanted;
    return true;
}
