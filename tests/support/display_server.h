#pragma once

#include <QProcess>
#include <QStandardPaths>

#include <gtest/gtest.h>

/// A display server for programs that are to lose it.
class DisplayServer {
public:
    static bool IsInstalled() { return !QStandardPaths::findExecutable("Xvfb").isEmpty(); }

    DisplayServer() {
        m_process.start("Xvfb", {"-displayfd", "1", "-nolisten", "tcp"});
        EXPECT_TRUE(m_process.waitForReadyRead());
        m_display = ':' + m_process.readLine().trimmed();
    }
    ~DisplayServer() { End(); }
    void End() {
        m_process.kill();
        m_process.waitForFinished();
    }
    /// For a program that uses it.
    QProcessEnvironment Environment() const {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QT_QPA_PLATFORM", "xcb");
        environment.insert("DISPLAY", m_display);
        return environment;
    }

private:
    QProcess m_process;
    QByteArray m_display;
};
