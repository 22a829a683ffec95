#include "simulator/simulated_instrument.h"
#include "simulator/wire.h"

#include <cmath>

// What the instrument measures, in the data format of its generation.

namespace {

enum Flag {
    AScans = 0x01,
    EncoderStatus = 0x02,
    EncoderValues = 0x04,
    AirborneStatus = 0x08,
    TravelTimes = 0x10,
    Motor = 0x20,
    TimeStamps = 0x40,
};

constexpr double TickLength = 0.05; ///< millimetres; what the encoder's wheel really does
constexpr int MaxBatch = 250;
constexpr qint64 Congested = 1 << 20; ///< bytes that wait to be sent; the instrument then pauses
constexpr int FloodMessages = 64;

} // namespace

void CSimulatedInstrument::OnPulseTimer() {
    const int64_t now = m_clock.nsecsElapsed() / 1000;
    const double elapsed = double(now - m_lastTick) / 1e6;
    m_lastTick = now;
    if (!m_client || m_client->state() != QTcpSocket::ConnectedState)
        return m_pulseTimer.stop();

    const double before = m_position;
    m_position += m_speed * elapsed;
    if ((m_speed > 0 && m_position > m_options.Plate.Length) || (m_speed < 0 && m_position < 0))
        m_speed = -m_speed;

    double rate = m_session.Channels[*m_session.Active.begin()].At(ChannelSetup::PRF);
    if (m_session.RateLimit > 0)
        rate = std::min(rate, double(m_session.RateLimit));
    m_due = std::min(m_due + rate * elapsed, double(MaxBatch));
    if (m_due < 1 || m_floodRounds > 0 || m_client->bytesToWrite() > Congested ||
        m_waiting.size() > Congested || (!m_session.Streaming && m_session.Requests == 0))
        return;

    auto pulses = std::vector<Pulse>(size_t(m_due));
    m_due -= double(pulses.size());
    for (size_t i = 0; i < pulses.size(); ++i) {
        const double part = double(i + 1) / double(pulses.size());
        pulses[i] = {now - int64_t(elapsed * 1e6 * (1 - part)),
                     before + (m_position - before) * part};
    }
    if (!m_session.Streaming) {
        --m_session.Requests;
        if (m_options.Generation < 2)
            pulses = {pulses.back()};
    }
    SendData(pulses);
}

void CSimulatedInstrument::SendData(const std::vector<Pulse>& pulses) {
    if (m_options.Generation >= 2)
        return SendMessage(4096, DataMessageV2(pulses));
    for (const Pulse& pulse : pulses)
        SendMessage(4096, DataMessage(pulse));
}

int32_t CSimulatedInstrument::Ticks(double millimetres) const {
    return int32_t(std::lround(millimetres / TickLength));
}

QByteArray CSimulatedInstrument::DataMessage(const Pulse& pulse) {
    Packer message;
    message << uint16_t(AScans | EncoderStatus | EncoderValues | PositioningFlags())
            << uint16_t(m_options.ChannelCount);
    for (int number = 1; number <= m_options.ChannelCount; ++number) {
        if (!m_session.Active.contains(number)) {
            message << int32_t(0);
            continue;
        }
        const ChannelSetup& channel = m_session.Channels[number];
        PulseSettings trace = channel.Trace(false);
        const std::optional<double> echo = channel.FindInterfaceEcho(m_specimen, pulse.Position);
        if (echo)
            trace.Delay = *echo; // this generation aligns the trace itself
        const RawTraces raw = m_specimen.Measure(pulse.Position, trace, ++m_shot);
        message << int32_t(1) << float(echo.value_or(0)) << int16_t(0)
                << uint16_t(trace.SampleCount) << PackSamples(raw.Maximum)
                << PackSamples(raw.Minimum) << int32_t(channel.SendTimes);
        if (channel.SendTimes)
            message << raw.MaximumTimes << raw.MinimumTimes;
        message << int32_t(echo.has_value());
    }
    const int32_t ticks = Ticks(pulse.Position - m_encoderZero);
    if (m_session.SeveralEncoders) {
        const int32_t across = Ticks(m_distance);
        message << int32_t(m_encoderConnected ? 0x03 : 0) << float(ticks) * m_encoderScale << ticks
                << float(across) * m_encoderScale << across << 0.0f << int32_t(0) << 0.0f
                << int32_t(0);
    } else {
        message << int32_t(m_encoderConnected) << float(ticks) * m_encoderScale << ticks;
    }
    return (message << Positioning(pulse.Position)).Bytes;
}

QByteArray CSimulatedInstrument::DataMessageV2(const std::vector<Pulse>& pulses) {
    uint8_t mask = 0;
    Packer headers;
    for (const int number : m_session.Active) {
        const ChannelSetup& channel = m_session.Channels[number];
        mask = uint8_t(mask | 1 << (number - 1));
        headers << channel.AScanLogic << uint16_t(channel.Trace(true).SampleCount)
                << uint8_t(channel.SendTimes);
    }
    Packer message;
    message << uint16_t(AScans | EncoderStatus | EncoderValues | TimeStamps | PositioningFlags())
            << uint16_t(pulses.size()) << uint16_t(m_options.ChannelCount) << mask << headers.Bytes;
    for (const Pulse& pulse : pulses) {
        for (const int number : m_session.Active) {
            const ChannelSetup& channel = m_session.Channels[number];
            const bool both = channel.AScanLogic != 3;
            const RawTraces raw = m_specimen.Measure(pulse.Position, channel.Trace(true), ++m_shot);
            message << PackSamples(raw.Maximum);
            if (both)
                message << PackSamples(raw.Minimum);
            if (channel.SendTimes)
                message << raw.MaximumTimes;
            if (channel.SendTimes && both)
                message << raw.MinimumTimes;
        }
        const auto counter = [](int32_t ticks) { return ticks & 0xFFFFFF; };
        message << counter(Ticks(pulse.Position - m_encoderZero));
        if (m_session.SeveralEncoders)
            message << counter(Ticks(m_distance)) << int32_t(0) << int32_t(0);
        message << pulse.Time;
    }
    message << uint8_t(m_encoderConnected);
    if (m_session.SeveralEncoders)
        message << uint8_t(m_encoderConnected ? 0x03 : 0);
    return (message << Positioning(pulses.back().Position)).Bytes;
}

int CSimulatedInstrument::PositioningFlags() const {
    return (m_session.TrackingMode != 0 ? AirborneStatus | TravelTimes : 0) |
           (m_session.MotorOn ? Motor : 0);
}

/// Two sources behind one another on the probe, and two microphones 500 mm apart. Times are in
/// 0.1 microseconds.
QByteArray CSimulatedInstrument::Positioning(double position) const {
    constexpr double base = 500, soundVelocity = 0.038, microphoneRadius = 4.2, sourceGap = 30;
    const auto time = [&](double x, double y) {
        return int32_t(std::lround((std::hypot(x, y) - 2 * microphoneRadius) / soundVelocity));
    };
    Packer fields;
    if (m_session.TrackingMode != 0) {
        fields << int32_t(!m_airborneLost) << int16_t(m_airborneLost ? -1 : 0) << int32_t(3);
        for (const double y : {m_distance, m_distance + sourceGap})
            fields << time(base - position, y) << time(position, y);
    }
    if (m_session.MotorOn)
        fields << int32_t(1) << position << m_distance;
    return fields.Bytes;
}

/// Prepared messages from 64 places, over and over: their positions tell the order.
void CSimulatedInstrument::StartFlood(int messages) {
    m_flood.clear();
    for (int i = 0; i < FloodMessages; ++i) {
        const Pulse pulse{i, double(i)};
        const QByteArray payload = m_options.Generation >= 2
                                       ? DataMessageV2(std::vector<Pulse>(20, pulse))
                                       : DataMessage(pulse);
        m_flood += (Packer() << int32_t(4096) << int32_t(payload.size()) << payload).Bytes;
    }
    m_floodRounds = messages / FloodMessages;
    ContinueFlood();
}

void CSimulatedInstrument::ContinueFlood() {
    while (m_floodRounds > 0 && m_client && m_client->bytesToWrite() < Congested) {
        --m_floodRounds;
        Write(m_flood);
    }
}

void CSimulatedInstrument::SendDamaged(const QString& how) {
    const Pulse pulse{0, m_position};
    const QByteArray whole =
        m_options.Generation >= 2 ? DataMessageV2({pulse, pulse, pulse}) : DataMessage(pulse);
    if (how == "message")
        return SendMessage(4096, whole.left(whole.size() / 2));
    if (how == "count") {
        QByteArray lying = whole;
        lying[2] = lying[3] = char(0xFF); // records of newer hardware, channels of older
        return SendMessage(4096, lying);
    }
    if (how == "length")
        return Write((Packer() << int32_t(4096) << int32_t(0x7FFFFFFF) << whole).Bytes);
    Write(
        (Packer() << int32_t(4096) << int32_t(whole.size()) << whole.left(whole.size() / 2)).Bytes);
    if (m_client)
        m_client->disconnectFromHost();
}
