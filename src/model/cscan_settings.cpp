#include "model/cscan_settings.h"

#include "model/cscan_store.h"

#include <algorithm>

static constexpr char XYKey[] = "XY Settings", MotorXYKey[] = "Motor XY Settings",
                      FloorMapKey[] = "FloorMap Settings";

// --- What the settings store holds: each calls `visit` with the name and the field of each value.

static void VisitXY(auto& s, auto visit) {
    visit("ScanIdx", s.ScanIdx);
    visit("RegionWidth", s.RegionWidth);
    visit("BaseWidth", s.BaseWidth);
    visit("CurvatureDiameter", s.CurvatureDiameter);
    visit("ZeroLineOffset", s.ZeroLineOffset);
    visit("ScanMethod", s.ScanMethod);
    visit("NormalizeToDAC", s.NormalizeToDAC);
    visit("USVelocity", s.USVelocity);
    visit("IsCurvatureDiameterOn", s.IsCurvatureDiameterOn);
}

static void VisitMotorXY(auto& s, auto visit) {
    visit("ScanIdx", s.ScanIdx);
    visit("RegionWidth", s.RegionWidth);
    visit("RegionLength", s.RegionLength);
    visit("ScanMethod", s.ScanMethod);
    visit("ScanAreaPos", s.ScanAreaPos);
    visit("NormalizeToDAC", s.NormalizeToDAC);
    visit("ScanSpeed", s.ScanSpeed);
    visit("ScanPitch", s.ScanPitch);
    visit("ScanStrategy", s.ScanStrategy);
    visit("OffsetX", s.OffsetX);
    visit("OffsetY", s.OffsetY);
    visit("RelativePoint1X", s.RelativePoint1.X);
    visit("RelativePoint1Y", s.RelativePoint1.Y);
    visit("RelativePoint2X", s.RelativePoint2.X);
    visit("RelativePoint2Y", s.RelativePoint2.Y);
    visit("TwoPointsPoint1X", s.TwoPointsPoint1.X);
    visit("TwoPointsPoint1Y", s.TwoPointsPoint1.Y);
    visit("TwoPointsPoint2X", s.TwoPointsPoint2.X);
    visit("TwoPointsPoint2Y", s.TwoPointsPoint2.Y);
    visit("UsingEncoder", s.UsingEncoder);
    visit("SingleEncoder", s.SingleEncoder);
    visit("SingleEncoderName", s.SingleEncoderName);
    visit("XAxisEncoderName", s.XAxisEncoderName);
    visit("YAxisEncoderName", s.YAxisEncoderName);
    visit("XAxisEncoderIndex", s.XAxisEncoderIndex);
    visit("YAxisEncoderIndex", s.YAxisEncoderIndex);
}

static void VisitFloorMap(auto& s, auto visit) {
    visit("base", s.base);
    visit("minAngle", s.minAngle);
    visit("maxAngle", s.maxAngle);
    visit("microphonePos", s.microphonePos);
    visit("ProbeSwiveling", s.ProbeSwiveling);
    visit("ZeroLineOffsetOnTheShell", s.ZeroLineOffsetOnTheShell);
    visit("ZeroLineOffsetBehind", s.ZeroLineOffsetBehind);
    visit("Range", s.Range);
    visit("NormalizeToDAC", s.NormalizeToDAC);
}

/// Switches and choices are numbers of the store; everything else, the pattern too, is text.
template <class Field>
static constexpr bool StoredAsDword = std::is_same_v<Field, bool> ||
                                      (std::is_enum_v<Field> &&
                                       !std::is_same_v<Field, ScanPattern>);

static auto SetupLoader(const char* key) {
    return [key = SetupKey(key)]<class Field>(const char* name, Field& field) {
        if constexpr (std::is_same_v<Field, QString>) {
            key.ReadString(QLatin1String(name), field);
        } else if constexpr (StoredAsDword<Field>) {
            if (int32_t value = 0; key.ReadInt(QLatin1String(name), value) == RegistryResult::Ok)
                field = Field(value);
        } else if (const auto number = ReadNumberText(key, name)) {
            if constexpr (std::is_floating_point_v<Field>)
                field = Field(*number);
            else
                field = Field(int32_t(*number));
        }
    };
}

static auto SetupSaver(const char* key) {
    return [key = SetupKey(key)]<class Field>(const char* name, const Field& field) mutable {
        if constexpr (std::is_same_v<Field, QString>)
            key.WriteString(QLatin1String(name), field);
        else if constexpr (StoredAsDword<Field>)
            key.WriteInt(QLatin1String(name), int32_t(field));
        else if constexpr (std::is_floating_point_v<Field>)
            key.WriteString(QLatin1String(name), QString::number(double(field), 'f', 6));
        else
            key.WriteString(QLatin1String(name), QString::number(int32_t(field)));
    };
}

// --- XY

CXYScanSettings CXYScanSettings::Defaults(LengthUnit unit) {
    if (unit != LengthUnit::Inches)
        return {};
    return {.ScanIdx = 0.05F,
            .BaseWidth = 4,
            .RegionWidth = 2.5,
            .CurvatureDiameter = 6,
            .USVelocity = 5.11};
}

CXYScanSettings CXYScanSettings::LoadFromRegistry(LengthUnit unit) {
    CXYScanSettings settings = Defaults(unit);
    if (!SetupKey(XYKey).Exists())
        return settings;
    VisitXY(settings, SetupLoader(XYKey));
    if (settings.CurvatureDiameter < 0)
        settings.ZeroLineOffset = 0;
    settings.USVelocity = std::clamp(double(float(settings.USVelocity)),
                                     CPositionCalc::LeastVelocity, CPositionCalc::MostVelocity);
    return settings;
}

void CXYScanSettings::SaveToRegistry() const {
    VisitXY(*this, SetupSaver(XYKey));
}

// --- Motorised

MotorScan CMotorXYScanSettings::InMillimetres(LengthUnit unit) const {
    const double factor = UnitFactor(unit);
    return {.Pattern = ScanStrategy,
            .Origin = {OffsetX, OffsetY},
            .Width = RegionWidth * factor,
            .Length = double(RegionLength) * factor,
            .Pitch = ScanPitch * factor,
            .Speed = ScanSpeed,
            .UsingEncoder = UsingEncoder};
}

CMotorXYScanSettings CMotorXYScanSettings::Defaults(LengthUnit unit) {
    if (unit != LengthUnit::Inches)
        return {};
    return {.ScanIdx = 0.05F, .RegionWidth = 2.5, .RegionLength = 2.5, .ScanPitch = double(0.05F)};
}

CMotorXYScanSettings CMotorXYScanSettings::LoadFromRegistry(LengthUnit unit) {
    CMotorXYScanSettings settings = Defaults(unit);
    VisitMotorXY(settings, SetupLoader(MotorXYKey));
    return settings;
}

void CMotorXYScanSettings::SaveToRegistry() const {
    VisitMotorXY(*this, SetupSaver(MotorXYKey));
}

// --- Floor map

double CFloorMapSettings::GetZeroLineOffset() const {
    return MicrophonesBehind() ? ZeroLineOffsetBehind : ZeroLineOffsetOnTheShell;
}

void CFloorMapSettings::SetZeroLineOffset(double offset) {
    (MicrophonesBehind() ? ZeroLineOffsetBehind : ZeroLineOffsetOnTheShell) = offset;
}

CFloorMapSettings CFloorMapSettings::Defaults(LengthUnit unit) {
    return {.base = unit == LengthUnit::Inches ? 4.0F : 100.0F};
}

CFloorMapSettings CFloorMapSettings::LoadFromRegistry(LengthUnit unit) {
    const CFloorMapSettings least = Defaults(unit);
    CFloorMapSettings settings = least;
    VisitFloorMap(settings, SetupLoader(FloorMapKey));
    const auto keepRange = [&](auto field, auto most) {
        if (settings.*field < least.*field || settings.*field > most)
            settings.*field = least.*field;
    };
    keepRange(&CFloorMapSettings::base, unit == LengthUnit::Inches ? 19.0F : 482.6F);
    keepRange(&CFloorMapSettings::minAngle, 25);
    keepRange(&CFloorMapSettings::maxAngle, 30);
    return settings;
}

void CFloorMapSettings::SaveToRegistry() const {
    VisitFloorMap(*this, SetupSaver(FloorMapKey));
}
