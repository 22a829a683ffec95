// How fast records come from an instrument's socket to whoever handles them, as A-scans, compared
// with reading the same bytes from a socket and dropping them.

#include "aims.h"
#include "flood.h"
#include "link/instrument_connection.h"
#include "model/channel/channel_list.h"
#include "support/wait_until.h"

#include <QElapsedTimer>

#include <cstring>
#include <poll.h>
#include <sys/socket.h>

namespace {

constexpr int Messages = 64 * 100;

class Receiver : public MessageTarget {
public:
    intptr_t OnMessage(const Message& message) override {
        if (message.id == MessageId::AScanData) {
            HasHeard = true;
            const CLinkDataRecord& record = **message.Data<const CLinkDataRecord*>();
            Count += record.channels[0].scans.size() == ScansPerMessage;
        }
        return 0;
    }
    bool HasHeard = false;
    int Count = 0;
};

void Receive(benchmark::State& state) {
    ChannelsSettingsManager channels;
    const Provide<ChannelsSettingsManager> provideChannels(channels);
    channels.Allocate(1, ChannelKind::Live);
    channels.GetChannel(1)->Active = true;
    CurrentInstrument().HardwareGeneration = 2;

    RunningSimulator source({.Generation = 2});
    Receiver receiver;
    CInstrumentConnection connection;
    connection.SetActiveScreen(&receiver);
    connection.Connect(source.Address());
    if (!WaitUntil([&] { return connection.IsConnected(); }))
        std::abort();
    channels.GetChannelSettings(1)->SendAllParams();
    connection.Link().SetDataStreaming(true);
    if (!WaitUntil([&] { return receiver.HasHeard; }))
        std::abort();
    TimeFloods(state, source, Messages, receiver.Count);
}

void Drop(benchmark::State& state) {
    RunningSimulator source({.Generation = 2});
    QTcpSocket socket;
    socket.connectToHost(source.Address(), CInstrumentLink::Port);
    socket.waitForConnected();
    socket.waitForReadyRead(); // the greeting
    socket.readAll();
    const int descriptor = int(socket.socketDescriptor());
    std::vector<char> buffer(256 << 10);
    const auto read = [&](int flags) {
        pollfd waiting{descriptor, POLLIN, 0};
        poll(&waiting, 1, -1);
        const int64_t count = recv(descriptor, buffer.data(), buffer.size(), flags);
        if (count <= 0)
            std::abort();
        return count;
    };
    for (auto _ : state) {
        source.Order("flood " + QString::number(Messages));
        QElapsedTimer time;
        time.start();
        read(MSG_PEEK);
        int32_t length = 0; // all records are of one size
        std::memcpy(&length, buffer.data() + 4, sizeof(length));
        for (int64_t left = Messages * (length + int64_t(8)); left > 0;)
            left -= read(0);
        state.SetIterationTime(double(time.nsecsElapsed()) / 1e9);
    }
}

BENCHMARK(Receive)->UseManualTime()->Unit(benchmark::kMillisecond)->Repetitions(5);
BENCHMARK(Drop)->UseManualTime()->Unit(benchmark::kMillisecond)->Repetitions(5);

} // namespace

void Measure() {
    RunWithRatios({{"records handled, against bytes dropped", "Receive", "Drop", 3}});
}
