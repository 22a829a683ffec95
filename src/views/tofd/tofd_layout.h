#pragma once

#include <QString>

#include <cstdint>

/// What the reader and the writer of .ltfd files agree on.
namespace TofdLayout {

inline const QString ClassName = QStringLiteral("CTOFDCtrl");
inline constexpr int16_t Version = 16;

/// The first version that has it.
enum Since {
    ColumnCount = 2,
    ViewState = 3,
    Display = 4,
    CameraImages = 5,
    RecordedSettings = 6, ///< beside the base settings, which the operator may have changed
    FlagsInTraces = 7,
    StandardLevelFlag = 8, ///< until the channel record has it
    FlagsBeforeTraces = 9,
    StandardLevelInRecord = 10,
    FloatLength = 11,
    Spacing = 12,
    Direction = 13,
    Segments = 14,
    Times = 15,
    NamedCameraImages = 16,
};

/// The kind of a measurement that is no height; a height has its column there.
inline constexpr int16_t LengthKind = -1;

} // namespace TofdLayout
