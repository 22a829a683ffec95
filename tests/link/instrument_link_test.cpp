#include "foundation/current.h"
#include "foundation/external_settings.h"
#include "link/instrument_link.h"
#include "link/instrument_search.h"
#include "simulator/running_simulator.h"
#include "simulator/wire.h"
#include "support/wait_until.h"

#include <QNetworkDatagram>
#include <QTcpServer>
#include <QTcpSocket>

#include <gmock/gmock.h>
#include <thread>

namespace {

using testing::ElementsAre;

class SilentOwner : public ISocketOwner {
    void OnFrame(int32_t, std::span<const std::byte>) override {}
    void OnSocketState(SocketStatus, SocketError) override {}
};

TEST(InstrumentLink, WritesEachCommandAsTheInstrumentReadsIt) {
    QTcpServer instrument;
    ASSERT_TRUE(instrument.listen(OwnAddress(3), CInstrumentLink::Port));
    SilentOwner owner;
    CInstrumentLink link;
    link.SendParamValue(2, 1, 1); // nobody there: not kept for later
    link.SendEncoderMode(1);
    link.OpenInstrumentSocket(owner, OwnAddress(3).toString());

    const std::vector<float> table(400, 0.5f);
    const std::vector<std::byte> zone(13, std::byte(7));
    struct Case {
        std::function<void()> Call;
        std::vector<std::pair<int32_t, Packer>> Frames;
    };
    const auto number = [](int32_t value) { return Packer() << value; };
    const auto channel = [] { return Packer() << int64_t(2); };
    const std::vector<Case> cases = {
        {[&] { link.SendParamValue(2, 14, 3); }, {{4096, channel() << int32_t(14) << 3.0f}}},
        {[&] { link.SendDacTable(2, table); }, {{4099, channel() << table}}},
        {[&] { link.SendGainZoneA(2, zone); }, {{4121, channel() << QByteArray(13, 7)}}},
        {[&] { link.SendCommand4115(); }, {{4115, Packer() << int64_t(3)}}},
        {[&] { link.SendMultiAScanMode(true, 1600); },
         {{4116, Packer() << int64_t(1) << uint8_t(1) << uint16_t(1600)}}},
        {[&] { link.SendCalibrationBlock("abc"); }, {{4097, Packer() << QByteArray("abc")}}},
        {[&] { link.SetDataStreaming(true); }, {{4102, number(1)}, {4101, Packer()}}},
        {[&] { link.SendDataRate(0, true); }, {{4129, number(1) << int32_t(0)}}},
        {[&] {
             CurrentInstrument().HardwareGeneration = 2;
             link.SendDataRate(800, true);
             CurrentInstrument().HardwareGeneration = 0;
         },
         {{4130,
           Packer() << uint8_t(0) << uint16_t(0) << uint16_t(800) << uint16_t(0) << uint8_t(1)}}},
        {[&] { link.SendEncoderAxisMask(1); }, {{4123, number(0) << int32_t(1)}}},
        {[&] { link.SendEncoderSelect("Enc"); },
         {{4123, number(7) << int32_t(1) << QString("Enc")}}},
        {[&] { link.SendEncoderMode(0); }, {{4136, number(0)}}},
        {[&] { link.SendEncoderSelect("Enc"); }, {{4123, number(7) << QString("Enc")}}},
        {[&] { link.SendEncoderRename("Enc", ""); }, {}},
        {[&] {
             link.SetSendBlocked(true);
             link.SendIEGate(5);
             link.SetSendBlocked(false);
         },
         {}},
        {[&] { link.SendIEGate(-1); }, {{4141, number(-1)}}}};
    Packer expected;
    for (const Case& c : cases) {
        c.Call();
        for (const auto& [code, payload] : c.Frames)
            expected << code << int32_t(payload.Bytes.size()) << payload.Bytes;
    }

    ASSERT_TRUE(WaitUntil([&] { return instrument.hasPendingConnections(); }));
    QTcpSocket* peer = instrument.nextPendingConnection();
    QByteArray received;
    WaitUntil([&] { return (received += peer->readAll()).size() >= expected.Bytes.size(); });
    EXPECT_EQ(received.toHex(), expected.Bytes.toHex());
}

TEST(InstrumentLink, SendersOfAnyThreadMeetNoDeletedSocket) {
    QTcpServer instrument;
    ASSERT_TRUE(instrument.listen(OwnAddress(3), CInstrumentLink::Port));
    SilentOwner owner;
    CInstrumentLink link;
    std::atomic<bool> done = false;
    std::vector<std::jthread> senders;
    for (int i = 0; i < 3; ++i)
        senders.emplace_back([&] {
            while (!done)
                link.SendParamValue(2, 1, 2);
        });
    for (int i = 0; i < 100; ++i) {
        link.OpenInstrumentSocket(owner, OwnAddress(3).toString());
        QCoreApplication::processEvents();
        link.CloseInstrumentSocket();
    }
    done = true;
}

TEST(Discovery, RequestsAndRepliesAreReadByteForByte) {
    EXPECT_EQ(MakeDiscoveryRequest(true).toHex(), "ac0d000053f2ffff05000000"
                                                  "4b005a003800780078000000"
                                                  "020000000000010200");
    CZ8M1Settings settings;
    settings.clientFilter = 0x04030201;
    const Provide<CZ8M1Settings> provide(settings);
    EXPECT_EQ(MakeDiscoveryRequest(false).mid(26).toHex(), "01020304000200");
    const auto parse = [](const Packer& reply) {
        return ParseDiscoveryReply(AsBytes(reply.Bytes));
    };
    const auto head = [] { return Packer() << QString("A"); };
    const auto state = [](Packer reply) {
        return reply << int32_t(1) << int16_t(2) << int16_t(3) << int16_t(7);
    };
    const auto brief = parse(state(head()));
    EXPECT_EQ(brief->Name, "A");
    EXPECT_TRUE(brief->Compatible);
    EXPECT_THAT((std::array{int(brief->HardwareGeneration), int(brief->Error), int(brief->Status),
                            int(brief->ChannelCount), int(brief->HardwareType)}),
                ElementsAre(0, 1, 2, 3, 7));
    const auto middle = parse(state(head() << int16_t(2) << int16_t(2) << int32_t(0)));
    EXPECT_EQ(middle->HardwareGeneration, 2);
    EXPECT_FALSE(middle->Compatible);
    EXPECT_EQ(middle->HardwareType, 7);
    EXPECT_EQ(middle->ModuleName, "N/A");
    const auto full = parse(state(head() << int16_t(4) << int16_t(2) << int32_t(1))
                            << QString("Module") << uint8_t(1));
    EXPECT_EQ(full->ModuleName, "Module");
    EXPECT_EQ(full->Protocol, 1);
    EXPECT_FALSE(parse(Packer() << int32_t(0x7FFFFFFF)));
}

TEST(UdpSocket, CutsAndJoinsMessages) {
    QUdpSocket instrument;
    ASSERT_TRUE(instrument.bind(OwnAddress(4), CUDPSocket::InstrumentPort));
    std::vector<std::pair<int32_t, qsizetype>> messages;
    CUDPSocket socket(
        0, [&](const QHostAddress&, uint16_t, int32_t code, std::span<const std::byte> payload) {
            messages.push_back({code, qsizetype(payload.size())});
        });
    socket.QueueMessage(5, AsBytes(QByteArray(10'000, 'x')), OwnAddress(4));
    std::vector<QByteArray> datagrams;
    QNetworkDatagram last;
    ASSERT_TRUE(WaitUntil([&] {
        while (instrument.hasPendingDatagrams()) {
            last = instrument.receiveDatagram();
            datagrams.push_back(last.data());
        }
        return datagrams.size() == 3;
    }));
    EXPECT_EQ(datagrams[2].size(), 1816);

    // Back again, mixed with another sender's, and with some that make no sense.
    QUdpSocket other;
    other.bind(OwnAddress(5), 0);
    const auto send = [&](QUdpSocket& from, const QByteArray& bytes) {
        from.writeDatagram(bytes, QHostAddress::LocalHost, uint16_t(last.senderPort()));
    };
    send(instrument, datagrams[0]);
    send(other, (Packer() << int32_t(6) << int32_t(3) << QByteArray("ab")).Bytes);
    send(instrument, datagrams[1]);
    send(other, "c");
    send(other, (Packer() << int32_t(7) << int32_t(1) << QByteArray("too long")).Bytes);
    send(other, (Packer() << int32_t(7) << int32_t(-1)).Bytes);
    send(other, (Packer() << int32_t(7) << int32_t(0x7FFFFFFF)).Bytes);
    send(instrument, datagrams[2]);
    send(other, (Packer() << int32_t(8) << int32_t(0)).Bytes);
    EXPECT_TRUE(WaitUntil([&] { return messages.size() == 3; }));
    EXPECT_THAT(messages, ElementsAre(std::pair(6, 3), std::pair(5, 10'000), std::pair(8, 0)));
}

} // namespace
