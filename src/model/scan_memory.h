#pragma once

#include "platform/memory.h"

/// One C-scan's share of the memory that all of them may take together. For any thread.
class ScanMemory {
public:
    struct Need {
        double Cells = 0, Slices = 0;
        double RecordBytes = 0; ///< of all records
        double Megabytes() const;
    };

    ScanMemory() = default;
    ~ScanMemory();
    ScanMemory(const ScanMemory&) = delete;
    ScanMemory& operator=(const ScanMemory&) = delete;

    /// In place of what it had. False, and nothing changes, when all shares and a little room would
    /// come to more than 3500 MB, or to more than 80 % of what the machine has left. One that is
    /// opened, with all its records, may take 90 %: it was full when other programs had less.
    bool Reserve(const Need& need, std::optional<double> available = AvailableMegabytes());

private:
    double m_megabytes = 0;
};
