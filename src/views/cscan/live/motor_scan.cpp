#include "views/cscan/live/motor_scan.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "link/encoder_list.h"
#include "model/cscan_settings.h"

#include <cmath>

using MotorEncoders = MotorPlan::Encoders;

static int32_t MaskOfInput(int input) {
    return input >= 0 && input < CEncoderList::AxisCount ? 1 << input : 0;
}

MotorPlan MotorPlan::Of(const CMotorXYScanSettings& setup, LengthUnit unit, bool newerHardware) {
    constexpr int32_t IndexSpeed = 10; // from line to line, with encoders
    const MotorScan scan = setup.InMillimetres(unit);
    const auto speed = [&](ScanPattern slow) {
        return scan.UsingEncoder && scan.Pattern == slow ? IndexSpeed : scan.Speed;
    };
    MotorPlan plan{.Path = BuildPath(scan),
                   .Outline = OutlineOf(scan.Origin, scan.Width, scan.Length),
                   .Speed = scan.Speed,
                   .SpeedX = speed(ScanPattern::Length),
                   .SpeedY = speed(ScanPattern::Width),
                   .Counting = !setup.UsingEncoder   ? Encoders::None
                               : setup.SingleEncoder ? Encoders::One
                                                     : Encoders::Two,
                   .NewerHardware = newerHardware};
    plan.ScanTime =
        std::chrono::seconds(int64_t(EstimateScanTime(scan, plan.Path, setup.ScanPitch)));
    if (plan.Counting == Encoders::Two)
        plan.AxisMask = MaskOfInput(setup.XAxisEncoderIndex) | MaskOfInput(setup.YAxisEncoderIndex);
    return plan;
}

// --- Its life

MotorScanControl::MotorScanControl(IMotorListener& listener, MotorPlan plan)
    : m_listener(listener), m_plan(std::move(plan)), m_measurement(m_plan.Rate) {
    ResetProgress();
}

void MotorScanControl::Open(LiveTime now) {
    SendMotorPath();
    m_measurement.Begin(now);
    m_listener.SendCode(MotorCode::Code7);
    m_listener.SendMotorIpcFlag(true);
}

void MotorScanControl::Close() {
    ResetToStopped();
    m_state = State::Stopped;
    m_link = Link::Unknown;
}

// --- The operator

void MotorScanControl::StartOrPause() {
    if (!CanStartOrPause())
        return;
    if (m_state == State::Paused) {
        SendOrStop(MotorCode::Resume, State::Resuming);
    } else if (IsScanning()) {
        SendOrStop(MotorCode::Pause, State::Pausing);
    } else {
        m_state = State::Asking;
        m_listener.SendCode(MotorCode::Code7);
    }
}

void MotorScanControl::OnMessageBoxAnswer(bool yes) {
    if (m_state != State::Asking)
        return;
    m_state = State::Idle;
    if (yes)
        StartScan();
}

void MotorScanControl::StartScan() {
    if (!m_pathPending)
        if (const MotorRefusal refusal = SendMotorPath())
            return m_listener.OnTrouble(*refusal);
    m_listener.SwitchMotorOn();
    if (!Go({}))
        return;
    m_state = State::Running;
    m_stage = Stage::AwaitingClient;
    ResetProgress();
}

void MotorScanControl::ShowArea() {
    if (!CanShowArea())
        return;
    OnMessageBoxAnswer(false);
    if (Go(m_listener.SendPoints(m_plan.Outline, m_plan.Speed, m_plan.Speed)))
        m_state = State::ShowingArea;
}

bool MotorScanControl::StopMotorScan() {
    const bool underWay = IsUnderWay();
    SendMotorPath();
    ResetToStopped();
    return !underWay || m_stopUnanswered;
}

bool MotorScanControl::Rest() {
    if (!IsScanning())
        return !IsUnderWay() || StopMotorScan();
    if (m_state != State::Pausing && m_state != State::Paused)
        SendOrStop(MotorCode::Pause, State::Pausing);
    return IsScanning();
}

void MotorScanControl::OnCleared() {
    if (!IsAtRest())
        return;
    m_state = State::Idle;
    ResetProgress();
}

// --- What the client is told

MotorRefusal MotorScanControl::SendMotorPath() {
    const MotorRefusal refusal = m_listener.SendPoints(m_plan.Path, m_plan.SpeedX, m_plan.SpeedY);
    m_pathPending = !refusal;
    return refusal;
}

/// Never after points that did not go out: the client would run those before them.
bool MotorScanControl::Go(MotorRefusal ofThePoints) {
    m_pathPending = false;
    if (!ofThePoints && m_listener.SendCode(MotorCode::Go))
        return true;
    m_listener.OnTrouble(ofThePoints.value_or(Text::MotorCommandNotSent));
    return false;
}

void MotorScanControl::SendOrStop(MotorCode code, State then) {
    if (m_listener.SendCode(code)) {
        m_state = then;
        return;
    }
    ComeToRest();
    m_stopUnanswered = m_listener.SendCode(MotorCode::Stop);
    const bool goesOn = code == MotorCode::Pause && !m_stopUnanswered;
    m_listener.OnTrouble(goesOn ? Text::MotorNotStopped : Text::MotorCommandNotSent);
}

void MotorScanControl::ResetToStopped() {
    m_stopUnanswered = m_listener.SendCode(MotorCode::Stop);
    if (!m_stopUnanswered && IsUnderWay())
        m_listener.OnTrouble(Text::MotorNotStopped);
    ComeToRest();
}

/// The rate measurement is none of the motor's business, and an empty scan needs no clearing.
void MotorScanControl::ComeToRest() {
    OnMessageBoxAnswer(false);
    if (!IsUnderWay())
        return;
    m_leftOver |= IsScanning();
    m_remaining = TimeLeft();
    m_runningSince.reset();
    m_state = State::Stopped;
}

// --- The instrument

bool MotorScanControl::OnRecord(LiveTime now, const MotorRecord& record) {
    if (IsMeasuring())
        return WhileMeasuring(now, record) && record.Motor && !record.Cut;
    if (record.Cut)
        return false;
    m_now = now;
    WatchLink(record);
    // The word to go on must not follow the one to pause.
    if (m_state == State::Running)
        ShakeHands(*record.Motor);
    if (record.Motor)
        WatchStanding(*record.Motor);
    const bool moved = std::exchange(m_place, record.Motor) != record.Motor;
    const bool rollsOn = RollsOn(now, record.AScans, moved);
    return IsRecording() || rollsOn;
}

/// The client's word that it has paused overtakes the last records, and a resume does not bring
/// the motor back to a line that it has left. Once it has stood, it may be moved by hand. On a slow
/// line the operator resumes before they are here; the motor's first step comes behind them. There
/// a moment's rest on the way takes long to arrive, so A-scans tell how long it has stood.
bool MotorScanControl::RollsOn(LiveTime now, int ascans, bool moved) {
    constexpr std::chrono::milliseconds Standstill{500};
    constexpr double Rest = 2; // seconds
    if ((m_state != State::Paused && m_state != State::Resuming) || !m_lastRolled)
        return false;
    m_ascansAtRest = moved ? 0 : m_ascansAtRest + ascans;
    if (moved)
        m_lastRolled = now;
    else if (now - *m_lastRolled >= Standstill &&
             m_ascansAtRest >= Rest * m_measurement.AScansPerSecond())
        m_lastRolled.reset();
    return moved;
}

bool MotorScanControl::WhileMeasuring(LiveTime now, const MotorRecord& record) {
    if (m_measurement.IsDone())
        return false;
    if (std::exchange(m_state, State::Measuring) == State::Unanswered)
        m_measurement.Begin(now); // the silence is no part of the rate
    if (!m_measurement.OnRecord(now, record.AScans, record.Heard))
        return false;
    if (m_measurement.IsDone()) {
        const double part = m_plan.NewerHardware                     ? 1
                            : m_plan.Counting == MotorEncoders::None ? 0.85
                                                                     : 0.6;
        // 0 would lift the limit.
        m_listener.SendDataRate(std::max(RoundToInt(part * m_measurement.AScansPerSecond()), 1));
    }
    return true;
}

void MotorScanControl::OnInstrumentConfirm() {
    if (!IsMeasuring() || !m_measurement.IsDone())
        return;
    m_state = State::Idle;
    m_listener.ClearScan();
}

void MotorScanControl::WatchLink(const MotorRecord& record) {
    const auto link = [&] {
        if (!record.Motor)
            return Link::NoMotor;
        if (m_plan.Counting == MotorEncoders::Two && record.EncoderInputs != m_plan.AxisMask)
            return Link::NoEncoder;
        const bool missing = m_plan.Counting == MotorEncoders::One && !record.EncoderConnected;
        return missing ? Link::MotorAlone : Link::Up;
    }();
    const Link before = std::exchange(m_link, link);
    if (link == before || (link == Link::Up && before == Link::Unknown))
        return;
    if (!IsLinkUp())
        ResetToStopped();
    m_listener.ShowLinkState(link == Link::NoMotor        ? Text::MotorNotConnected
                             : link == Link::NoEncoder    ? Text::MotorEncoderMissing
                             : link == Link::MotorAlone   ? Text::MotorPlacesWithoutEncoder
                             : before == Link::NoEncoder  ? Text::MotorEncodersConnected
                             : before == Link::MotorAlone ? Text::MotorEncoderConnected
                                                          : Text::MotorConnected);
}

void MotorScanControl::OnSilence() {
    m_link = Link::Unknown;
    m_zerosToCome.clear(); // it is lost, or here before the next record
    if (IsScanning())
        Rest();
    else
        Interrupt();
}

void MotorScanControl::Interrupt() {
    if (IsUnderWay())
        ResetToStopped();
    OnMessageBoxAnswer(false);
}

void MotorScanControl::OnMotorStep(LiveTime now, int step) {
    if (!IsScanning() || step < 0 || step > LastStep() || (m_leftOver && step > 0))
        return;
    m_leftOver = false;
    const bool further = step > std::exchange(m_step, step);
    m_now = now;
    // Back where the lines begin, or already on the next one: the word may come late.
    if (m_plan.Counting == MotorEncoders::One && step % 4 == 0 && m_place)
        m_listener.CountFrom(*m_place);
    if (m_state == State::Resuming) {
        if (!further || !m_lastRolled) // else it is one of before the pause
            m_state = State::Reentering;
    } else if (m_state == State::Reentering || (m_state == State::Running && step == 1)) {
        m_state = State::Running;
        m_runningSince = m_runningSince.value_or(now);
    }
}

void MotorScanControl::OnMotorScanDone() {
    const bool scanned = IsScanning();
    if (scanned && m_leftOver) // it is the end of the scan before
        return;
    ResetToStopped();
    SendMotorPath();
    if (!scanned)
        return;
    m_remaining = {};
    m_step = LastStep();
    m_listener.OnArrived();
}

// --- The handshake: the client is ready, the encoders are zeroed, the motor is on its point

void MotorScanControl::OnMotorReady() {
    m_pathPending = false;
    if (!IsScanning())
        return;
    if (m_plan.Counting == MotorEncoders::None || m_stage > Stage::Zeroing) {
        m_stage = Stage::AwaitingFirstPoint;
        return;
    }
    m_stage = Stage::Zeroing;
    if (!ZeroesInTheInstrument())
        return;
    constexpr std::chrono::seconds Patience{3}; // one that takes longer is lost
    std::erase_if(m_zerosToCome, [&](LiveTime asked) { return m_now - asked > Patience; });
    m_zerosToCome.push_back(m_now);
    m_listener.ZeroCounters(m_plan.AxisMask);
}

bool MotorScanControl::ZeroesInTheInstrument() const {
    return m_plan.Counting == MotorEncoders::Two && !m_plan.NewerHardware;
}

void MotorScanControl::OnEncodersZeroed() {
    if (!m_zerosToCome.empty())
        m_zerosToCome.pop_front();
    if (IsScanning() && m_stage == Stage::Zeroing && ZeroesInTheInstrument() &&
        m_zerosToCome.empty())
        m_stage = Stage::AwaitingFirstPoint;
}

static bool IsOn(const MOTOR_POINT& point, MotorPlace motor) {
    constexpr double OnThePoint = 0.02 + 1e-9;
    return std::abs(point.x - motor.X) <= OnThePoint && std::abs(point.y - motor.Y) <= OnThePoint;
}

void MotorScanControl::ShakeHands(MotorPlace motor) {
    if (!IsOn(m_plan.Path[size_t(m_step)], motor))
        return;
    if (m_stage == Stage::Zeroing && !ZeroesInTheInstrument()) {
        // Not before: the client's word overtakes records, and the axes count what those say.
        m_listener.CountFrom(motor);
        m_stage = Stage::AwaitingFirstPoint;
    } else if (m_stage == Stage::AwaitingFirstPoint) {
        m_stage = Stage::Recording;
        m_leftOver = false;
        SendOrStop(MotorCode::Code13, State::Running);
        if (m_plan.Counting == MotorEncoders::Two)
            m_listener.SendMotorIpcFlag(false);
    }
}

/// An instrument that is silent does not tell the end of the path either, and no client answers a
/// pause that comes after it.
void MotorScanControl::WatchStanding(MotorPlace motor) {
    constexpr double Wavering = 0.5; // of the places that are told
    const double way = std::hypot(motor.X - m_standing.X, motor.Y - m_standing.Y);
    if (way > Wavering || !IsUnderWay() || m_state == State::Paused) {
        m_standing = motor;
        m_standingSince = m_now;
    } else if (IsScanning() && m_stage == Stage::Recording && StandsAt() &&
               IsOn(m_plan.Path.back(), motor)) {
        OnMotorScanDone();
    }
}

std::optional<MotorPlace> MotorScanControl::StandsAt() const {
    constexpr std::chrono::seconds Patience{5};
    const bool should = IsUnderWay() && m_state != State::Paused;
    return should && m_now - m_standingSince >= Patience ? m_place : std::nullopt;
}

std::optional<MotorPlace> MotorScanControl::AwaitedAt() const {
    const MOTOR_POINT& point = m_plan.Path[size_t(m_step)];
    return IsScanning() && m_place && !IsOn(point, *m_place)
               ? std::optional(MotorPlace{point.x, point.y})
               : std::nullopt;
}

Text MotorScanControl::AwaitedWord() const {
    if (!IsScanning())
        return Text::NoText;
    if (m_state != State::Pausing && m_stage == Stage::Zeroing && ZeroesInTheInstrument())
        return Text::ScanWaitsForEncodersZero;
    const bool client = m_state == State::Pausing || (m_stage != Stage::Recording && !AwaitedAt());
    return client ? Text::WaitingForMotorProgram : Text::NoText;
}

// --- The client

void MotorScanControl::OnMotorPaused(LiveTime now) {
    if (!IsScanning()) // else also when it was paused in the client's own window
        return;
    m_lastRolled = IsRecording() ? std::optional(now) : std::nullopt;
    m_ascansAtRest = 0;
    m_state = State::Paused;
    if (m_runningSince)
        m_remaining -= now - *std::exchange(m_runningSince, {});
}

void MotorScanControl::OnMotorStopped() {
    if (!std::exchange(m_stopUnanswered, false)) {
        m_pathPending = false;
        ComeToRest();
    } else if (IsUnderWay()) { // it may only answer an earlier stop, and the motor be going again
        ResetToStopped();
    }
    m_listener.SendMotorIpcFlag(true);
}

void MotorScanControl::OnClientEnded() {
    m_pathPending = m_stopUnanswered = false;
    ComeToRest();
}

// --- What follows from the state

void MotorScanControl::OnTick(LiveTime now) {
    m_now = now;
    if (m_state != State::Measuring || now < m_measurement.Deadline())
        return;
    m_state = State::Unanswered;
    m_listener.OnTrouble(Text::InstrumentDidNotAnswer);
}

bool MotorScanControl::IsAtRest() const {
    return m_state == State::Idle || m_state == State::Asking || m_state == State::Stopped;
}

bool MotorScanControl::IsRecording() const {
    return IsScanning() && m_state != State::Paused && m_stage == Stage::Recording;
}

bool MotorScanControl::CanStartOrPause() const {
    return IsLinkUp() && (m_state == State::Idle || (IsScanning() && m_state != State::Pausing));
}

std::optional<double> MotorScanControl::Waiting() const {
    return m_state == State::Measuring ? m_measurement.Progress() : std::nullopt;
}

void MotorScanControl::ResetProgress() {
    m_step = 0;
    m_remaining = m_plan.ScanTime;
    m_runningSince.reset();
}

int MotorScanControl::Percent() const {
    if (LastStep() == 0)
        return m_plan.Path.empty() ? 0 : 100;
    return RoundToInt(float(m_step) / float(LastStep()) * 100);
}

std::chrono::seconds MotorScanControl::TimeLeft() const {
    const LiveTime left = m_remaining - (m_now - m_runningSince.value_or(m_now));
    return std::chrono::floor<std::chrono::seconds>(std::max(left, LiveTime()));
}

QString FormatTimeLeft(std::chrono::seconds time) {
    const long long seconds = time.count();
    return LangText(Text::TimeLeft) + QString::asprintf(" : %lld:%02lld:%02lld", seconds / 3600,
                                                        seconds / 60 % 60, seconds % 60);
}

QString FormatStep(const MotorScanControl& scan) {
    return LangText(Text::StepOf).replace(u'?', QString::number(scan.Step())) +
           QString::asprintf(" %d\n(%d%%)", scan.LastStep(), scan.Percent());
}
