#include "model/cscan_store.h"

#include "model/channel/pulrec.h"

#include <cmath>

CRegistry SetupKey(const char* name) {
    return CRegistry(QStringLiteral("KAVORN\\PELVISTA\\") + QLatin1String(name));
}

std::optional<double> ReadNumberText(const CRegistry& key, const char* name) {
    QString text;
    if (key.ReadString(QLatin1String(name), text) != RegistryResult::Ok)
        return {};
    const double number = text.toDouble();
    return std::abs(number) < INT32_MAX ? number : 0;
}

namespace {
struct AirValue {
    const char* Name;
    double CPositionCalc::*Field;
    double Least, Most;
};
constexpr double AboveZero = std::numeric_limits<double>::min();
constexpr AirValue AirValues[] = {{"USVelocity", &CPositionCalc::USVelocity, 0.028, 0.038},
                                  {"MicRad", &CPositionCalc::MicRad, AboveZero, 1e6},
                                  {"MIcHeight", &CPositionCalc::MIcHeight, AboveZero, 1e6}};
} // namespace

bool CanNormalizeToDac(const CPulrec& channel, bool floorMap) {
    const int mode = channel.GetParamInt(Param::DACMode);
    return floorMap ? mode != 0 : mode % 2 == 1 && channel.GetParamInt(Param::DACPoints) > 0;
}

CPositionCalc LoadPositionCalc() {
    CPositionCalc calc;
    const CRegistry key = SetupKey("PositionCalc");
    for (const auto& [name, field, least, most] : AirValues) {
        uint64_t bits = 0;
        key.ReadQword(QLatin1String(name), bits);
        if (const auto value = std::bit_cast<double>(bits); value >= least && value <= most)
            calc.*field = value;
    }
    return calc;
}

void SavePositionCalc(const CPositionCalc& calc) {
    CRegistry key = SetupKey("PositionCalc");
    for (const AirValue& value : AirValues)
        key.WriteQword(QLatin1String(value.Name), std::bit_cast<uint64_t>(calc.*value.Field));
}

static CRegistry MapChoiceKey(MapOf scan) {
    return SetupKey(scan == MapOf::XY ? "cscan state" : "cscan Motor state");
}

bool LoadAmplitudeMapChoice(MapOf scan) {
    int32_t amplitudes = 1;
    MapChoiceKey(scan).ReadInt(QStringLiteral("Mapping"), amplitudes);
    return amplitudes != 0;
}

void SaveAmplitudeMapChoice(MapOf scan, bool amplitudes) {
    MapChoiceKey(scan).WriteInt(QStringLiteral("Mapping"), amplitudes);
}

std::optional<double> LoadMotorZPosition() {
    const CRegistry key = SetupKey("Motor Params");
    if (!key.Exists())
        return {};
    return ReadNumberText(key, "ZPos").value_or(0);
}

void SaveMotorZPosition(double position) {
    SetupKey("Motor Params").WriteString(QStringLiteral("ZPos"), QString::number(position, 'f', 6));
}
