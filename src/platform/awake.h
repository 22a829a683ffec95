#pragma once

#include <QDBusPendingCall>

/// While one lives, the desktop neither locks the screen nor puts the computer to sleep because
/// nobody touches keyboard and mouse. It never waits for the desktop, and needs none.
class KeepAwake {
public:
    KeepAwake();
    ~KeepAwake();
    KeepAwake(const KeepAwake&) = delete;
    KeepAwake& operator=(const KeepAwake&) = delete;

private:
    QDBusPendingCall m_wish; ///< answered with a number, by which it is taken back
};
