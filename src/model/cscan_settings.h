#pragma once

#include "model/length_unit.h"
#include "signal/motor_path.h"

#include <QString>

#include <variant>

class FileReader;
class FileWriter;

// The set-ups of the three kinds of C-scan. Lengths are in the unit of the program, or of the file
// that holds the record; zero-line offsets, the motor's offsets, corners and speed are always
// millimetres. Each record has the same four operations:
//   LoadFromRegistry  the last set-up of this computer; what is missing has the unit's default
//   SaveToRegistry
//   ReadRecord        the block of a file, and nothing of this computer. Throws as FileReader does,
//                     and ResultException(NotSupported) for a version that is not known.
//   WriteRecord

// Files may hold numbers that have no name in these.
enum class InspectionTechnique : int32_t { PulseEcho = 0, Attenuation = 1 };
enum class AreaPlacing : int32_t { StartPosition = 0, TwoPoints = 1 };
enum class MicrophonePlace : int32_t { OnTheShell = 0, Behind = 1 };

/// A hand-held probe in front of two microphones, on a plate or a shell.
struct CXYScanSettings {
    float ScanIdx = 1;
    float BaseWidth = 100; ///< between the microphones
    double RegionWidth = 60;
    double CurvatureDiameter = 200;
    double ZeroLineOffset = 0;
    InspectionTechnique ScanMethod = InspectionTechnique::PulseEcho;
    bool NormalizeToDAC = false;
    double USVelocity = 130; ///< in air, m/s; for the report only
    bool IsCurvatureDiameterOn = false;

    static CXYScanSettings Defaults(LengthUnit unit);
    static CXYScanSettings LoadFromRegistry(LengthUnit unit);
    void SaveToRegistry() const;
    static CXYScanSettings ReadRecord(FileReader& file);
    void WriteRecord(FileWriter& file) const;
    bool operator==(const CXYScanSettings&) const = default;
};

struct CMotorXYScanSettings {
    float ScanIdx = 1;
    double RegionWidth = 50; ///< along X
    float RegionLength = 50; ///< along Y
    InspectionTechnique ScanMethod = InspectionTechnique::PulseEcho;
    bool NormalizeToDAC = false;
    AreaPlacing ScanAreaPos = AreaPlacing::StartPosition;
    int32_t ScanSpeed = 10; ///< mm/s
    double ScanPitch = 1;
    ScanPattern ScanStrategy = ScanPattern::Length;
    double OffsetX = 0, OffsetY = 0; ///< where the region begins
    /// Each way of placing the area remembers its own corners.
    MotorPlace RelativePoint1{65, 84}, RelativePoint2{115, 134};
    MotorPlace TwoPointsPoint1{65, 84}, TwoPointsPoint2{115, 134};
    bool UsingEncoder = false;
    bool SingleEncoder = true; ///< else one for each axis
    QString SingleEncoderName = {}, XAxisEncoderName = {}, YAxisEncoderName = {};
    int16_t XAxisEncoderIndex = 0, YAxisEncoderIndex = 0; ///< the instrument's inputs, from 0

    /// What the path is built from.
    MotorScan InMillimetres(LengthUnit unit) const;

    static CMotorXYScanSettings Defaults(LengthUnit unit);
    static CMotorXYScanSettings LoadFromRegistry(LengthUnit unit);
    void SaveToRegistry() const;
    static CMotorXYScanSettings ReadRecord(FileReader& file);
    void WriteRecord(FileWriter& file) const;
    bool operator==(const CMotorXYScanSettings&) const = default;
};

/// An angle probe on a tank's floor. Its block in a file has no frame of its own.
struct CFloorMapSettings {
    int32_t minAngle = 0, maxAngle = 10; ///< of the swivelling, in degrees
    float base = 100;
    MicrophonePlace microphonePos = MicrophonePlace::OnTheShell;
    bool ProbeSwiveling = false;
    double ZeroLineOffsetBehind = 0, ZeroLineOffsetOnTheShell = 0;
    float Range = 0;
    bool NormalizeToDAC = false;

    bool MicrophonesBehind() const { return microphonePos != MicrophonePlace::OnTheShell; }
    /// That of the microphones' place; a file holds only this one.
    double GetZeroLineOffset() const;
    void SetZeroLineOffset(double offset);

    static CFloorMapSettings Defaults(LengthUnit unit);
    static CFloorMapSettings LoadFromRegistry(LengthUnit unit);
    void SaveToRegistry() const;
    static CFloorMapSettings ReadRecord(FileReader& file);
    void WriteRecord(FileWriter& file) const;
    bool operator==(const CFloorMapSettings&) const = default;
};

/// Any of the three.
using CXYEncoderSettings = std::variant<CXYScanSettings, CMotorXYScanSettings, CFloorMapSettings>;
