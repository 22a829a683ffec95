#pragma once

#include <QString>

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

/// The channel's way to the instrument; the link implements it. Every call does nothing while
/// there is no connection. Whether a channel may send at all is decided by
/// CPulrec::MaySend, never here. `channel` is the sender's number on the instrument, from 1.
class IInstrument {
public:
    virtual ~IInstrument() = default;
    virtual bool IsConnected() const = 0;
    /// For how long records have come without a pause, as the screen asked for them; nothing in a
    /// pause.
    virtual std::optional<std::chrono::milliseconds> HeardFor() const = 0;
    /// The records that wait are handled now, and not in their turn, with the next one if that
    /// comes soon enough. False when more are held up, so that the latest tells what was. On the
    /// GUI thread.
    virtual bool HandleWaitingData(std::chrono::milliseconds patience) = 0;
    virtual void SendParamValue(int channel, int32_t index, float value) = 0;
    virtual void SendDacTable(int channel, std::span<const float> table) = 0;
    virtual void SendPRFLock(int channel, bool locked) = 0;
    virtual void SendGainZoneA(int channel, std::span<const std::byte> zone) = 0;
    virtual void SendGainZoneB(int channel, std::span<const std::byte> zone) = 0;
    virtual void SendCommand4118(int32_t normalise) = 0;
    /// Names no channel; it follows a message that does.
    virtual void SendIEGate(int32_t samples) = 0;
    virtual void SendExtraTofAccuracy(int channel, int32_t accuracy) = 0;
    /// The payload of the message that carries a whole channel (4122), without link prefix.
    virtual void SendFullChannel(int channel, std::span<const std::byte> payload) = 0;
};

/// What the connected instrument said about itself; the defaults hold without one.
struct InstrumentInfo {
    QString Name;
    int32_t ChannelCount = 0;
    int32_t HardwareType = 0;
    int32_t HardwareGeneration = 0;
    uint8_t Protocol = 0; ///< of the link: which transfer protocol the instrument uses
    bool IEAvailable = true;
    double MotorZ = 0;

    bool IsType9() const { return HardwareType == 9; }
    /// Factor of the packed samples; CPulrec::SampleScale tells that of a channel's A-scans.
    double SampleScale() const { return SampleScaleOf(HardwareType); }
    static double SampleScaleOf(int hardwareType) {
        return hardwareType == 7 ? 2.708559046587216 : 3.1622773203367953;
    }
};

/// The link that the application provides, or null.
IInstrument* Instrument();
/// Whether its latest record tells what is now. In the first half second some come that were held
/// up, or taken before it obeyed: no place and no time is taken from these.
bool HearsInstrument();
/// False without a link.
bool HandleWaitingData(std::chrono::milliseconds patience);
/// Changed by the link only, on the GUI thread.
InstrumentInfo& CurrentInstrument();
