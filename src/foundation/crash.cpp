#include "foundation/crash.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <climits>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <exception>
#include <execinfo.h>
#include <fcntl.h>
#include <string_view>
#include <typeinfo>
#include <unistd.h>

namespace {

/// A report that the operator hasn't been asked about carries this behind its name.
constexpr char PendingSuffix[] = ".pending";
/// A fault can leave locks behind on which the backtrace waits for ever.
constexpr unsigned SecondsForReport = 5;

/// Text in a buffer of fixed size: a fault handler may neither allocate nor lock.
class FixedText {
public:
    FixedText& operator<<(std::string_view text) {
        const size_t length = std::min(text.size(), sizeof(m_text) - 1 - m_length);
        std::memcpy(m_text + m_length, text.data(), length);
        m_length += length;
        m_text[m_length] = 0;
        return *this;
    }
    FixedText& Number(uint64_t number, int digits, unsigned base = 10) {
        char text[20];
        char* first = std::end(text);
        for (; digits > 0 || number > 0; --digits, number /= base)
            *--first = "0123456789abcdef"[number % base];
        return *this << std::string_view(first, size_t(std::end(text) - first));
    }
    const char* Data() const { return m_text; }
    void WriteTo(int file) const {
        [[maybe_unused]] const auto written = write(file, m_text, m_length);
    }

private:
    char m_text[PATH_MAX] = {};
    size_t m_length = 0;
};

/// What the fault handler needs, prepared while the program is well.
struct {
    FixedText folder; ///< with a separator at its end; empty for no file
    FixedText revision;
    FixedText program;
    std::chrono::seconds utcOffset{};
    std::atomic<void (*)()> lastAct = nullptr;
} prepared;

FixedText& operator<<(FixedText& text, const std::chrono::sys_seconds& time) {
    const auto day = std::chrono::floor<std::chrono::days>(time);
    const std::chrono::year_month_day date(day);
    const std::chrono::hh_mm_ss clock(time - day);
    text.Number(uint64_t(int(date.year())), 4);
    text.Number(unsigned(date.month()), 2).Number(unsigned(date.day()), 2);
    text.Number(uint64_t(clock.hours().count()), 2);
    return text.Number(uint64_t(clock.minutes().count()), 2)
        .Number(uint64_t(clock.seconds().count()), 2);
}

void WriteReport(int file, const FixedText& reason) {
    prepared.program.WriteTo(file);
    reason.WriteTo(file);
    void* frames[100];
    backtrace_symbols_fd(frames, backtrace(frames, int(std::size(frames))), file);
}

/// Uses only what a signal handler may. The time is computed by hand, because the library's
/// conversion takes a lock.
void WriteCrashDump(const FixedText& reason) {
    WriteReport(STDERR_FILENO, reason);
    if (!*prepared.folder.Data())
        return;
    FixedText path = prepared.folder;
    path << std::chrono::sys_seconds(std::chrono::seconds(time(nullptr)) + prepared.utcOffset)
         << ".dmp" << PendingSuffix;
    const int file = open(path.Data(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (file >= 0)
        WriteReport(file, reason);
}

[[noreturn]] void EndWithReport(const FixedText& reason) {
    static std::atomic<pid_t> reportingThread = 0;
    pid_t before = 0;
    if (!reportingThread.compare_exchange_strong(before, gettid())) {
        if (before == gettid()) // the report itself failed
            _exit(1);
        while (true) // the other thread ends the process
            pause();
    }
    std::signal(SIGALRM, [](int) { _exit(1); });
    alarm(SecondsForReport);
    if (const auto act = prepared.lastAct.load())
        act();
    WriteCrashDump(reason);
    _exit(1);
}

void OnFaultSignal(int number, siginfo_t* info, void*) {
    FixedText reason;
    reason << sigdescr_np(number);
    if (number != SIGABRT) {
        reason << " at address 0x";
        reason.Number(reinterpret_cast<uintptr_t>(info->si_addr), 1, 16);
    }
    EndWithReport(reason << "\n\n");
}

[[noreturn]] void OnTerminate() {
    FixedText reason;
    reason << "Uncaught exception";
    try {
        if (const auto exception = std::current_exception())
            std::rethrow_exception(exception);
    } catch (const std::exception& exception) {
        reason << " " << typeid(exception).name() << ": " << exception.what();
    } catch (...) {
    }
    EndWithReport(reason << "\n\n");
}

QStringList PendingReports(const QString& folder) {
    return QDir(folder).entryList({QLatin1String("*.dmp") + QLatin1String(PendingSuffix)},
                                  QDir::Files);
}

} // namespace

void NameBuildInCrashReports(const char* revision) {
    prepared.revision << " (" << revision << ")";
}

void SetLastAct(void (*act)()) {
    prepared.lastAct = act;
}

void InstallCrashHandlers(const QString& dumpFolder) {
    if (!dumpFolder.isEmpty())
        prepared.folder << QFile::encodeName(dumpFolder + u'/').toStdString();
    prepared.program << "Pelvista " << QCoreApplication::applicationVersion().toStdString()
                     << prepared.revision.Data() << "\n";
    prepared.utcOffset = std::chrono::seconds(QDateTime::currentDateTime().offsetFromUtc());

    // The first backtrace loads a library, which a fault handler must not do.
    void* frame;
    backtrace(&frame, 1);

    // A stack of its own lets the handler run when the program's stack is full.
    static char stack[1 << 16];
    const stack_t handlerStack{.ss_sp = stack, .ss_flags = 0, .ss_size = sizeof(stack)};
    sigaltstack(&handlerStack, nullptr);
    struct sigaction action {};
    action.sa_sigaction = OnFaultSignal;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    for (const int number : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT})
        sigaction(number, &action, nullptr);
    std::set_terminate(OnTerminate);
}

bool HasPendingCrashReports(const QString& dumpFolder) {
    return !PendingReports(dumpFolder).isEmpty();
}

void SettleCrashReports(const QString& dumpFolder, bool keep) {
    QDir folder(dumpFolder);
    for (const QString& name : PendingReports(dumpFolder)) {
        if (keep)
            folder.rename(name, name.chopped(qsizetype(sizeof(PendingSuffix)) - 1));
        else
            folder.remove(name);
    }
}
