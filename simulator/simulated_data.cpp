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

constexpr int MaxBatch = 250;
constexpr int MostAtOnce = 100;       ///< pulses that are worth waiting for on a busy machine
constexpr qint64 Congested = 1 << 20; ///< bytes that wait to be sent; the instrument then pauses
constexpr int FloodMessages = 64;

} // namespace

CSimulatedInstrument::Pulse CSimulatedInstrument::PulseAt(int64_t time) const {
    if (m_raster) {
        const ProbePose pose = m_raster->Path.At(m_raster->Done);
        return {time, pose.Along, pose.Away, pose.Angle + m_angle};
    }
    const bool waitsForScanByHand = m_hand.IsLeftAlone() && m_session.TrackingMode != 0 &&
                                    (m_bench.Purpose == Workbench::Work::ByHand ||
                                     m_bench.Purpose == Workbench::Work::SwivellingByHand);
    if (waitsForScanByHand)
        return {time, m_airborne.Base / 2, Workbench::EdgeOfArea, m_angle};
    return {time, PositionAt(time), m_distance, m_angle};
}

ProbePose CSimulatedInstrument::ProbePlace(int channel, const Pulse& pulse) const {
    ProbePose place = pulse.Probe;
    if (const auto offset = m_options.ProbeOffsets.find(channel);
        offset != m_options.ProbeOffsets.end())
        place.Along += offset->second;
    if (!m_session.Parallel) {
        const auto turn = std::distance(m_session.Active.begin(), m_session.Active.find(channel));
        const int64_t later = std::llround(double(turn) * 1e6 / PulseRate());
        place.Along += PositionAt(pulse.Time + later) - PositionAt(pulse.Time);
    }
    return place;
}

double CSimulatedInstrument::PulseRate() const {
    return Channel(*m_session.Active.begin()).PulseRate(m_options.With);
}

SimulatedEncoders::Places CSimulatedInstrument::WheelPlaces(const Pulse& pulse) const {
    const double wrong = m_options.With.EncoderJitter * Noise{m_shot}();
    if (m_hand.Clamped && m_motor.WheelOnY && !m_session.SeveralEncoders)
        return {pulse.Probe.Away + wrong};
    return {pulse.Probe.Along + wrong, pulse.Probe.Away + wrong};
}

CSimulatedInstrument::Pulse CSimulatedInstrument::AdvanceMotor(int64_t time, double seconds,
                                                               double most) {
    const QPointF place = m_motor.Advance({PositionAt(time), m_distance}, seconds, most);
    m_hand.Carry(place.x());
    m_distance = place.y();
    return PulseAt(time);
}

/// A message has one place of the motor for all its A-scans, and holds no longer way than at
/// 100 mm/s with 25 messages a second, however fast the motor is or late this computer.
void CSimulatedInstrument::SendWhileDriving(std::vector<Pulse> pulses, double rate) {
    constexpr double LongestWay = 4;
    std::vector<Pulse> batch;
    for (Pulse& pulse : pulses) {
        pulse = AdvanceMotor(pulse.Time, 1 / rate, SimulatedMotor::Stride);
        if (!batch.empty() && std::hypot(pulse.Probe.Along - batch.front().Probe.Along,
                                         pulse.Probe.Away - batch.front().Probe.Away) > LongestWay)
            SendData(std::exchange(batch, {}));
        batch.push_back(pulse);
    }
    SendData(batch);
}

void CSimulatedInstrument::OnPulseTimer() {
    if (!IsConnected())
        return m_pulseTimer.stop();
    double rate = PulseRate() / double(m_session.Parallel ? 1 : m_session.Active.size());
    if (m_session.RateLimit > 0)
        rate = std::min(rate, double(m_session.RateLimit));
    const int64_t passed = m_sinceTick.nsecsElapsed() / 1000, before = m_now;
    m_sinceTick.start();
    const bool heldBack = m_client->bytesToWrite() > Congested;
    const int64_t now =
        before + (heldBack ? 0 : std::min(passed, int64_t(MostAtOnce * 1e6 / rate)));
    m_now = now;
    m_timeLost += before + passed - now;
    const double elapsed = double(now - before) / 1e6;
    // While records are streamed, the motor keeps step with the pulses.
    const bool driving = m_motor.IsDriving(now), inStep = m_session.Streaming && !m_silent;
    if (driving && !inStep)
        AdvanceMotor(now, elapsed, INFINITY);
    m_due = std::min(m_due + rate * elapsed, double(MaxBatch));
    const bool isAtEnd = m_session.Kind == 0 && m_options.With.SilentAtEnd != 0;
    if (m_due < 1 || m_silent || isAtEnd || Parts() == 0 || m_floodRounds > 0 || heldBack ||
        (m_waiting.size() > Congested && !m_standingStill) ||
        (!m_session.Streaming && m_session.Requests == 0))
        return;

    if (!m_orderedRecords.empty())
        return SendOrderedRecord(before, now);
    auto pulses = std::vector<Pulse>(size_t(m_due));
    m_due -= double(pulses.size());
    for (size_t i = 0; i < pulses.size(); ++i) {
        const double pulsesAgo = m_due + double(pulses.size() - 1 - i);
        const int64_t time = now - std::llround(pulsesAgo * 1e6 / rate);
        pulses[i] = PulseAt(time);
    }
    // At a lower rate than before, those that are due reach back beyond what was sent.
    std::erase_if(pulses, [this](const Pulse& pulse) { return pulse.Time <= m_lastPulse; });
    if (pulses.empty())
        return;
    m_lastPulse = pulses.back().Time;
    if (driving && inStep)
        return SendWhileDriving(std::move(pulses), rate);
    if (!m_session.Streaming) {
        --m_session.Requests;
        if (m_options.Generation < 2)
            pulses = {pulses.back()};
    }
    SendData(pulses);
    AdvanceRaster();
}

void CSimulatedInstrument::SendOrderedRecord(int64_t from, int64_t to) {
    const std::vector<double> places = std::move(m_orderedRecords.front());
    m_orderedRecords.pop_front();
    std::vector<Pulse> pulses;
    for (const double place : places)
        pulses.push_back({from + (to - from) * (std::ssize(pulses) + 1) / std::ssize(places), place,
                          m_distance, m_angle});
    m_hand.Put(places.back());
    m_lastPulse = to;
    m_due = 0;
    m_session.Requests -= !m_session.Streaming;
    SendData(pulses);
}

void CSimulatedInstrument::AdvanceRaster() {
    if (!m_raster || m_now < m_raster->From)
        return;
    if (m_raster->Done + 1 < m_raster->Path.Count())
        ++m_raster->Done;
    else if (m_raster->Endless)
        m_raster->Done = 0;
    else
        TakeProbe();
}

/// From a raster; it stays where it is.
void CSimulatedInstrument::TakeProbe() {
    if (!m_raster)
        return;
    const Pulse here = PulseAt(m_now);
    m_raster.reset();
    m_hand.Put(here.Probe.Along);
    m_distance = here.Probe.Away;
}

void CSimulatedInstrument::SendData(std::vector<Pulse> pulses) {
    for (size_t i = 0; i < pulses.size(); ++i) {
        ++m_records;
        if (i > 0 && Habits::IsTurn(m_options.With.Swapped, m_records))
            std::swap(pulses[i - 1], pulses[i]);
        if (Habits::IsTurn(m_options.With.Twice, m_records)) {
            pulses.insert(pulses.begin() + ptrdiff_t(i), pulses[i]);
            ++i;
        }
    }
    if (m_options.Generation >= 2)
        return SendMessage(4096, DataMessageV2(pulses));
    for (const Pulse& pulse : pulses)
        SendMessage(4096, DataMessage(pulse));
}

std::vector<int16_t> CSimulatedInstrument::Packed(const std::vector<int32_t>& samples) const {
    return PackSamples(samples, m_options.HardwareType == 7 ? SampleScaleOfType7 : SampleScale);
}

/// A tick of the clock, as hardware knows it: the flank, or the highest sample, of which a clipped
/// echo has many. Newer hardware leaves it to the program.
std::optional<double> CSimulatedInstrument::InterfaceEcho(const ProbePose& place,
                                                          const ChannelSetup& channel) const {
    constexpr double Around = 2; // microseconds; no echo is longer
    const std::optional<double> crest = channel.FindInterfaceEcho(m_bench.Echoes(place));
    if (!crest)
        return {};
    const double opens = channel.At(ChannelSetup::IEStart);
    const double before = *crest - channel.ViewOffset() - Around - opens;
    PulseSettings gate = channel.Trace(false, m_options.With);
    gate.Delay = opens + std::max(std::floor(before * ClockRate) / ClockRate, 0.0);
    const double closes =
        std::min(*crest - channel.ViewOffset() + Around, double(channel.At(ChannelSetup::IEEnd)));
    gate.SampleCount = std::max(int((closes - gate.Delay) * ClockRate), 1);
    gate.Range = (gate.SampleCount + 0.5) / ClockRate * gate.Velocity / 2000;
    const std::vector<int32_t> seen = m_bench.Measure(place, gate, m_shot + 1).Maximum;
    const auto height = [](int32_t sample) { return std::abs(sample); };
    const auto told = m_options.With.AtFlank == 0
                          ? std::ranges::max_element(seen, {}, height)
                          : std::ranges::find_if(seen, [&](int32_t sample) {
                                return height(sample) >= channel.SurfaceLevel();
                            });
    if (told == seen.end())
        return {};
    return gate.Delay + double(told - seen.begin()) / ClockRate + channel.ViewOffset();
}

QByteArray CSimulatedInstrument::DataMessage(const Pulse& pulse) {
    const int parts = Parts();
    Packer message;
    message << uint16_t(parts);
    if (parts & AScans)
        message << uint16_t(m_options.ChannelCount);
    for (int number = 1; parts & AScans && number <= m_options.ChannelCount; ++number) {
        if (!m_session.Active.contains(number) || number == int(m_options.With.Mute)) {
            message << int32_t(0);
            continue;
        }
        const ChannelSetup& channel = m_session.Channels[number];
        const bool gateInFront = m_options.With.GateInFront != 0;
        PulseSettings trace = channel.Trace(gateInFront, m_options.With);
        const ProbePose place = ProbePlace(number, pulse);
        const std::optional<double> echo = InterfaceEcho(place, channel);
        if (echo && !gateInFront)
            trace.Delay = *echo; // this generation aligns the trace itself
        const RawTraces raw = m_bench.Measure(place, trace, ++m_shot);
        message << int32_t(1) << float(echo.value_or(0)) << int16_t(0)
                << uint16_t(trace.SampleCount) << Packed(raw.Maximum) << Packed(raw.Minimum)
                << int32_t(channel.SendTimes);
        if (channel.SendTimes)
            message << raw.MaximumTimes << raw.MinimumTimes;
        message << int32_t(echo && m_options.With.NoEchoFound == 0);
    }
    const bool several = m_session.SeveralEncoders;
    if (parts & EncoderStatus)
        message << (several ? m_encoders.Mask() : int32_t(m_encoders.IsConnected(false)));
    const size_t inputs = !(parts & EncoderValues) ? 0
                          : several                ? SimulatedEncoders::InputCount
                                                   : 1;
    for (size_t input = 0; input < inputs; ++input) {
        const SimulatedEncoders::Places places = WheelPlaces(pulse);
        message << float(m_encoders.Ticks(input, places)) * m_encoders.Scale(input)
                << m_encoders.Counter(input, places);
    }
    return (message << Positioning(pulse)).Bytes;
}

QByteArray CSimulatedInstrument::DataMessageV2(const std::vector<Pulse>& pulses) {
    const int parts = Parts();
    const bool counters = parts & (EncoderStatus | EncoderValues);
    uint8_t mask = 0;
    Packer headers;
    for (const int number : m_session.Active) {
        const ChannelSetup& channel = m_session.Channels[number];
        mask = uint8_t(mask | 1 << (number - 1));
        const int samples = number == int(m_options.With.Mute)
                                ? 0
                                : channel.Trace(true, m_options.With).SampleCount;
        headers << channel.AScanLogic << uint16_t(samples) << uint8_t(channel.SendTimes);
    }
    Packer message;
    message << uint16_t(parts) << uint16_t(pulses.size()) << uint16_t(m_options.ChannelCount)
            << mask << headers.Bytes;
    for (const Pulse& pulse : pulses) {
        for (const int number : m_session.Active) {
            if (!(parts & AScans) || number == int(m_options.With.Mute))
                continue;
            const ChannelSetup& channel = m_session.Channels[number];
            const bool both = channel.AScanLogic != 3;
            const RawTraces raw = m_bench.Measure(ProbePlace(number, pulse),
                                                  channel.Trace(true, m_options.With), ++m_shot);
            message << Packed(raw.Maximum);
            if (both)
                message << Packed(raw.Minimum);
            if (channel.SendTimes)
                message << raw.MaximumTimes;
            if (channel.SendTimes && both)
                message << raw.MinimumTimes;
        }
        const size_t inputs = !counters                   ? 0
                              : m_session.SeveralEncoders ? SimulatedEncoders::InputCount
                                                          : 1;
        for (size_t input = 0; input < inputs; ++input)
            message << m_encoders.Counter(input, WheelPlaces(pulse));
        if (parts & TimeStamps)
            message << pulse.Time + std::llround(m_options.With.ClockJitter * Noise{m_shot}());
    }
    if (counters)
        message << uint8_t(m_encoders.IsConnected(m_session.SeveralEncoders));
    if (counters && m_session.SeveralEncoders)
        message << uint8_t(m_encoders.Mask());
    return (message << Positioning(pulses.back())).Bytes;
}

int CSimulatedInstrument::Parts() const {
    constexpr int untimed = AScans | EncoderStatus | EncoderValues;
    int parts = untimed;
    if (m_options.Generation >= 2 && m_session.Kind != untimed)
        parts |= TimeStamps;
    if (m_session.TrackingMode != 0 && m_airborne.State != AirborneBar::Signal::NoStatus)
        parts |= AirborneStatus | TravelTimes;
    if (m_session.MotorOn)
        parts |= Motor;
    return m_options.With.OnlyAskedFor != 0 ? parts & m_session.Kind : parts;
}

/// Microphones and motor both count from the left end of the bar.
QByteArray CSimulatedInstrument::Positioning(const Pulse& pulse) {
    const int parts = Parts();
    Packer fields;
    if (parts & AirborneStatus)
        fields << m_airborne.Fields(pulse.Probe, m_options.With);
    if (parts & Motor)
        fields << int32_t(m_motorPresent) << pulse.Probe.Along + m_options.With.Aside
               << pulse.Probe.Away + m_options.With.Aside;
    return fields.Bytes;
}

/// Prepared messages from 64 places, over and over: their positions tell the order.
void CSimulatedInstrument::StartFlood(int messages) {
    m_flood.clear();
    for (int i = 0; i < FloodMessages; ++i) {
        const Pulse pulse{i, double(i), m_distance};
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
    const Pulse pulse{0, PositionAt(m_now), m_distance};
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
