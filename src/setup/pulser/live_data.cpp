#include "setup/pulser/live_data.h"

#include "foundation/current.h"
#include "foundation/external_settings.h"
#include "link/instrument_link.h"
#include "model/channel/channel_fields.h"
#include "model/channel/pulrec.h"

#include <algorithm>
#include <utility>

void RequestSetUpRate() {
    constexpr int AScansPerSecond = 25;
    if (CurrentInstrument().HardwareGeneration >= 2)
        InstrumentLink().SendDataRateEx(2, 0, 0, 0, 0);
    InstrumentLink().SendDataRate(AScansPerSecond, false);
}

void StreamForSetUp() {
    const CZ8M1Settings* settings = Provide<CZ8M1Settings>::Current();
    InstrumentLink().SetDataStreaming(settings && settings->asyncPulrec);
}

void LiveData::Start(unsigned conditions) {
    m_settings.clear(); // the instrument may have had others
    RequestSetUpRate();
    SendWholeChannel(m_channel);
    if (m_channel.Freeze != FreezeMode::Frozen)
        m_channel.CurrentAScan().Resize(0); // what it holds is of another time
    if (conditions & Needs::ProbeSignal)
        InstrumentLink().SendTrackingMode(1);
    StreamForSetUp();
}

void LiveData::ForgetAScan() {
    if (m_channel.Freeze != FreezeMode::Live && IsSettled())
        return;
    m_channel.CurrentAScan().Resize(0);
    m_settled = true;
    if (IAlarmOutput* output = m_channel.Alerter)
        output->SetState(false, false);
}

bool LiveData::Take(const CLinkDataRecord& record) {
    m_envelope.Reset();
    if (std::ssize(record.channels) < m_channel.ChannelNumber)
        return false;
    const CChannelAScans& item = record.channels[size_t(m_channel.ChannelNumber - 1)];
    if (item.scans.empty())
        return false;
    // An instrument that has long obeyed does so still, and held peaks are of now.
    if (record.toldAgain && !HasHeardFor(Latest))
        m_settings.clear();
    const bool wasSettled = IsSettled();
    constexpr float Pause = 100; // ms; what comes behind one may be as old
    // Thousands may come in a second, and each is heard for a part of a millisecond.
    m_heard += std::min(float(m_sinceRecord.nsecsElapsed()) / 1e6F, Pause + AveragingTime());
    m_sinceRecord.start();
    m_settled = IsObeyedBy(*item.scans.front());
    m_microphones.Take(record, record.airborneStatus != 0);
    // Frozen while there was none, the channel keeps the first that comes.
    const bool holdsOne = m_channel.CurrentAScan().HasSamples();
    if (m_channel.Freeze == FreezeMode::Frozen && (holdsOne || !m_settled))
        return true;

    m_batch.clear();
    for (const ObjectPool::Handle& scan : item.scans)
        m_batch.push_back(scan.get());
    if (m_channel.FollowsInterfaceEcho())
        item.TellSurface();
    else
        std::ranges::for_each(
            m_batch, [&](CAScan* scan) { m_channel.EndWithRange(*scan, MaxStoredSamples); });
    CAScanProcParams params;
    params.Fixed = PP_NO_STANDARD_LEVEL;
    m_envelope.SetProcParams(params);
    m_channel.ProcessAScanBatch(m_batch, m_envelope);
    if (m_channel.HasIeSampleMismatch(m_envelope)) {
        m_envelope.Reset();
        return false;
    }
    if (m_channel.Freeze == FreezeMode::PeakHold && !wasSettled)
        m_channel.CurrentAScan().Resize(0); // or an echo of another window would be held
    m_channel.SetCurrentAScan(m_envelope);
    if (m_settled && !m_channel.GateView.ShowsGate() && CurrentInstrument().HardwareGeneration < 2)
        m_channel.LastSurface = m_channel.CurrentAScan().Surface.value_or(m_channel.LastSurface);
    const GateAlarms now = CurrentAlarms();
    m_alarms = {m_alarms[0] || now[0], m_alarms[1] || now[1]};
    return true;
}

void LiveData::WatchSettings() {
    using enum Param;
    constexpr Param TakenWith[] = {Tuning,     Damping, PulseWidth, PulseShape, FiringLevel,
                                   PulserMode, Filter,  LowCut,     HighCut,    Frequency,
                                   USVelocity, Range,   Display,    TofdMode,   Averaging,
                                   IEActive,   IEStart, IEEnd,      IEThreshold};
    std::vector<float> settings;
    for (const Param param : TakenWith)
        settings.push_back(m_channel.GetParamFloat(param));
    settings.push_back(m_channel.GetDacMode() == DacMode::Tcg);
    settings.push_back(float(m_channel.GateView.Gate));
    if (!m_channel.FollowsInterfaceEcho()) // else it comes with each A-scan
        settings.push_back(m_channel.GetParamFloat(DisplayDelay));
    if (settings == m_settings)
        return;
    m_settings = std::move(settings);
    m_sinceRecord.start();
    m_heard = 0;
    m_settled = false;
}

/// An A-scan may still be made of pulses from so many milliseconds before.
float LiveData::AveragingTime() const {
    return 1000 * m_channel.GetParamFloat(Param::Averaging) / m_channel.GetParamFloat(Param::PRF);
}

bool LiveData::HasHeardFor(float milliseconds) const {
    return m_heard >= milliseconds + AveragingTime();
}

/// An instrument goes on for a while as it was set before. Where the samples come with their times,
/// these tell how long the trace is; a spectrum may be of a part of it.
bool LiveData::IsObeyedBy(const CAScan& scan) const {
    constexpr float Patience = 3000;
    if (!HasHeardFor(Latest))
        return false;
    const std::span<const int32_t> times = scan.Traces().FirstTimes;
    if (times.empty() || m_channel.GetDisplayMode() == DisplayMode::Spectrum ||
        HasHeardFor(Patience))
        return true;
    const bool hasGate =
        m_channel.FollowsInterfaceEcho() && CurrentInstrument().HardwareGeneration >= 2;
    const int samples =
        m_channel.GetDisplayWindow().SampleCount() + (hasGate ? m_channel.GetIESampleCount() : 0);
    return std::abs(times.back() - times.front() - samples) <=
           3 * std::max(samples / int(times.size()), 1);
}

bool LiveData::IsSettled() {
    WatchSettings();
    return m_settled || m_channel.Freeze == FreezeMode::Frozen;
}

AScanWait::AScanWait() {
    m_next.setInterval(10);
    m_next.callOnTimeout([this] { GoOn(); });
}

void AScanWait::Then(std::vector<LiveData*> channels, std::function<void()> command,
                     QWidget* asksOver) {
    if (m_display)
        return;
    if (m_command)
        command = [first = std::move(m_command), next = std::move(command)] { first(), next(); };
    m_channels = std::move(channels);
    m_command = std::move(command);
    if (asksOver && !std::ranges::all_of(m_channels, &LiveData::IsSettled)) {
        m_display =
            std::make_unique<CProgressDlg>(asksOver, ProgressText(ProgressKind::PleaseWait));
        m_display->ShowAfter(600);
    }
    GoOn();
}

void AScanWait::GoOn() {
    if (!std::ranges::all_of(m_channels, &LiveData::IsSettled))
        return m_next.start();
    m_next.stop();
    m_display.reset();
    std::exchange(m_command, {})(); // which may open a dialog, or end the screen
}

GateAlarms LiveData::CurrentAlarms() const {
    if (!m_channel.CurrentAScan().Evaluated || !IsLinearTrace(m_channel.GetDisplayMode()))
        return {};
    return {m_channel.IsGateAlarmActive(0), m_channel.IsGateAlarmActive(1)};
}

GateAlarms LiveData::TakeAlarms() {
    const GateAlarms before = std::exchange(m_alarms, {}), now = CurrentAlarms();
    return {before[0] || now[0], before[1] || now[1]};
}
