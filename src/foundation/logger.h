#pragma once

#include <QString>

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

    void Info(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void Warning(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void Error(const char* format, ...) __attribute__((format(printf, 2, 3)));

private:
    std::mutex m_lock;
    std::vector<std::unique_ptr<LogHandler>> m_handlers;
};

/// The one logger; it swallows everything until it has a handler.
CLogger& Logger();
