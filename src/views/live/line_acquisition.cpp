#include "views/live/line_acquisition.h"

#include "foundation/inch.h"
#include "foundation/round.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace std::chrono_literals;

namespace {

constexpr int RateWhileMeasuring = 2500;
constexpr LiveTime PoorNetworkPatience = 2min;
/// The part of the measured rate that is asked for.
constexpr double TimedStartRatio = 0.85;
constexpr LiveTime DataPatience = 3s;

float SecondsOf(LiveTime time) {
    return std::chrono::duration<float>(time).count();
}

/// 0 would lift the limit.
int RateLimitOf(double rate) {
    return int(std::clamp(rate, 1.0, 1e6));
}

} // namespace

double RedrawRatio(int redrawsPerSecond) {
    return redrawsPerSecond == 0 ? 0.85
                                 : 0.95 - (std::max(redrawsPerSecond, 20) - 20) * 0.0012499995;
}

// --- The rate

void LineAcquisition::Open(LiveTime now, std::optional<double> storedRate) {
    m_lastTick = now;
    BeginMeasurement(now);
    if (!storedRate)
        return;
    m_state = State::Idle;
    m_rate = *storedRate;
    ExpectData(now);
    SendRate(false);
}

void LineAcquisition::SkipMeasurement(LiveTime now) {
    if (m_state == State::Measuring)
        EndMeasurement(now);
}

void LineAcquisition::MeasureAgain(LiveTime now) {
    if (m_state == State::Idle)
        BeginMeasurement(now);
}

void LineAcquisition::OnModeChosen() {
    if (m_state == State::Idle)
        SendRate(false);
}

void LineAcquisition::BeginMeasurement(LiveTime now) {
    if (m_rules.NewerHardware && m_rules.LiftsRateLimit)
        m_listener.LiftRateLimit();
    m_listener.SendDataRate(RateWhileMeasuring, false); // else the set-up's slow one is measured
    m_state = State::Measuring;
    m_measurement.Begin(now);
    m_deadline = m_measurement.Deadline();
}

void LineAcquisition::SendRate(bool confirm) {
    const double ratio = Setup.TimeBased ? m_rules.TimeRatio : m_rules.EncoderRatio;
    const int limit = RateLimitOf(m_rate * ratio + m_rules.RateRounding);
    m_listener.SendDataRate(m_rate > 0 ? limit : RateWhileMeasuring, confirm);
}

LinePlace LineAcquisition::WhileMeasuring(LiveTime now, const LineRecord& record) {
    if (m_measurement.IsDone()) {
        WhileUnanswered(now, record.AScans);
        return {};
    }
    const bool counted = m_measurement.OnRecord(now, record.AScans, record.Heard);
    m_deadline = std::max(*m_deadline, m_measurement.Deadline());
    if (!counted)
        return {};
    if (m_measurement.IsDone()) {
        m_rate = m_measurement.AScansPerSecond();
        SendRate(true);
        m_looked = now;
        m_come = 0;
    }
    constexpr double AScansPerUnit = 100;
    const double position = double(m_measurement.AScans()) / AScansPerUnit;
    return {LinePlace::Counted, float(std::fmod(position, Setup.Length))};
}

/// A late answer lies behind A-scans that the network still holds, and these tell where the probe
/// was then. So hardly any are asked for until no more come.
void LineAcquisition::WhileUnanswered(LiveTime now, int ascans) {
    constexpr int HardlyAny = 2;
    m_come += ascans;
    if (now - m_looked < 1s)
        return;
    m_looked = now;
    const bool isCurrent = std::exchange(m_come, 0) <= HardlyAny;
    if (!std::exchange(m_holdsBack, true)) {
        m_listener.SendDataRate(1, false);
        m_deadline = now + PoorNetworkPatience;
    } else if (isCurrent) {
        EndMeasurement(now);
    }
}

void LineAcquisition::OnRateAcknowledged(LiveTime now) {
    if (m_state == State::Measuring && m_measurement.IsDone() && !m_holdsBack)
        EndMeasurement(now);
}

void LineAcquisition::EndMeasurement(LiveTime now) {
    m_state = State::Idle;
    ExpectData(now);
    if (std::exchange(m_holdsBack, false))
        SendRate(false);
    if (m_measurement.IsDone())
        m_listener.OnRateMeasured(m_rate);
}

// --- The scan

bool LineAcquisition::IsAcquiring() const {
    return m_state == State::Armed || m_state == State::Scanning;
}

void LineAcquisition::Start(LiveTime now) {
    if (!CanStart())
        return;
    m_endedByItself = false;
    m_position = m_lowest = m_highest = 0;
    m_lastTick = now;
    const LiveTime delay = std::chrono::milliseconds(RoundToInt(Setup.StartDelay * 1000));
    m_since = now + delay;
    m_startStamp = m_lastStamp + delay.count();
    m_stream.Begin(now);
    m_heldUp = false;
    m_awaitsFirst = true;
    m_state = Setup.TimeBased ? State::Armed : State::Scanning;
    ExpectData(now);
    if (Setup.TimeBased && m_rate > 0)
        m_listener.SendDataRate(RateLimitOf(m_rate * TimedStartRatio + 0.5), true);
    else
        SendRate(true); // which it has already: with another, the counters may begin anew
    if (!Setup.TimeBased)
        m_listener.ZeroEncoder();
}

void LineAcquisition::Stop() {
    if (IsAcquiring())
        m_state = State::Idle;
}

void LineAcquisition::End() {
    m_endedByItself |= IsAcquiring();
    Stop();
}

bool LineAcquisition::WentTheWrongWay() const {
    constexpr float Sure = 10;
    return -m_lowest > std::max(m_highest, Sure);
}

std::optional<float> LineAcquisition::Countdown() const {
    if (m_state != State::Armed || m_since <= m_lastTick)
        return {};
    return SecondsOf(m_since - m_lastTick);
}

LinePlace LineAcquisition::OnRecord(LiveTime now, const LineRecord& record) {
    if (record.Cut || m_state == State::Lost)
        return {};
    m_hasEncoder = record.HasEncoder;
    if (constexpr int64_t Second = 1'000'000; record.TimeStamp < m_lastStamp - Second)
        m_startStamp = StartIfTaken(now, record); // the clock began anew, as with another rate
    const bool clockStands = std::exchange(m_lastStamp, record.TimeStamp) == record.TimeStamp;
    if (m_state == State::Measuring)
        return WhileMeasuring(now, record);
    if (IsAcquiring() && !Setup.TimeBased && !record.HasEncoder) {
        End();
        m_listener.OnTrouble(LineTrouble::NoEncoder);
    }
    // Records whose time stands still bring a scan by time no further than none do.
    if (m_state == State::Idle || !(Setup.TimeBased && m_rules.NewerHardware && clockStands))
        ExpectData(now);
    if (m_state == State::Idle)
        return {};
    return Setup.TimeBased ? ByTime(now, record) : ByEncoder(record);
}

LinePlace LineAcquisition::ByEncoder(const LineRecord& record) {
    if (!std::isfinite(record.Encoder))
        return {};
    m_position = record.Encoder / float(MillimetresPerUnit(Setup.Imperial));
    m_lowest = std::min(m_lowest, record.Encoder);
    m_highest = std::max(m_highest, record.Encoder);
    return {std::exchange(m_awaitsFirst, false) ? LinePlace::First : LinePlace::Next, m_position};
}

int64_t LineAcquisition::StartIfTaken(LiveTime when, const LineRecord& record) const {
    return record.TimeStamp + (m_since - when).count();
}

LinePlace LineAcquisition::ByTime(LiveTime now, const LineRecord& record) {
    // Of the records until then, the one that came the soonest tells best when that is.
    if (m_awaitsFirst)
        m_startStamp = std::max(m_startStamp, StartIfTaken(now, record));
    const std::optional<LiveTime> taken = m_rules.NewerHardware
                                              ? m_since + LiveTime(record.TimeStamp - m_startStamp)
                                              : m_stream.TakenAt(now, record.Waiting);
    const float seconds = SecondsOf(taken.value_or(now) - m_since);
    if (seconds < 0)
        return {};
    m_state = State::Scanning;
    const float position = seconds * Setup.Speed();
    if (position > Setup.Length)
        End();
    else
        m_position = position;
    m_heldUp |= !taken;
    if (!taken && position <= Setup.Length)
        return {};
    return {std::exchange(m_awaitsFirst, false) ? LinePlace::First : LinePlace::Next, position,
            std::exchange(m_heldUp, false)};
}

std::vector<float> LineAcquisition::PositionsOf(const LinePlace& place, size_t ascans,
                                                std::span<const float> encoder,
                                                std::span<const int64_t> timeStamps) const {
    std::vector<float> positions(ascans, place.Position);
    if (place.What == LinePlace::Counted)
        return positions;
    const size_t told = Setup.TimeBased ? timeStamps.size() : encoder.size();
    for (size_t i = 0; i < std::min(ascans, told); ++i)
        positions[i] =
            Setup.TimeBased
                ? float((double(timeStamps[i]) - double(m_startStamp)) / 1e6 * Setup.Speed())
                : encoder[i] / float(MillimetresPerUnit(Setup.Imperial));
    return positions;
}

// --- What does not come

void LineAcquisition::ExpectData(LiveTime now) {
    m_deadline = now + DataPatience;
}

void LineAcquisition::OnTick(LiveTime now) {
    // While the program itself stood still, the instrument's messages could not get through.
    const LiveTime gap = now - std::exchange(m_lastTick, now);
    if (m_deadline && gap > 1s)
        *m_deadline += gap;
    if (m_state == State::Armed && now >= m_since)
        m_state = State::Scanning;
    if (!m_deadline || now < *m_deadline)
        return;
    m_deadline.reset();
    if (m_state == State::Measuring && (m_measurement.IsDone() || m_rules.ScansWithoutRate)) {
        EndMeasurement(now);
    } else if (m_state == State::Measuring) {
        OnConnectionLost();
        m_listener.OnTrouble(LineTrouble::NeverAny);
    } else {
        if (Setup.TimeBased) // else the places tell what is missing
            End();
        m_listener.OnTrouble(LineTrouble::NoData);
    }
}

void LineAcquisition::OnConnectionLost() {
    End();
    m_deadline.reset();
    m_state = State::Lost;
}
