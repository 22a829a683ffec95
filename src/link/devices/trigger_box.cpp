#include "link/devices/trigger_box.h"

#include "foundation/current.h"
#include "foundation/round.h"

#include <algorithm>
#include <array>

using namespace std::chrono_literals;

CRegistry TriggerSettingsKey() {
    return CRegistry(QStringLiteral("KAVORN\\PELVISTA\\"));
}

bool ReadExternalTriggerActive() {
    int32_t active = 0;
    TriggerSettingsKey().ReadInt(QStringLiteral("ExternalTriggerActive"), active);
    return active == 1;
}

int ReadTriggerLogic() {
    QString text;
    const RegistryResult found =
        CRegistry(QStringLiteral("KAVORN")).ReadString(QStringLiteral("TriggerLogic"), text);
    return found == RegistryResult::Ok && text.size() <= 1 ? text.toInt() : TriggerConfig().Logic;
}

int ReadTriggerMinDuration() {
    float duration = 0;
    const RegistryResult found =
        TriggerSettingsKey().ReadFloat(QStringLiteral("TriggerMinDuration"), duration);
    if (found != RegistryResult::Ok || !std::isfinite(duration))
        return TriggerConfig().MinDuration;
    return RoundToInt(double(
        std::clamp(duration, TriggerConfig::ShortestDuration, TriggerConfig::LongestDuration)));
}

// --- The talk

namespace {
enum TriggerCommand : uint8_t {
    Hello = 0x01,
    ReadCounts = 0x07,
    SetConfig = 0x08,
    GetConfig = 0x09
};
}

bool TriggerBoxTalk::Step(Time now, const TriggerConfig& config) {
    constexpr Time SearchInterval = 330ms, PollInterval = 200ms, BetweenEvents = 500ms;
    if (m_configured && *m_configured != config)
        SendConfig(config);
    if (now < m_next)
        return false;
    const bool counted = m_configured && Poll();
    if (!m_configured)
        Greet(config);
    if (!m_pipe.IsOpen())
        m_configured.reset();
    m_next = now + (m_configured ? PollInterval : SearchInterval);
    if (!counted || (m_lastEvent && now - *m_lastEvent < BetweenEvents))
        return false;
    m_lastEvent = now;
    return true;
}

void TriggerBoxTalk::Greet(const TriggerConfig& config) {
    if (!m_pipe.Open())
        return;
    const auto ask = [this](uint8_t command, std::span<uint8_t> answer) {
        if (m_pipe.Write({&command, 1}, 1s))
            m_pipe.Read(answer, 1s);
    };
    std::array<uint8_t, 6> unused;
    ask(Hello, {unused.data(), 4});
    SendConfig(config);
    ask(GetConfig, unused);
}

void TriggerBoxTalk::SendConfig(const TriggerConfig& config) {
    constexpr uint8_t FirstInput = 0;
    const uint8_t command[] = {SetConfig, FirstInput, uint8_t(config.MinDuration),
                               uint8_t(config.MinDuration >> 8), uint8_t(config.Logic)};
    m_configured = m_pipe.Write(command, 1s) ? std::optional(config) : std::nullopt;
}

bool TriggerBoxTalk::Poll() {
    const uint8_t command[] = {ReadCounts};
    std::array<uint8_t, 5> answer;
    if (!m_pipe.Write(command, 2s) || !m_pipe.Read(answer, 2s))
        return false;
    m_inputHigh = answer[0] & 1;
    return answer[1] || answer[2];
}

// --- The worker

void CTriggerBoxPoller::Start() {
    SendConfig({ReadTriggerLogic(), ReadTriggerMinDuration()});
    if (!IsRunning())
        m_worker = std::jthread([this](const std::stop_token& stop) { Work(stop); });
}

void CTriggerBoxPoller::Stop() {
    m_worker = {};
    m_connected = false;
}

void CTriggerBoxPoller::SendConfig(const TriggerConfig& config) {
    const std::scoped_lock lock(m_lock);
    m_config = config;
    m_wake.notify_one();
}

void CTriggerBoxPoller::Work(const std::stop_token& stop) {
    using Clock = std::chrono::steady_clock;
    const Clock::time_point start = Clock::now();
    TriggerBoxTalk talk(*m_pipe);
    std::unique_lock lock(m_lock);
    while (!stop.stop_requested()) {
        const TriggerConfig config = m_config;
        lock.unlock();
        if (talk.Step(std::chrono::ceil<TriggerBoxTalk::Time>(Clock::now() - start), config))
            QMetaObject::invokeMethod(this, [this, stop] {
                if (!stop.stop_requested())
                    emit Triggered();
            });
        m_connected = talk.IsConnected();
        m_inputHigh = talk.InputHigh();
        lock.lock();
        m_wake.wait_until(lock, stop, start + talk.NextStep(), [&] { return m_config != config; });
    }
    lock.unlock();
    m_pipe->Close();
}

CTriggerBoxPoller* TriggerBox() {
    return Provide<CTriggerBoxPoller>::Current();
}
