#include "foundation/logger.h"

#include <QDateTime>

#include <cerrno>
#include <cstdarg>
#include <cstdio>

void CLogger::AddHandler(std::unique_ptr<LogHandler> handler) {
    const std::scoped_lock lock(m_lock);
    m_handlers.push_back(std::move(handler));
}

void CLogger::Log(Level level, const QString& text) {
    static constexpr const char* levelWords[] = {"[Info] ", "[Warning] ", "[Error] "};
    const std::scoped_lock lock(m_lock);
    if (m_handlers.empty())
        return;
    // The time is taken under the lock, so that the lines of a log are in order.
    const QString line =
        QLatin1String(levelWords[level]) +
        QDateTime::currentDateTime().toString(QStringLiteral("yyyy-MM-dd HH:mm:ss.zzz")) +
        QLatin1String(" - ") + text;
    for (const auto& handler : m_handlers)
        handler->Write(line);
}

void CLogger::LogFormatted(Level level, const char* format, va_list arguments) {
    Log(level, QString::vasprintf(format, arguments));
}

void CLogger::Info(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    LogFormatted(LevelInfo, format, arguments);
    va_end(arguments);
}

void CLogger::Warning(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    LogFormatted(LevelWarning, format, arguments);
    va_end(arguments);
}

void CLogger::Error(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    LogFormatted(LevelError, format, arguments);
    va_end(arguments);
}

CLogger& Logger() {
    static CLogger logger;
    return logger;
}

void TraceLogHandler::Write(const QString& line) {
    const QByteArray bytes = line.toUtf8() + '\n';
    std::fwrite(bytes.data(), 1, size_t(bytes.size()), stderr);
}

FileLogHandler::FileLogHandler(const QString& prefix, const QString& folder) {
    if (folder.isEmpty())
        return;
    // Without a buffer every line is in the file when the program ends in a fault.
    constexpr auto mode = QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered;
    for (int number = 1;; ++number) {
        m_file.setFileName(folder + u'/' + prefix + QString::number(number) +
                           QLatin1String(".log"));
        if (m_file.open(mode))
            return;
        const int error = errno;
        if (!m_file.exists()) {
            std::fprintf(stderr,
                         "FileLogHandler::OpenNewFile - Error 0x%x when trying to open %s\n",
                         unsigned(error), qUtf8Printable(m_file.fileName()));
            return;
        }
    }
}

FileLogHandler::~FileLogHandler() {
    if (m_file.isOpen() && m_file.size() == 0)
        m_file.remove();
}

void FileLogHandler::Write(const QString& line) {
    if (m_file.isOpen())
        m_file.write(line.toUtf8() + '\n');
}
