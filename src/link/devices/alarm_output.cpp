#include "link/devices/alarm_output.h"

#include "foundation/current.h"

#include <array>

CUSBAlerter::~CUSBAlerter() {
    m_worker = {};
    if (m_pipe->IsOpen())
        Transfer({});
}

IAlarmOutput& CUSBAlerter::Input(int channel) {
    if (!m_worker.joinable()) {
        HandOver({});
        m_worker = std::jthread([this](const std::stop_token& stop) { Work(stop); });
    }
    return m_inputs.try_emplace(channel, *this).first->second;
}

void CUSBAlerter::ChannelInput::SetState(bool gateA, bool gateB) {
    Now = {gateA, gateB};
    State any;
    for (const auto& [channel, input] : Alerter.m_inputs)
        any = any | input.Now;
    Alerter.SetState(any);
}

void CUSBAlerter::SetState(State state) {
    constexpr int RepeatsUntilSentAgain = 100;
    if (state == m_last && ++m_repeats < RepeatsUntilSentAgain)
        return;
    m_last = state;
    m_repeats = 0;
    HandOver(state);
}

void CUSBAlerter::HandOver(State state) {
    constexpr size_t MostPending = 4;
    const std::scoped_lock lock(m_lock);
    if (m_pending.size() == MostPending) { // the box is slower than the echoes: no alarm is lost
        m_pending[1] = m_pending[0] | m_pending[1];
        m_pending.pop_front();
    }
    m_pending.push_back(state);
    m_wake.notify_one();
}

void CUSBAlerter::Work(const std::stop_token& stop) {
    const auto hasWork = [this] { return !m_pending.empty(); };
    std::optional<State> sent;
    std::unique_lock lock(m_lock);
    while (m_wake.wait(lock, stop, hasWork) && !stop.stop_requested()) {
        const State state = m_pending.front();
        m_pending.pop_front();
        lock.unlock();
        const bool arrived = m_pipe->Open() && Transfer(state);
        lock.lock();
        if (arrived) {
            sent = state;
            continue;
        }
        if (!m_pipe->IsOpen())
            m_wake.wait_for(lock, stop, m_retry, [] { return false; });
        // What has alarmed meanwhile is history; but an output must not stay on.
        if (hasWork())
            m_pending = {m_pending.back()};
        else if (state != sent.value_or(State()))
            m_pending = {state};
    }
}

bool CUSBAlerter::Transfer(State state) {
    constexpr std::chrono::seconds Patience{1};
    const uint8_t packet[] = {0x28, 0x02, state.A, state.B};
    std::array<uint8_t, 4> unused;
    if (!m_pipe->Write(packet, Patience))
        return false;
    m_pipe->Read(unused, Patience);
    return true;
}

CUSBAlerter* AlarmOutput() {
    return Provide<CUSBAlerter>::Current();
}
