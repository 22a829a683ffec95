#include "foundation/file_reader.h"
#include "foundation/file_writer.h"
#include "link/instrument_connection.h"
#include "link/instrument_search.h"
#include "link/payload.h"
#include "model/channel/channel_list.h"
#include "platform/paths.h"
#include "platform/settings_store.h"
#include "simulator/running_simulator.h"
#include "support/wait_until.h"

#include <QDir>
#include <QNetworkProxy>
#include <QScopeGuard>
#include <QTcpServer>
#include <QTcpSocket>

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// The active screen: writes down what it hears.
class Screen : public MessageTarget {
public:
    intptr_t OnMessage(const Message& message) override {
        if (message.id != MessageId::AScanData)
            Notices.push_back({message.id, message.code});
        else if (OnRecord)
            OnRecord(**message.Data<const CLinkDataRecord*>());
        return 0;
    }
    bool Heard(MessageId id) const {
        return std::ranges::count(Notices, id, &std::pair<MessageId, int>::first) > 0;
    }

    std::vector<std::pair<MessageId, int>> Notices;
    std::function<void(const CLinkDataRecord&)> OnRecord;
};

class ConnectionTest : public testing::Test {
protected:
    ConnectionTest() {
        m_channels.Allocate(1, ChannelKind::Live);
        m_channels.GetChannel(1)->Active = true;
        m_connection.SetActiveScreen(&m_screen);
        QObject::connect(&m_connection, &CInstrumentConnection::ConnectionLost,
                         [this](const QString& text) { m_losses += text; });
    }
    ~ConnectionTest() override { CurrentInstrument() = {}; }
    /// True when the instrument has greeted; before that it takes no orders about the connection.
    bool WaitForGreeting() {
        return WaitUntil([&] { return m_screen.Heard(MessageId::IeAvailable); });
    }
    bool Connect(const QString& address) {
        m_screen.Notices.clear();
        m_connection.Connect(address);
        return WaitForGreeting();
    }

    ChannelsSettingsManager m_channels;
    Provide<ChannelsSettingsManager> m_provideChannels{m_channels};
    Screen m_screen;
    CInstrumentConnection m_connection;
    QStringList m_losses;
};

TEST_F(ConnectionTest, AHundredThousandRecordsReachASlowScreenInOrder) {
    constexpr int count = 64 * 1563, marker = 2000;
    RunningSimulator simulator({.Generation = 1});
    ASSERT_EQ(simulator.Error, "");
    simulator.Order("probe 100"); // 2000 ticks; the flood comes from other places
    int received = 0, wrong = 0;
    m_screen.OnRecord = [&](const CLinkDataRecord& record) {
        const int ticks = record.ticks[0];
        if (ticks == marker)
            return;
        wrong += ticks != 20 * (received % 64) || record.channels[0].scans.size() != 1;
        if (++received % 5000 == 0)
            QThread::msleep(10);
    };
    ASSERT_TRUE(Connect(simulator.Address()));
    simulator.Order("flood " + QString::number(count));
    EXPECT_TRUE(WaitUntil([&] { return received == count; }, 30'000)) << received;
    EXPECT_EQ(wrong, 0);
}

TEST_F(ConnectionTest, HasOneRequestOutstandingAfterAStream) {
    QTcpServer server;
    ASSERT_TRUE(server.listen(OwnAddress(4), CInstrumentLink::Port));
    m_connection.Connect(OwnAddress(4).toString());
    ASSERT_TRUE(
        WaitUntil([&] { return server.hasPendingConnections() && m_connection.IsConnected(); }));
    QTcpSocket& instrument = *server.nextPendingConnection();
    CInstrumentLink& link = m_connection.Link();

    // Sends records and a notice behind them. Gives the requests that came until all was handled.
    const auto requestsAfter = [&](int records) {
        m_screen.Notices.clear();
        instrument.write(MakePayload(int32_t(4096), int32_t(0)).repeated(records) +
                         MakePayload(int32_t(8200), int32_t(0)));
        EXPECT_TRUE(WaitUntil([&] { return m_screen.Heard(MessageId::EncodersZeroed); }));
        link.RequestEncoderList();
        QByteArray heard;
        EXPECT_TRUE(WaitUntil([&] {
            return (heard += instrument.readAll()).endsWith(MakePayload(int32_t(4104), int32_t(0)));
        }));
        return heard.count(MakePayload(int32_t(4101), int32_t(0)));
    };
    link.SetDataStreaming(true);
    requestsAfter(0);
    EXPECT_EQ(requestsAfter(5), 0);

    // The screen closes while a hundred wait.
    struct Closing : MessageTarget {
        intptr_t OnMessage(const Message&) override {
            InstrumentLink().SetDataStreaming(false);
            InstrumentConnection()->SetActiveScreen(Next);
            return 0;
        }
        TargetRef Next;
    } closing;
    closing.Next = &m_screen;
    m_connection.SetActiveScreen(&closing);
    instrument.write(MakePayload(int32_t(8198), int32_t(0)));
    EXPECT_EQ(requestsAfter(100), 1);
    EXPECT_EQ(requestsAfter(100), 1) << "these were still on their way";
    EXPECT_EQ(requestsAfter(1), 1);
}

TEST_F(ConnectionTest, CanBeClosedWhileAScreenHasTheRecord) {
    for (const int16_t generation : {1, 2}) {
        RunningSimulator simulator({.Generation = generation});
        CurrentInstrument().HardwareGeneration = generation;
        int records = 0;
        m_screen.OnRecord = [&](const CLinkDataRecord& record) {
            m_connection.Disconnect();
            EXPECT_GT(record.channels.at(0).scans.at(0)->GetSamples().size(), 0u);
            ++records;
        };
        ASSERT_TRUE(Connect(simulator.Address()));
        simulator.Order("flood 640");
        ASSERT_TRUE(WaitUntil([&] { return records > 0; }));
        EXPECT_FALSE(WaitUntil([&] { return records > 1; }, 50));
        EXPECT_THAT(m_losses, IsEmpty());
    }
}

TEST_F(ConnectionTest, RepeatsAttemptsButNotALostConnection) {
    CSimulatedInstrument::Options options{.Address = OwnAddress(1)};
    m_connection.Connect(options.Address.toString());
    EXPECT_FALSE(WaitUntil([&] { return m_connection.IsConnected(); }, 100));
    RunningSimulator simulator(options);
    ASSERT_TRUE(WaitForGreeting());

    simulator.Order("lose");
    ASSERT_TRUE(WaitUntil([&] { return !m_losses.empty(); }));
    EXPECT_THAT(m_losses[0].toStdString(), testing::HasSubstr("(Socket Last Error: "));
    EXPECT_FALSE(WaitUntil([&] { return m_connection.IsConnected(); }, 1200));

    // The operator connects again, and then to another instrument.
    ASSERT_TRUE(Connect(simulator.Address()));
    RunningSimulator other({.Address = OwnAddress(2)});
    other.Order("probe 77");
    float position = 0;
    m_screen.OnRecord = [&](const CLinkDataRecord& record) { position = record.positions[0]; };
    m_connection.Connect(other.Address());
    EncoderList().Add("Default", 0.05f);
    EncoderList().AssignToAxis("Default", 1);
    CurrentInstrument().HardwareGeneration = 2;
    EXPECT_TRUE(WaitUntil([&] { return position == 77; })) << position;
    EXPECT_EQ(m_losses.size(), 1);
}

TEST_F(ConnectionTest, SurvivesADamagedStream) {
    int records = 0;
    m_screen.OnRecord = [&](const CLinkDataRecord&) { ++records; };
    for (const int16_t generation : {1, 2}) {
        RunningSimulator simulator({.Generation = generation});
        CurrentInstrument().HardwareGeneration = generation;
        for (const char* damage : {"message", "count"}) {
            ASSERT_TRUE(Connect(simulator.Address()));
            simulator.Order(QString("damage ") + damage);
            records = 0;
            EXPECT_TRUE(WaitUntil([&] { return records > 5; })) << damage;
            EXPECT_THAT(m_losses, IsEmpty());
        }
        for (const char* damage : {"frame", "length"}) {
            ASSERT_TRUE(Connect(simulator.Address()));
            simulator.Order(QString("damage ") + damage);
            EXPECT_TRUE(WaitUntil([&] { return m_losses.size() == 1; })) << damage;
            m_losses.clear();
        }
    }
}

TEST_F(ConnectionTest, PassesNoticesOnToTheScreen) {
    RunningSimulator simulator;
    ASSERT_TRUE(Connect(simulator.Address()));
    struct Case {
        const char* Sent;
        MessageId Id;
        int Code;
    };
    const std::vector<Case> cases = {{"4097 05", MessageId::CalibrationRefused, 5},
                                     {"4102 01", MessageId::InstrumentWarning, 1},
                                     {"4104", MessageId::PRFReleased, 0},
                                     {"4105 00", MessageId::IeAvailable, 0},
                                     {"4112", MessageId::RateAcknowledged, 0},
                                     {"8194", MessageId::InstrumentReady, 0},
                                     {"8196 02010000", MessageId::Alarm, 258},
                                     {"8197 07000000", MessageId::MotorStep, 7},
                                     {"8199 01000000", MessageId::MotorController, 1},
                                     {"8208 0000000000002940", MessageId::MotorZPosition, 0},
                                     {"8209", MessageId::DefaultEncoders, 0}};
    for (const Case& c : cases) {
        m_screen.Notices.clear();
        // Messages that are too short or unknown are swallowed.
        simulator.Order("send 8196 0201");
        simulator.Order("send 4103 01");
        simulator.Order("send 8208 00");
        simulator.Order(QString("send ") + c.Sent);
        ASSERT_TRUE(WaitUntil([&] { return !m_screen.Notices.empty(); })) << c.Sent;
        EXPECT_THAT(m_screen.Notices, ElementsAre(std::pair(c.Id, c.Code))) << c.Sent;
    }
    EXPECT_FALSE(CurrentInstrument().IEAvailable);
    EXPECT_EQ(CurrentInstrument().MotorZ, 12.5);

    simulator.Order("send 4100 2C01");
    EXPECT_TRUE(WaitUntil([&] { return GetActivePulrec().GetParamInt(Param::PRF) == 300; }));
}

TEST_F(ConnectionTest, APulserAlarmIsDealtWithByTheScreenOrElseHere) {
    struct PulsingScreen : MessageTarget {
        intptr_t OnMessage(const Message& message) override {
            if (message.id != MessageId::Alarm)
                return false;
            On = message.code != 0;
            Alarms += On;
            return true;
        }
        bool On = false;
        int Alarms = 0;
    } screen, next;
    int told = 0;
    QObject::connect(&m_connection, &CInstrumentConnection::PulserReset, [&] { ++told; });
    RunningSimulator simulator;
    ASSERT_TRUE(Connect(simulator.Address()));
    const auto pulseRateIs = [&](int rate) {
        return WaitUntil([&] { return simulator.Channel().At(ChannelSetup::PRF) == float(rate); });
    };
    const auto useFastPulses = [&] {
        GetActivePulrec().ChangeParamValue(Param::PRF, 500);
        return pulseRateIs(500);
    };
    const auto endAlarm = [&](const PulsingScreen& hearing) {
        simulator.Order("alarm 0");
        return WaitUntil([&] { return !hearing.On; });
    };

    ASSERT_TRUE(useFastPulses());
    m_connection.SetActiveScreen(&screen);
    simulator.Order("alarm 1");
    ASSERT_TRUE(WaitUntil([&] { return screen.Alarms == 1; }));
    ASSERT_TRUE(endAlarm(screen));

    // In a menu there is no such screen, and on a set-up page one that takes no notice.
    for (const TargetRef& other : {TargetRef(), TargetRef(&m_screen)}) {
        ASSERT_TRUE(useFastPulses());
        m_connection.SetActiveScreen(other);
        told = 0;
        simulator.Order("alarm 1");
        EXPECT_TRUE(pulseRateIs(200));
        // The next screen has settings of its own.
        m_connection.SetActiveScreen(&next);
        EXPECT_TRUE(WaitUntil([&] { return next.Alarms == 1; }));
        m_connection.SetActiveScreen(&next);
        EXPECT_FALSE(WaitUntil([&] { return next.Alarms == 2; }, 50)) << "it knows";
        EXPECT_EQ(told, 1);
        ASSERT_TRUE(endAlarm(next));
        next.Alarms = 0;
    }
    EXPECT_EQ(screen.Alarms, 1);
}

/// Like a live scan behind a recorded one.
TEST_F(ConnectionTest, AScreenThatWasAwayHearsThatItsAlarmHasEnded) {
    struct PulsingScreen : MessageTarget {
        intptr_t OnMessage(const Message& message) override {
            if (message.id == MessageId::Alarm)
                Alarm = message.code;
            return message.id == MessageId::Alarm;
        }
        int Alarm = 0;
    } live;
    RunningSimulator simulator;
    ASSERT_TRUE(Connect(simulator.Address()));
    m_connection.SetActiveScreen(&live);
    simulator.Order("alarm 1");
    ASSERT_TRUE(WaitUntil([&] { return live.Alarm == 1; }));
    m_connection.SetActiveScreen(&m_screen);
    m_screen.Notices.clear();
    simulator.Order("alarm 0");
    simulator.Order("send 8200");
    ASSERT_TRUE(WaitUntil([&] { return m_screen.Heard(MessageId::EncodersZeroed); }));
    m_connection.SetActiveScreen(&live);
    EXPECT_TRUE(WaitUntil([&] { return live.Alarm == 0; }));
}

TEST_F(ConnectionTest, ThePulseRateOfTheInstrumentIsNotSentBack) {
    // What the screen changes because of it does go out.
    class Follower : public MessageTarget {
        intptr_t OnMessage(const Message& message) override {
            if (message.id == MessageId::ParamValue)
                GetActivePulrec().At(Param::Gain).ForceValue(42);
            return 0;
        }
    } follower;
    QTcpServer instrument;
    ASSERT_TRUE(instrument.listen(OwnAddress(6), CInstrumentLink::Port));
    m_connection.Connect(OwnAddress(6).toString());
    ASSERT_TRUE(WaitUntil(
        [&] { return m_connection.IsConnected() && instrument.hasPendingConnections(); }));
    QTcpSocket* peer = instrument.nextPendingConnection();
    GetActivePulrec().At(Param::PRF).SetNotifyWindow(&follower);
    const auto sent = [](Param param, float value) {
        return MakePayload(int32_t(4096), int32_t(16), int64_t(1), int32_t(param), value);
    };
    QByteArray received;
    ASSERT_TRUE(
        WaitUntil([&] { return (received += peer->readAll()).endsWith(sent(Param::PRF, 500)); }));
    received.clear();
    peer->write(MakePayload(int32_t(4100), int32_t(2), int16_t(300)));
    ASSERT_TRUE(WaitUntil([&] { return GetActivePulrec().GetParamInt(Param::PRF) == 300; }));
    GetActivePulrec().At(Param::PRF).ForceValue(400);
    ASSERT_TRUE(
        WaitUntil([&] { return (received += peer->readAll()).endsWith(sent(Param::PRF, 400)); }));
    EXPECT_TRUE(received.contains(sent(Param::Gain, 42)));
    EXPECT_FALSE(received.contains(sent(Param::PRF, 300)));
}

TEST_F(ConnectionTest, ACalibrationGoesOutAsSoonAsItsFileIsThere) {
    RunningSimulator simulator;
    ASSERT_TRUE(Connect(simulator.Address()));
    const QDir folder(Paths::ApplicationData());
    m_connection.CalibrationFiles().SendCalibrationToInstrument(CalibrationKind::LineScan,
                                                                CalibrationFile::BScan);
    EXPECT_TRUE(WaitUntil([&] { return m_screen.Heard(MessageId::InstrumentReady); }));
    EXPECT_FALSE(folder.exists("calib015.dat"));

    // One that nobody waits for is kept until it is needed, also without a connection.
    simulator.Order("send 4098 10ABCD");
    ASSERT_TRUE(WaitUntil([&] { return folder.exists("calib016.dat"); }));
    m_connection.Disconnect();
    m_connection.CalibrationFiles().SendCalibrationToInstrument(CalibrationKind::AScans,
                                                                CalibrationFile::Abi);
    EXPECT_TRUE(folder.exists("calib016.dat"));
    ASSERT_TRUE(Connect(simulator.Address()));
    m_screen.Notices.clear();
    m_connection.CalibrationFiles().SendCalibrationToInstrument(CalibrationKind::None,
                                                                CalibrationFile::Abi);
    EXPECT_TRUE(folder.exists("calib016.dat")) << "nothing was sent";
    m_connection.CalibrationFiles().SendCalibrationToInstrument(CalibrationKind::AScans,
                                                                CalibrationFile::Abi);
    EXPECT_FALSE(folder.exists("calib016.dat"));
    EXPECT_TRUE(WaitUntil([&] { return m_screen.Heard(MessageId::InstrumentReady); }));
}

TEST_F(ConnectionTest, CalibrationsThatNobodyAskedForCannotFillTheDisk) {
    SettingsStore settings(QString{});
    const Provide<SettingsStore> provided(settings);
    RunningSimulator simulator;
    ASSERT_TRUE(Connect(simulator.Address()));
    const std::vector<std::byte> large(30'000'000);
    for (int number = 100; number < 104; ++number)
        m_connection.CalibrationFiles().SaveCalibrationFile(CalibrationFile(number), large);
    int64_t kept = 0;
    for (const QFileInfo& file : QDir(Paths::ApplicationData()).entryInfoList({"calib*"}))
        kept += file.size();
    EXPECT_LE(kept, 64 << 20);
    m_screen.Notices.clear();
    m_connection.CalibrationFiles().SendCalibrationToInstrument(CalibrationKind::LineScan,
                                                                CalibrationFile::BScan);
    EXPECT_TRUE(WaitUntil([&] { return m_screen.Heard(MessageId::InstrumentReady); }));
    CCalibrationFiles::KeepOnlyFilesOf("another");
}

TEST_F(ConnectionTest, TheEncoderListFollowsTheCommands) {
    RunningSimulator simulator;
    ASSERT_TRUE(Connect(simulator.Address()));
    CInstrumentLink& link = InstrumentLink();
    link.SendEncoderAdd("Crawler", 0.2f);
    link.SendEncoderRename("Wheel", "Old wheel");
    link.SendEncoderCalibration("Old wheel", 0.3f);
    link.SendEncoderDelete("Default");
    link.SendEncoderAdd("", 1);
    link.RequestEncoderList();
    ASSERT_TRUE(WaitUntil([&] { return m_screen.Heard(MessageId::EncoderList); }));
    ASSERT_EQ(EncoderList().GetEncoders().size(), 2u);
    EXPECT_EQ(EncoderList().GetEncoders()[0].name, "Old wheel");
    EXPECT_EQ(EncoderList().GetEncoders()[0].scale, 0.3f);
    EXPECT_EQ(EncoderList().GetEncoders()[1].name, "Crawler");
}

TEST_F(ConnectionTest, GoesPastTheProxyOfTheOffice) {
    RunningSimulator simulator;
    QNetworkProxy::setApplicationProxy({QNetworkProxy::Socks5Proxy, "127.0.0.1", 9});
    const auto restore =
        qScopeGuard([] { QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy); });
    CInstrumentSearch search;
    bool found = false;
    QObject::connect(&search, &CInstrumentSearch::InstrumentFound, [&] { found = true; });
    search.SendDiscoveryRequest(QHostAddress(simulator.Address()));
    EXPECT_TRUE(WaitUntil([&] { return found; }));
    EXPECT_TRUE(Connect(simulator.Address()));
}

TEST_F(ConnectionTest, FindsTheInstrumentThatWasAskedFor) {
    RunningSimulator simulator({.Name = "Alpha", .Generation = 2, .HardwareType = 9});
    CInstrumentSearch search;
    std::optional<DiscoveryReply> found;
    QObject::connect(&search, &CInstrumentSearch::InstrumentFound,
                     [&](const DiscoveryReply& reply, const QHostAddress& address) {
                         EXPECT_EQ(address.toString(), simulator.Address());
                         found = reply;
                     });
    search.SendDiscoveryRequest(QHostAddress(simulator.Address()));
    ASSERT_TRUE(WaitUntil([&] { return found.has_value(); }));
    EXPECT_EQ(found->Name, "Alpha");
    ApplyInstrumentInfo(*found);
    EXPECT_EQ(CurrentInstrument().HardwareGeneration, 2);
    EXPECT_TRUE(CurrentInstrument().IsType9());
    EXPECT_EQ(GetActivePulrec().At(Param::PulseWidth).Items().size(), 1992);
}

TEST_F(ConnectionTest, OnlyWhatAnInstrumentMeasuredBearsItsName) {
    const auto connectTo = [](const QString& name) {
        DiscoveryReply reply;
        reply.ModuleName = name;
        ApplyInstrumentInfo(reply);
    };
    connectTo("North");
    CPulrec recording;
    recording.CopyFrom(GetActivePulrec());
    connectTo("South");
    EXPECT_EQ(GetActivePulrec().InstrumentName, "South");
    EXPECT_EQ(recording.InstrumentName, "North");

    FileWriter saved;
    recording.WriteRecord(saved, {});
    FileReader file(saved.Bytes());
    CPulrec opened;
    ASSERT_EQ(opened.ReadRecord(file, {}), ResultCode::Ok);
    EXPECT_EQ(opened.InstrumentName, "") << "a file does not say who made it";
}

} // namespace
