#pragma once

#include <QString>

#include <cstdint>
#include <optional>
#include <span>

class CInstrumentLink;

/// Calibration data of the instrument, kept for it in small files of ours: the instrument sends a
/// file when asked for it, and gets it back, with the kind that a screen needs, when that screen
/// opens. A file goes away when it is sent. GUI thread.
class CCalibrationFiles {
public:
    explicit CCalibrationFiles(CInstrumentLink& link) : m_link(link) {}

    /// Kind 0 ends a calibration. Any other goes out with the contents of the file; when the file
    /// is missing it is asked for, and the kind goes out as soon as it arrives.
    void SendCalibrationToInstrument(uint8_t kind, uint8_t number);
    /// Takes a file from the instrument; false when it cannot be stored.
    bool SaveCalibrationFile(uint8_t number, std::span<const std::byte> contents);

private:
    static QString PathOf(uint8_t number);

    CInstrumentLink& m_link;
    std::optional<uint8_t> m_pendingKind;
};
