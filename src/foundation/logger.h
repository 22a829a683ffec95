#pragma once

#include <QFile>
#include <QString>

#include <cstdarg>
#include <memory>
#include <mutex>
#include <vector>

/// Takes finished log lines.
class LogHandler {
public:
    virtual ~LogHandler() = default;
    virtual void Write(const QString& line) = 0;
};

/// The program's log. Lines may come from every thread; each handler gets them one at a time.
class CLogger {
public:
    enum Level { LevelInfo, LevelWarning, LevelError };

    void AddHandler(std::unique_ptr<LogHandler> handler);
    void Log(Level level, const QString& text);

    /// Formatted as by QString::asprintf: %s takes UTF-8.
    void Info(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void Warning(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void Error(const char* format, ...) __attribute__((format(printf, 2, 3)));

private:
    void LogFormatted(Level level, const char* format, va_list arguments);

    std::mutex m_lock;
    std::vector<std::unique_ptr<LogHandler>> m_handlers;
};

/// The one logger; it swallows everything until it has a handler.
CLogger& Logger();

/// Shows the lines to whoever started the program from a terminal or a debugger.
class TraceLogHandler : public LogHandler {
public:
    void Write(const QString& line) override;
};

/// Writes to a file of its own, the first of log-1.log, log-2.log, ... that doesn't exist yet. A
/// run without a line leaves no file.
class FileLogHandler : public LogHandler {
public:
    /// Writes nothing when the folder is empty or cannot be written.
    FileLogHandler(const QString& prefix, const QString& folder);
    ~FileLogHandler() override;
    void Write(const QString& line) override;

private:
    QFile m_file;
};
