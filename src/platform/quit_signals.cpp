#include "platform/quit_signals.h"

#include <QSocketNotifier>

#include <cerrno>
#include <csignal>
#include <sys/eventfd.h>
#include <unistd.h>

static constexpr int signalNumbers[] = {SIGTERM, SIGINT, SIGHUP};

/// All that a signal handler can reach. It wakes the event loop, which does the rest.
static volatile std::sig_atomic_t wakeUp = -1;

static void OnQuitSignal(int) {
    const int error = errno;
    const uint64_t one = 1;
    [[maybe_unused]] const auto written = write(wakeUp, &one, sizeof(one));
    errno = error;
}

QuitSignals::QuitSignals(std::function<void()> onSignal) {
    wakeUp = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    m_notifier = std::make_unique<QSocketNotifier>(wakeUp, QSocketNotifier::Read);
    QObject::connect(m_notifier.get(), &QSocketNotifier::activated, [onSignal] {
        uint64_t count;
        if (read(wakeUp, &count, sizeof(count)) == sizeof(count))
            onSignal();
    });
    for (const int number : signalNumbers)
        if (std::signal(number, OnQuitSignal) == SIG_IGN)
            std::signal(number, SIG_IGN); // whoever has started the program wants that
}

QuitSignals::~QuitSignals() {
    for (const int number : signalNumbers)
        std::signal(number, SIG_DFL);
    m_notifier.reset();
    close(wakeUp);
}
