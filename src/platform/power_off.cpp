#include "platform/power_off.h"

#include <QProcess>

bool SwitchOff() {
    // For a user this goes to the login service, which knows who may.
    return QProcess::execute(QStringLiteral("systemctl"), {QStringLiteral("poweroff")}) == 0;
}
