#pragma once

#include "model/channel/channel_ports.h"
#include "platform/usb_pipe.h"

#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <thread>

/// The box on USB whose two outputs follow the alarms of gates A and B. The application has one;
/// the channels of the active screen feed it (ActiveScreenScope), and an output is on while any of
/// them alarms. The box is served by a worker; a missing one is no trouble.
class CUSBAlerter {
public:
    explicit CUSBAlerter(std::unique_ptr<IUsbPipe> pipe = MakeUsbPipe(0x04d8, 0xfe0c),
                         std::chrono::milliseconds retry = std::chrono::seconds(15))
        : m_pipe(std::move(pipe)), m_retry(retry) {}
    /// Leaves both outputs off.
    ~CUSBAlerter();

    /// For the channel of this number; it lives as long as this object.
    IAlarmOutput& Input(int channel);

private:
    struct State {
        bool A = false, B = false;
        bool operator==(const State&) const = default;
        State operator|(const State& other) const { return {A || other.A, B || other.B}; }
    };
    struct ChannelInput final : IAlarmOutput {
        explicit ChannelInput(CUSBAlerter& alerter) : Alerter(alerter) {}
        void SetState(bool gateA, bool gateB) override;
        CUSBAlerter& Alerter;
        State Now;
    };

    void SetState(State state);
    void HandOver(State state);
    void Work(const std::stop_token& stop);
    bool Transfer(State state);

    std::map<int, ChannelInput> m_inputs;
    State m_last; ///< that was handed over
    int m_repeats = 0;

    std::unique_ptr<IUsbPipe> m_pipe;
    const std::chrono::milliseconds m_retry; ///< after a failure the box is left alone so long
    std::mutex m_lock;                       ///< for m_pending
    std::condition_variable_any m_wake;
    std::deque<State> m_pending;
    std::jthread m_worker;
};

/// The one that the application provides, or null.
CUSBAlerter* AlarmOutput();
