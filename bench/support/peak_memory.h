#pragma once

#include "aims.h"

#include <fstream>
#include <functional>
#include <malloc.h>
#include <string>

inline double StatusMegabytes(const std::string& key) {
    std::ifstream status("/proc/self/status");
    std::string word;
    while (status >> word && word != key)
        ;
    double kilobytes = 0;
    status >> kilobytes;
    return kilobytes * 1024 / 1e6;
}

/// The most that the whole process holds meanwhile.
inline double PeakMegabytes(const std::function<void()>& work) {
    malloc_trim(0);
    std::ofstream("/proc/self/clear_refs") << "5"; // forgets the peak so far
    work();
    return StatusMegabytes("VmHWM:");
}

/// The data may take their own size and a tenth, and the program 100 MB.
inline void ReportPeak(const std::string& what, double megabytes, size_t dataBytes) {
    ReportAim("peak memory " + what + ", in MB", megabytes, double(dataBytes) * 1.1 / 1e6 + 100);
}
