#pragma once

#include <memory>

class QSocketNotifier;

/// Makes SIGTERM and SIGINT end the event loop in order, as if the operator had left the program.
/// Lives as long as the application object does.
class QuitSignals {
public:
    QuitSignals();
    ~QuitSignals();
    QuitSignals(const QuitSignals&) = delete;
    QuitSignals& operator=(const QuitSignals&) = delete;

private:
    std::unique_ptr<QSocketNotifier> m_notifier;
};
