#pragma once

#include "views/live/stream_clock.h"

#include <cstdint>

/// How a kind of scan and a generation of hardware differ from the others.
struct LineRules {
    RatePlan Rate = {};
    bool NewerHardware = true; ///< batches of A-scans with time stamps
    /// Is added to the measured rate before its fraction is cut off.
    double RateRounding = 1;
    /// The part of the measured rate that a scan by time is given; see RedrawRatio.
    double TimeRatio = 0.85;
    /// The part of the measured rate that a scan by encoder is given.
    double EncoderRatio = 0.65;
    bool LiftsRateLimit = true; ///< before the measurement
    /// A measurement that gets no data just ends; else the screen is lost.
    bool ScansWithoutRate = false;
};
/// The more often the picture is drawn, the fewer A-scans can be taken. 0 is no limit.
double RedrawRatio(int redrawsPerSecond);

/// What the operator has chosen. Lengths are in the scan's unit.
struct LineSetup {
    bool TimeBased = false;
    bool Imperial = false;
    float Length = 0;
    float ScanTime = 10, StartDelay = 0; ///< seconds

    float Speed() const { return Length / ScanTime; }
};

/// What counts of one record of the instrument.
struct LineRecord {
    int AScans = 1;
    bool Cut = false;
    bool HasEncoder = false;
    float Encoder = 0;     ///< millimetres from where it was zeroed, at the first A-scan
    int64_t TimeStamp = 0; ///< microseconds, of the last A-scan; newer hardware
    int Waiting = 0;       ///< records that have come behind it already
    bool Heard = true;     ///< HearsInstrument
};

/// Where the A-scans of a record go.
struct LinePlace {
    enum Kind {
        Nowhere,
        Counted, ///< by their number: they are only there to be measured
        First,   ///< the scan begins with this record
        Next,
    };
    Kind What = Nowhere;
    float Position = 0;    ///< in the scan's unit
    bool AfterGap = false; ///< nobody knows what lies between it and the place before
};

enum class LineTrouble {
    NeverAny,  ///< data to measure the rate by; the screen cannot scan any more
    NoData,    ///< a scan by time has ended; one by encoder goes on when they come again
    NoEncoder, ///< a scan that ran has ended
};

/// The commands of a line acquisition to the instrument, and what its screen has to know. They come
/// while it handles an event; none may call it back.
class ILineListener {
public:
    virtual ~ILineListener() = default;
    virtual void LiftRateLimit() = 0;
    virtual void SendDataRate(int rate, bool confirm) = 0;
    /// From here on it counts from the place that it was last heard at.
    virtual void ZeroEncoder() = 0;
    virtual void OnRateMeasured(double ascansPerSecond) = 0;
    virtual void OnTrouble(LineTrouble trouble) = 0;
};

/// The states of a scan along one line, from the rate measurement to its end. Records, the time
/// and the operator's commands go in; places and commands come out. It knows no widget, no picture
/// and no A-scan.
class LineAcquisition {
public:
    enum class State {
        Measuring,
        Idle,
        Armed, ///< for the start delay to pass
        Scanning,
        Lost, ///< for good
    };

    LineAcquisition(ILineListener& listener, const LineRules& rules)
        : m_listener(listener), m_rules(rules), m_measurement(rules.Rate) {}

    /// Holds from the next start, or the next rate that is sent.
    LineSetup Setup;

    /// With the rate of an earlier visit nothing is measured.
    void Open(LiveTime now, std::optional<double> storedRate);
    /// The instrument keeps the rate that it has.
    void SkipMeasurement(LiveTime now);
    /// While idle.
    void MeasureAgain(LiveTime now);
    /// Setup goes by time now, or by encoder.
    void OnModeChosen();
    /// While it CanStart. By encoder it counts from where the probe was last heard.
    void Start(LiveTime now);
    /// While it IsAcquiring. Nothing is sent.
    void Stop();

    LinePlace OnRecord(LiveTime now, const LineRecord& record);
    /// Of the A-scans of the record that has just got this place, which stands in for those that
    /// the record doesn't tell.
    std::vector<float> PositionsOf(const LinePlace& place, size_t ascans,
                                   std::span<const float> encoder,
                                   std::span<const int64_t> timeStamps) const;
    void OnRateAcknowledged(LiveTime now);
    /// Nobody has heard yet where the one that was chosen is.
    void OnEncoderChosen() { m_hasEncoder.reset(); }
    /// It finds out what has not come.
    void OnTick(LiveTime now);
    void OnConnectionLost();

    const LineRules& Rules() const { return m_rules; }
    State GetState() const { return m_state; }
    bool IsAcquiring() const;
    /// The last scan: nobody has stopped it.
    bool HasEndedByItself() const { return m_endedByItself; }
    /// Of the scan that runs, or ran last.
    bool HasPlaces() const { return !m_awaitsFirst; }
    /// Most of its way lies before its start.
    bool WentTheWrongWay() const;
    /// By encoder only while the records report one.
    bool CanStart() const {
        return m_state == State::Idle && (Setup.TimeBased || m_hasEncoder.value_or(false));
    }
    /// The records say so; nothing is known before the first.
    bool LacksEncoder() const { return !m_hasEncoder.value_or(true); }
    /// From 0 to 1 while the rate is being counted.
    std::optional<double> Waiting() const {
        return m_state == State::Measuring ? m_measurement.Progress() : std::nullopt;
    }
    /// Seconds until a scan by time begins.
    std::optional<float> Countdown() const;
    /// Of the scan that runs, or ran last; by time never beyond its length.
    float Position() const { return m_position; }
    /// The time stamp at which a scan by time began.
    int64_t StartStamp() const { return m_startStamp; }

private:
    void End();
    void BeginMeasurement(LiveTime now);
    /// The one that holds while no scan by time runs.
    void SendRate(bool confirm);
    void WhileUnanswered(LiveTime now, int ascans);
    void EndMeasurement(LiveTime now);
    void ExpectData(LiveTime now);
    LinePlace WhileMeasuring(LiveTime now, const LineRecord& record);
    LinePlace ByEncoder(const LineRecord& record);
    /// The time stamp of m_since, if the record was taken then.
    int64_t StartIfTaken(LiveTime when, const LineRecord& record) const;
    LinePlace ByTime(LiveTime now, const LineRecord& record);

    ILineListener& m_listener;
    const LineRules m_rules;
    RateMeasurement m_measurement;
    State m_state = State::Idle;
    double m_rate = 0;        ///< A-scans a second, as measured
    bool m_holdsBack = false; ///< it asks for less than a scan gets, over a poor network
    LiveTime m_looked{};      ///< at what comes, while an answer is late
    int m_come = 0;           ///< A-scans since then

    std::optional<LiveTime> m_deadline; ///< for what the state waits for
    LiveTime m_lastTick{};
    LiveTime m_since{}; ///< a scan by time has begun, or will begin
    bool m_endedByItself = false;
    int64_t m_startStamp = 0; ///< m_since, as the instrument counts it
    int64_t m_lastStamp = 0;
    std::optional<bool> m_hasEncoder;
    bool m_awaitsFirst = false; ///< the next place is the first of the scan
    StreamClock m_stream;       ///< of older hardware, in a scan by time
    bool m_heldUp = false;      ///< the records since the last place
    float m_position = 0;
    float m_lowest = 0, m_highest = 0; ///< millimetres that an encoder has counted in this scan
};
