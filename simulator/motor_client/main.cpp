#include "simulator/motor_client/stand_in.h"

#include <QCoreApplication>

#include <cstdio>

/// MotionAgent: a motor-control client for the simulated instrument. Pelvista starts it, in the
/// folder of the mailslots. MOTOR_CLIENT_RECORD may name a file for what it is told, and
/// MOTOR_CLIENT_PACE say how many times faster than that it is to drive.
int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    const QStringList words = QCoreApplication::arguments();
    const auto value = [&](const char* option) {
        return words.contains(option) ? words.value(words.indexOf(option) + 1) : QString();
    };
    MotorStandIn client(
        {.Instrument = QHostAddress(value("-ip")),
         .ProgramSlot = QFile::encodeName(value("-ipcc")),
         .OwnSlot = QFile::encodeName(value("-ipcs")),
         .Record = qEnvironmentVariable("MOTOR_CLIENT_RECORD"),
         .Pace = double(std::max(qEnvironmentVariableIntValue("MOTOR_CLIENT_PACE"), 1))});
    if (value("-ipcs").isEmpty() || !client.Start()) {
        std::fputs("Usage: MotionAgent -ip ADDRESS -ipcc MAILSLOT -ipcs MAILSLOT -hide 0\n",
                   stderr);
        return 1;
    }
    return QCoreApplication::exec();
}
