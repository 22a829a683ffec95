#include "link/instrument_connection.h"
#include "simulator/running_simulator.h"
#include "support/wait_until.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <QProcess>

#include <gtest/gtest.h>

namespace {

/// The desktop's service: writes down what it is told, and answers when the test does.
class Desktop : public QDBusVirtualObject {
public:
    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection&) override {
        Heard += message;
        return true;
    }
    bool Hears(const QString& order) {
        return WaitUntil([&] { return !Heard.empty(); }) && Heard.last().member() == order;
    }

    QList<QDBusMessage> Heard;
};

TEST(KeepAwake, IsAskedOfTheDesktopWhileAnInstrumentIsConnected) {
    const QString address = qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS");
    QProcess bus;
    bus.start("dbus-daemon", {"--session", "--nofork", "--print-address", "--address=" + address});
    bus.waitForReadyRead();
    if (!QDBusConnection::sessionBus().isConnected()) // it is looked for only once
        GTEST_SKIP() << "needs dbus-daemon, and to be the first test of its process";
    Desktop desktop;
    QDBusConnection side = QDBusConnection::connectToBus(address, "desktop");
    ASSERT_TRUE(side.registerVirtualObject("/org/freedesktop/ScreenSaver", &desktop));
    ASSERT_TRUE(side.registerService("org.freedesktop.ScreenSaver"));

    CInstrumentConnection connection;
    for (const bool answersInTime : {true, false}) {
        auto simulator = std::make_unique<RunningSimulator>();
        connection.Connect(simulator->Address());
        ASSERT_TRUE(desktop.Hears("Inhibit"));
        const QDBusMessage answer = desktop.Heard.takeLast().createReply(7u);
        if (answersInTime) {
            side.send(answer);
            simulator.reset();
        } else {
            connection.Disconnect();
            side.send(answer);
        }
        ASSERT_TRUE(desktop.Hears("UnInhibit"));
        EXPECT_EQ(desktop.Heard.takeLast().arguments(), QVariantList{7u});
    }
    bus.kill();
    bus.waitForFinished();
}

} // namespace
