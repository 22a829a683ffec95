#include "foundation/persistence.h"
#include "model/cscan_settings.h"

#include <cmath>

static constexpr int16_t XYBlockVersion = 1, MotorXYBlockVersion = 2, FloorMapBlockVersion = 1;

// --- The fields of the blocks, behind their version. `fields` reads or writes them.

static void XYBlock(auto& s, auto fields) {
    fields(s.ScanIdx, s.BaseWidth, s.RegionWidth, s.CurvatureDiameter, s.ZeroLineOffset,
           s.ScanMethod, s.NormalizeToDAC, s.USVelocity, s.IsCurvatureDiameterOn);
}

static void MotorXYBlock(auto& s, int16_t version, auto fields) {
    fields(s.ScanIdx, s.RegionWidth, s.RegionLength, s.ScanMethod);
    fields(s.ScanMethod); // once more; this one counts
    fields(s.ScanAreaPos, s.NormalizeToDAC, s.ScanPitch, s.ScanSpeed, s.ScanStrategy, s.OffsetX,
           s.OffsetY);
    for (auto* corner :
         {&s.RelativePoint1, &s.RelativePoint2, &s.TwoPointsPoint1, &s.TwoPointsPoint2})
        fields(corner->X, corner->Y);
    fields(s.UsingEncoder);
    if (version >= 2)
        fields(s.SingleEncoder, s.SingleEncoderName, s.XAxisEncoderName, s.YAxisEncoderName,
               s.XAxisEncoderIndex, s.YAxisEncoderIndex);
}

static void FloorMapBlock(auto& s, auto fields) {
    fields(s.base, s.minAngle, s.maxAngle, s.microphonePos, s.ProbeSwiveling);
    fields(s.MicrophonesBehind() ? s.ZeroLineOffsetBehind : s.ZeroLineOffsetOnTheShell, s.Range,
           s.NormalizeToDAC);
}

template <class Field>
static void ReadSetupField(FileReader& file, Field& field) {
    if constexpr (std::is_same_v<Field, QString>)
        field = ReadCharacters(file, file.Read<int16_t>()).section(QChar(), 0, 0);
    else if constexpr (std::is_same_v<Field, bool>)
        field = file.Read<int32_t>() != 0;
    else
        file.Read(field);
    if constexpr (std::is_floating_point_v<Field>)
        if (!std::isfinite(field))
            throw FormatSizeManagerException("a length of the scan's set-up is not a number");
}

template <class Field>
static void WriteSetupField(FileWriter& file, const Field& field) {
    if constexpr (std::is_same_v<Field, QString>) {
        if (field.size() >= INT16_MAX)
            throw ResultException(ResultCode::NotSupported);
        const std::span withNul(field.utf16(), size_t(field.size()) + 1);
        file.Write(int16_t(withNul.size()));
        file.Write(withNul);
    } else if constexpr (std::is_same_v<Field, bool>) {
        file.Write(int32_t(field));
    } else {
        file.Write(field);
    }
}

static auto SetupFields(FileReader& file) {
    return [&file](auto&... fields) { (ReadSetupField(file, fields), ...); };
}

static auto SetupFields(FileWriter& file) {
    return [&file](const auto&... fields) { (WriteSetupField(file, fields), ...); };
}

static int16_t ReadSetupVersion(FileReader& file, int16_t oldest, int16_t newest) {
    const auto version = file.Read<int16_t>();
    if (version < oldest || version > newest)
        throw ResultException(ResultCode::NotSupported);
    return version;
}

CXYScanSettings CXYScanSettings::ReadRecord(FileReader& file) {
    const ObjectSizeFrame frame(file);
    ReadSetupVersion(file, XYBlockVersion, XYBlockVersion);
    CXYScanSettings settings;
    XYBlock(settings, SetupFields(file));
    return settings;
}

void CXYScanSettings::WriteRecord(FileWriter& file) const {
    const ObjectSizeFrame frame(file);
    file.Write(XYBlockVersion);
    XYBlock(*this, SetupFields(file));
}

CMotorXYScanSettings CMotorXYScanSettings::ReadRecord(FileReader& file) {
    const ObjectSizeFrame frame(file);
    CMotorXYScanSettings settings;
    MotorXYBlock(settings, ReadSetupVersion(file, 0, MotorXYBlockVersion), SetupFields(file));
    return settings;
}

void CMotorXYScanSettings::WriteRecord(FileWriter& file) const {
    const ObjectSizeFrame frame(file);
    file.Write(MotorXYBlockVersion);
    MotorXYBlock(*this, MotorXYBlockVersion, SetupFields(file));
}

CFloorMapSettings CFloorMapSettings::ReadRecord(FileReader& file) {
    ReadSetupVersion(file, FloorMapBlockVersion, FloorMapBlockVersion);
    CFloorMapSettings settings;
    FloorMapBlock(settings, SetupFields(file));
    return settings;
}

void CFloorMapSettings::WriteRecord(FileWriter& file) const {
    file.Write(FloorMapBlockVersion);
    FloorMapBlock(*this, SetupFields(file));
}
