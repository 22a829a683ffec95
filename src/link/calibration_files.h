#pragma once

#include "link/calibration_kinds.h"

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

    /// Before connecting: the files that another instrument has left go away.
    static void KeepOnlyFilesOf(const QString& instrument);
    /// Kind End ends a calibration. Any other goes out with the contents of the file; when the file
    /// is missing it is asked for, and the kind goes out as soon as it arrives.
    void SendCalibrationToInstrument(CalibrationKind kind, CalibrationFile number = {});
    /// Takes a file from the instrument. One that was asked for goes back at once, and needs no
    /// disk. The others are kept as long as there is room for them, and all of them take little;
    /// else they are asked for when they are needed.
    void SaveCalibrationFile(CalibrationFile number, std::span<const std::byte> contents);
    /// A file that was asked for is only kept when it comes.
    void ForgetPending() { m_pending.reset(); }

private:
    static QString PathOf(CalibrationFile number);

    CInstrumentLink& m_link;
    struct Pending {
        CalibrationKind Kind;
        CalibrationFile File;
    };
    std::optional<Pending> m_pending; ///< waits for its file
};
