#pragma once

#include "link/motor_client.h"
#include "views/live/rate_measurement.h"

#include <QString>

#include <deque>

struct CMotorXYScanSettings;
enum class LengthUnit : int32_t;

/// What the motor is to do, and with which encoders. Millimetres.
struct MotorPlan {
    std::vector<MOTOR_POINT> Path, Outline;
    int32_t Speed = 0;                  ///< round the outline
    int32_t SpeedX = 0, SpeedY = 0;     ///< along the path
    std::chrono::seconds ScanTime = {}; ///< estimated
    enum class Encoders { None, One, Two } Counting = Encoders::None;
    int32_t AxisMask = 0; ///< the inputs of two encoders
    bool NewerHardware = true;
    RatePlan Rate = {.Counting = std::chrono::seconds(5), .Patience = std::chrono::seconds(15)};

    static MotorPlan Of(const CMotorXYScanSettings& setup, LengthUnit unit, bool newerHardware);
};

/// What counts of one record of the instrument.
struct MotorRecord {
    int AScans = 1;
    bool Cut = false;
    std::optional<MotorPlace> Motor = {}; ///< nothing without the motor's status
    int32_t EncoderInputs = 0;            ///< of two encoders
    bool EncoderConnected = false;        ///< a single one
    bool Heard = true;                    ///< HearsInstrument
};

/// What a motor scan tells client, instrument and operator. These come while it handles an event;
/// none may call it back.
class IMotorListener {
public:
    virtual ~IMotorListener() = default;
    virtual MotorRefusal SendPoints(std::span<const MOTOR_POINT> points, int32_t speedX,
                                    int32_t speedY) = 0;
    /// False when it did not go out.
    virtual bool SendCode(MotorCode code) = 0;
    virtual void SendMotorIpcFlag(bool on) = 0;

    virtual void SwitchMotorOn() = 0;
    virtual void SendDataRate(int rate) = 0;
    /// The encoders stand at this place now, whatever they have counted.
    virtual void CountFrom(MotorPlace motor) = 0;
    /// The instrument's own counters; it says when that is done.
    virtual void ZeroCounters(int32_t mask) = 0;

    virtual void ClearScan() = 0;
    /// A scan has come to the end of its path.
    virtual void OnArrived() = 0;
    /// What the records report of the motor and its encoders has changed.
    virtual void ShowLinkState(Text what) = 0;
    virtual void OnTrouble(Text what) = 0;
};

/// The states of a motorised scan, from the rate measurement on. The operator, the instrument, the
/// motor-control client and the time go in; messages come out. It knows no widget and no A-scan.
///
/// Only ShowArea, Yes to its question, and StartOrPause in a pause set the motor going, and the
/// first two send their own points before. Whatever goes wrong while it moves stops it.
class MotorScanControl {
public:
    enum class State {
        Measuring,
        Unanswered, ///< the measurement has not come to its end in time; it still may
        Idle,       ///< the scan is empty
        Asking,     ///< whether to start
        ShowingArea,
        Running,
        Pausing, ///< the motor has not come to rest yet
        Paused,
        Resuming,   ///< for the first step message
        Reentering, ///< for the second
        Stopped,    ///< until the scan is cleared
    };
    /// How far a scan has come with its handshake. A pause leaves that as it is.
    enum class Stage { AwaitingClient, Zeroing, AwaitingFirstPoint, Recording };

    MotorScanControl(IMotorListener& listener, MotorPlan plan);

    void Open(LiveTime now);
    /// However the screen ends.
    void Close();

    // --- The operator. What is not possible now does nothing.
    void StartOrPause();
    void OnMessageBoxAnswer(bool yes);
    void ShowArea();
    /// False when the motor is under way and cannot be told, which the operator is.
    bool StopMotorScan();
    /// The motor stands while the operator is asked something. What it does is over then, but a
    /// scan only pauses. False when that cannot be had, which the operator is told.
    bool Rest();
    void OnCleared();

    // --- The instrument
    /// True when its A-scans go into the scan.
    bool OnRecord(LiveTime now, const MotorRecord& record);
    void OnInstrumentConfirm();
    void OnMotorStep(LiveTime now, int step);
    void OnMotorScanDone();
    void OnEncodersZeroed();
    /// No records come, or none are listened to. A scan waits for them in a pause, which the
    /// operator ends. That they are back is not told.
    void OnSilence();
    /// The motor must not go on, nor start on a question that was asked before.
    void Interrupt();

    // --- The client
    void OnMotorReady();
    void OnMotorPaused(LiveTime now);
    void OnMotorStopped();
    void OnClientEnded();

    /// Several times a second.
    void OnTick(LiveTime now);

    State GetState() const { return m_state; }
    /// The records report the motor, and the encoders that it needs.
    bool IsLinkUp() const { return m_link == Link::Up || m_link == Link::MotorAlone; }
    /// From the start to the stop, pauses included.
    bool IsScanning() const { return m_state >= State::Running && m_state != State::Stopped; }
    /// The motor has an order that it has not finished.
    bool IsUnderWay() const { return IsScanning() || m_state == State::ShowingArea; }
    bool IsAtRest() const;
    bool IsRecording() const;
    bool CanStartOrPause() const;
    bool CanShowArea() const { return IsAtRest() && IsLinkUp(); }
    /// From 0 to 1 while the rate is being counted.
    std::optional<double> Waiting() const;

    /// The point of the path that the motor is heading for.
    int Step() const { return m_step; }
    int LastStep() const { return std::max(int(m_plan.Path.size()) - 1, 0); }
    int Percent() const;
    std::chrono::seconds TimeLeft() const;

    /// Of the motor, as the last record told it.
    const std::optional<MotorPlace>& Place() const { return m_place; }
    /// Where the motor is, if it has not moved for a while although it should.
    std::optional<MotorPlace> StandsAt() const;
    /// The point of the path that it is heading for, unless it is there.
    std::optional<MotorPlace> AwaitedAt() const;
    /// Says whose word a scan waits for, if it is not the motor that has to come.
    Text AwaitedWord() const;

private:
    /// Without a single encoder, the motor still tells every place.
    enum class Link { Unknown, Up, MotorAlone, NoMotor, NoEncoder };

    MotorRefusal SendMotorPath();
    bool Go(MotorRefusal ofThePoints);
    void StartScan();
    void SendOrStop(MotorCode code, State then);
    void ResetToStopped();
    void ComeToRest();
    void ResetProgress();
    bool IsMeasuring() const { return m_state <= State::Unanswered; }
    bool WhileMeasuring(LiveTime now, const MotorRecord& record);
    bool RollsOn(LiveTime now, int ascans, bool moved);
    void WatchLink(const MotorRecord& record);
    void ShakeHands(MotorPlace motor);
    void WatchStanding(MotorPlace motor);
    bool ZeroesInTheInstrument() const;

    IMotorListener& m_listener;
    const MotorPlan m_plan;
    RateMeasurement m_measurement;
    State m_state = State::Measuring;
    Stage m_stage = Stage::AwaitingClient;
    Link m_link = Link::Unknown;
    bool m_pathPending = false; ///< the client holds the scan's path, and has not begun with it
    bool m_stopUnanswered = false;
    /// On a slow line, steps of a scan that was stopped may still come when the next one has begun,
    /// until the motor heads for its first point or is seen there.
    bool m_leftOver = false;
    std::deque<LiveTime> m_zerosToCome; ///< when each was asked for, also for a stopped scan

    std::optional<MotorPlace> m_place;    ///< of the last record
    std::optional<LiveTime> m_lastRolled; ///< from a pause until the motor has stood for a while
    int m_ascansAtRest = 0;               ///< since it rolled last
    MotorPlace m_standing;                ///< it has hardly left this place
    LiveTime m_standingSince{};           ///< since then, nor paused

    int m_step = 0;
    LiveTime m_remaining{}, m_now{};
    std::optional<LiveTime> m_runningSince; ///< m_remaining is of that moment
};

QString FormatTimeLeft(std::chrono::seconds time);
QString FormatStep(const MotorScanControl& scan);
