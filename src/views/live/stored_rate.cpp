#include "views/live/stored_rate.h"

#include "foundation/registry.h"
#include "foundation/round.h"
#include "model/channel/pulrec.h"
#include "model/instrument.h"
#include "model/preferences.h"

#include <cmath>

/// The store holds the A-scans of so many seconds.
static constexpr double StoredSeconds = 3;
/// With fewer a second, a probe that moves at 100 mm/s passes over flaws of 2 mm. The network may
/// be better by now.
static constexpr double Fewest = 75;
static constexpr char CountName[] = "ProcessedAScans";
static constexpr char HardwareName[] = "Hardware";

/// Other instruments may be faster.
static int32_t Hardware() {
    const InstrumentInfo& instrument = CurrentInstrument();
    return 1000 * instrument.HardwareGeneration + instrument.HardwareType;
}

std::vector<RateSetting> GateRateSettings(const CPulrec& channel) {
    const auto whole = [&](Param param) { return int32_t(channel.GetParamInt(param)); };
    const auto real = [&](Param param) { return channel.GetParamFloat(param); };
    // Behind water, other delays are in force with each A-scan.
    const auto set = [&](Param param) { return channel.At(param).OwnValue(); };
    return {{"PRF", whole(Param::PRF)},
            {"Range", real(Param::Range)},
            {"ASwitch", real(Param::aSwitch)},
            {"AStart", real(Param::aStart)},
            {"AWidth", real(Param::aWidth)},
            {"AThreshold", whole(Param::aThreshold)},
            {"USVel", real(Param::USVelocity)},
            {"DispDelay", set(Param::DisplayDelay)},
            {"ProbeDelay", set(Param::ProbeDelay)}};
}

static bool HasSetting(const CRegistry& key, const RateSetting& setting) {
    if (const auto* whole = std::get_if<int32_t>(&setting.Value)) {
        int32_t stored = 0;
        return key.ReadInt(setting.Name, stored) == RegistryResult::Ok && stored == *whole;
    }
    float stored = 0;
    return key.ReadFloat(setting.Name, stored) == RegistryResult::Ok &&
           std::abs(stored - std::get<float>(setting.Value)) <= 0.01F;
}

std::optional<double> StoredRate::Restore() const {
    const CRegistry key(GetAppPreferences().RegistryPath + Key);
    const auto isStored = [&key](const RateSetting& setting) { return HasSetting(key, setting); };
    int32_t count = 0, hardware = 0;
    key.ReadInt(CountName, count);
    key.ReadInt(HardwareName, hardware);
    if (count < Fewest * StoredSeconds || hardware != Hardware() ||
        !std::ranges::all_of(Settings, isStored))
        return {};
    return count / StoredSeconds;
}

void StoredRate::Save(double ascansPerSecond) const {
    CRegistry key(GetAppPreferences().RegistryPath + Key);
    for (const RateSetting& setting : Settings) {
        if (const auto* whole = std::get_if<int32_t>(&setting.Value))
            key.WriteInt(setting.Name, *whole);
        else
            key.WriteFloat(setting.Name, std::get<float>(setting.Value));
    }
    key.WriteInt(HardwareName, Hardware());
    key.WriteInt(CountName, RoundToInt(ascansPerSecond * StoredSeconds));
}
