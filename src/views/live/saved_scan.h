#pragma once

#include "platform/file_state.h"

#include <vector>

/// The file to which a live scan was saved that is still on the screen.
class SavedScan {
public:
    SavedScan() = default;
    explicit SavedScan(const QString& path);

    /// Asks whether to save it once more, as no file has it any more; else empty. One that was
    /// evaluated since, in a window of its own, still has it.
    QString SaveQuestion() const;

private:
    FileState m_file;
    std::vector<uint32_t> m_samples; ///< by their checksums
};
