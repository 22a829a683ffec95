#pragma once

#include <functional>
#include <memory>

class QSocketNotifier;

/// Turns SIGTERM and SIGINT into a call from the event loop, so that the program can end in order.
/// Lives no longer than the application object does.
class QuitSignals {
public:
    explicit QuitSignals(std::function<void()> onSignal);
    ~QuitSignals();
    QuitSignals(const QuitSignals&) = delete;
    QuitSignals& operator=(const QuitSignals&) = delete;

private:
    std::unique_ptr<QSocketNotifier> m_notifier;
};
