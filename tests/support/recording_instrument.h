#pragma once

#include "foundation/current.h"
#include "model/instrument.h"

#include <cstring>
#include <map>
#include <string>
#include <vector>

/// Stands in for the connected instrument while it lives, and writes down what it is sent.
class RecordingInstrument : public IInstrument {
public:
    std::vector<std::string> Log; ///< one line a message, parameters as "12=0.5"
    std::map<int, float> Values;  ///< of the parameters, as it has them now
    std::vector<float> DacTable;  ///< the last one
    std::vector<std::byte> FullChannel;
    std::vector<std::byte> GainZoneA, GainZoneB;
    bool Connected = true;

    /// The lines since the last call.
    std::vector<std::string> Take() { return std::exchange(Log, {}); }

    bool IsConnected() const override { return Connected; }
    std::optional<std::chrono::milliseconds> HeardFor() const override {
        return Connected ? std::optional(std::chrono::hours(1)) : std::nullopt;
    }
    bool HandleWaitingData(std::chrono::milliseconds) override { return Connected; }
    void SendParamValue(int, int32_t index, float value) override {
        Values[index] = value;
        char line[40];
        std::snprintf(line, sizeof(line), "%d=%g", int(index), double(value));
        Log.emplace_back(line);
    }
    void SendDacTable(int, std::span<const float> table) override {
        DacTable.assign(table.begin(), table.end());
        Log.emplace_back("dac table");
    }
    void SendPRFLock(int, bool locked) override {
        Log.emplace_back(locked ? "prf lock" : "prf free");
    }
    void SendGainZoneA(int, std::span<const std::byte> zone) override {
        GainZoneA.assign(zone.begin(), zone.end());
        Log.emplace_back("zone A");
    }
    void SendGainZoneB(int, std::span<const std::byte> zone) override {
        GainZoneB.assign(zone.begin(), zone.end());
        Log.emplace_back("zone B");
    }
    void SendCommand4118(int32_t normalise) override {
        Log.push_back("4118 " + std::to_string(normalise));
    }
    void SendIEGate(int32_t samples) override { Log.push_back("ie " + std::to_string(samples)); }
    void SendExtraTofAccuracy(int, int32_t accuracy) override {
        Log.push_back("tof " + std::to_string(accuracy));
    }
    void SendFullChannel(int, std::span<const std::byte> payload) override {
        FullChannel.assign(payload.begin(), payload.end());
        int32_t count = 0;
        std::memcpy(&count, &payload[4], sizeof(count));
        size_t at = 8;
        for (; count > 0; --count, at += 8) {
            int32_t index = 0;
            std::memcpy(&index, &payload[at], sizeof(index));
            std::memcpy(&Values[index], &payload[at + 4], sizeof(float));
        }
        std::memcpy(&count, &payload[at], sizeof(count));
        DacTable.resize(size_t(count));
        std::memcpy(DacTable.data(), &payload[at + 4], DacTable.size() * sizeof(float));
        const auto zones = payload.last(2 * 13);
        GainZoneA.assign(zones.begin(), zones.begin() + 13);
        GainZoneB.assign(zones.begin() + 13, zones.end());
        Log.push_back("channel " + std::to_string(payload.size()));
    }

private:
    Provide<IInstrument> m_provide{*this};
};
