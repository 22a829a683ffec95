#pragma once

#include "foundation/registry.h"
#include "platform/usb_pipe.h"

#include <QObject>

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>

/// What the trigger box takes for an event.
struct TriggerConfig {
    static constexpr float ShortestDuration = 5, LongestDuration = 1000;
    int Logic = 1;         ///< 0 is low, high, low; 1 the reverse
    int MinDuration = 200; ///< milliseconds
    bool operator==(const TriggerConfig&) const = default;
};

/// Of the operator's settings; the dialog keeps its own under this key.
CRegistry TriggerSettingsKey();
bool ReadExternalTriggerActive();
int ReadTriggerLogic();
int ReadTriggerMinDuration();

/// The talk with the trigger box: finds it, configures it whenever it comes or the configuration
/// changes, and polls it. It has neither thread nor clock.
class TriggerBoxTalk {
public:
    using Time = std::chrono::milliseconds;
    explicit TriggerBoxTalk(IUsbPipe& pipe) : m_pipe(pipe) {}

    /// Does what is due; true for an event.
    bool Step(Time now, const TriggerConfig& config);
    Time NextStep() const { return m_next; }
    bool IsConnected() const { return m_configured.has_value(); }
    bool InputHigh() const { return m_inputHigh; }

private:
    void Greet(const TriggerConfig& config);
    void SendConfig(const TriggerConfig& config);
    bool Poll();

    IUsbPipe& m_pipe;
    std::optional<TriggerConfig> m_configured; ///< what the box has
    Time m_next{};
    std::optional<Time> m_lastEvent;
    bool m_inputHigh = true;
};

/// Watches the trigger box on a worker. The application has one; it runs from the moment at which
/// the instrument has agreed to the trigger. A missing box is no trouble.
class CTriggerBoxPoller : public QObject {
    Q_OBJECT
public:
    explicit CTriggerBoxPoller(std::unique_ptr<IUsbPipe> pipe = MakeUsbPipe(0x04d8, 0xfe0d))
        : m_pipe(std::move(pipe)) {}
    ~CTriggerBoxPoller() override { Stop(); }

    /// With the stored configuration.
    void Start();
    void Stop();
    bool IsRunning() const { return m_worker.joinable(); }
    void SendConfig(const TriggerConfig& config);

    bool IsConnected() const { return m_connected; }
    bool InputHigh() const { return m_inputHigh; }

signals:
    /// On the GUI thread, and never after Stop.
    void Triggered();

private:
    void Work(const std::stop_token& stop);

    std::unique_ptr<IUsbPipe> m_pipe;
    std::mutex m_lock; ///< for m_config
    std::condition_variable_any m_wake;
    TriggerConfig m_config;
    std::atomic<bool> m_connected = false, m_inputHigh = true;
    std::jthread m_worker;
};

/// The one that the application provides, or null.
CTriggerBoxPoller* TriggerBox();
