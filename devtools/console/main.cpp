// pelvista-console: talks to an instrument without any window, for work on the link. It finds and
// connects one, sets up a channel, and tells what the channel's gate measures. With the simulated
// instrument it also moves the probe; the instrument's own answers then tell what is true.

#include "link/instrument_connection.h"
#include "link/instrument_search.h"
#include "model/channel/channel_list.h"
#include "simulator/simulated_instrument.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>

#include <cstdio>
#include <iostream>

namespace {

struct Measured {
    Readout Depth, Height;
    float Position = 0;
};

/// The screen of this program: evaluates each A-scan as the windows do.
class Console : public MessageTarget {
public:
    Console() {
        m_channels.Allocate(1, ChannelKind::Live);
        m_channels.GetChannel(1)->Active = true;
        m_connection.SetActiveScreen(this);
    }

    /// False for what is no order; then it lists those that there are.
    bool Obey(const QStringList& words);
    /// An order could not be carried out.
    bool HasFailed() const { return m_failed; }

private:
    CPulrec& Channel() { return *m_channels.GetChannelSettings(1); }
    void Set(Param param, float value) { Channel().ChangeParamValue(param, value); }
    void SetGate(float start, float width, float threshold) {
        Set(Param::aStart, start);
        Set(Param::aWidth, width);
        Set(Param::aThreshold, threshold);
    }

    void SetUpForPlate() {
        Set(Param::USVelocity, 5920);
        Set(Param::Range, 25);
        Set(Param::Gain, 30);
        Set(Param::aSwitch, 1);
        Set(Param::MeasMode, ValueOf(MeasuringMode::Peak));
        SetGate(2.5, 11, 15);
    }

    intptr_t OnMessage(const Message& message) override;
    bool Wait(const std::function<bool()>& condition, int milliseconds = 2000) const;
    void Fail(const QString& why);
    void Find();
    void Connect(const QString& address);
    void MoveProbe(const QString& order);
    void Measure();
    void Survey();

    ChannelsSettingsManager m_channels;
    Provide<ChannelsSettingsManager> m_provideChannels{m_channels};
    CInstrumentSearch m_search;
    CInstrumentConnection m_connection;
    QString m_address = QStringLiteral("127.0.0.1");
    Measured m_measured;
    int m_records = 0;
    bool m_failed = false;
};

constexpr struct {
    const char *Name, *Arguments, *Effect;
} Orders[] = {
    {"find", "", "lists the instruments on the network"},
    {"connect", "[ADDRESS]", "connects one; without an address, the one on this computer"},
    {"range", "MM", "how deep the trace goes"},
    {"gate", "START WIDTH THRESHOLD", "gate A in mm and percent of screen height"},
    {"gain", "DB", ""},
    {"probe", "MM", "moves the simulated probe over its plate"},
    {"measure", "", "depth, height and probe position of the echo in the gate"},
    {"survey", "", "all of this in turn: 6 dB more gain, then along the plate"},
};

intptr_t Console::OnMessage(const Message& message) {
    if (message.id != MessageId::AScanData)
        return 0;
    const CLinkDataRecord& record = **message.Data<const CLinkDataRecord*>();
    if (record.channels.empty() || record.channels[0].scans.empty())
        return 0;
    CPulrec& channel = Channel();
    channel.SetCurrentAScan(*record.channels[0].scans.back());
    CAScan& scan = channel.CurrentAScan();
    channel.ProcessAScan(scan);
    channel.EvaluateGates(scan);
    m_measured = {channel.FormatReadout(scan, ReadoutKind::SoundPathA).value_or(Readout()),
                  channel.FormatReadout(scan, ReadoutKind::HeightA).value_or(Readout()),
                  EncoderList().GetAxis(0)->Position()};
    if (CurrentInstrument().HardwareGeneration < 2)
        m_measured.Position = record.positions.back();
    ++m_records;
    return 0;
}

bool Console::Wait(const std::function<bool()>& condition, int milliseconds) const {
    const QDeadlineTimer deadline(milliseconds);
    while (!condition()) {
        if (deadline.hasExpired())
            return false;
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
        QThread::msleep(1);
    }
    return true;
}

void Console::Fail(const QString& why) {
    std::fprintf(stderr, "%s\n", qUtf8Printable(why));
    m_failed = true;
}

void Console::Find() {
    int found = 0;
    const auto listening = QObject::connect(
        &m_search, &CInstrumentSearch::InstrumentFound,
        [&](const DiscoveryReply& reply, const QHostAddress& address) {
            ++found;
            std::printf("%-16s %s, generation %d, %d channels\n",
                        qUtf8Printable(address.toString()), qUtf8Printable(reply.Name),
                        reply.HardwareGeneration, reply.ChannelCount);
        });
    m_search.SendDiscoveryRequest();
    Wait([] { return false; }, 1000);
    QObject::disconnect(listening);
    if (found == 0)
        return Fail("No instrument answers");
    std::printf("%d found\n", found);
}

void Console::Connect(const QString& address) {
    bool answered = false, compatible = false;
    const auto listening = QObject::connect(&m_search, &CInstrumentSearch::InstrumentFound,
                                            [&](const DiscoveryReply& reply, const QHostAddress&) {
                                                answered = true;
                                                compatible = reply.Compatible;
                                                if (compatible)
                                                    ApplyInstrumentInfo(reply);
                                            });
    m_search.SendDiscoveryRequest(QHostAddress(address));
    Wait([&] { return answered; });
    QObject::disconnect(listening);
    if (!answered)
        return Fail("No instrument answers at " + address);
    if (!compatible)
        return Fail(address + " does not fit this program");
    m_address = address;
    m_connection.Connect(address);
    if (!Wait([&] { return m_connection.IsConnected(); }))
        return Fail(address + " takes no connection");
    SetUpForPlate(); // an instrument that was found gives the parameters its own ranges
    Channel().SendAllParams();
    CInstrumentLink& link = m_connection.Link();
    link.RequestEncoderList();
    Wait([] { return !EncoderList().GetEncoders().empty(); });
    if (!EncoderList().GetEncoders().empty()) {
        const QString encoder = EncoderList().GetEncoders()[0].name;
        EncoderList().AssignToAxis(encoder, 1);
        link.SendEncoderSelect(encoder);
    }
    link.SetDataStreaming(true);
    std::printf("Connected to %s\n", qUtf8Printable(address));
}

/// Orders to the simulated instrument travel beside the link.
void Console::MoveProbe(const QString& order) {
    QUdpSocket socket;
    socket.writeDatagram(order.toUtf8(), QHostAddress(m_address), CSimulatedInstrument::OrderPort);
    if (!socket.waitForReadyRead(1000))
        Fail("No simulated instrument");
}

void Console::Measure() {
    // What was on its way may still be from before the last change.
    const int before = m_records;
    if (!Wait([&] { return m_records > before + 5; }))
        return Fail("No data from the instrument");
    std::printf("probe at %6.1f mm   echo at %6s mm   height %6s   gain %.0f dB\n",
                double(m_measured.Position), qUtf8Printable(m_measured.Depth.Text),
                qUtf8Printable(m_measured.Height.Text),
                double(Channel().GetParamFloat(Param::Gain)));
}

void Console::Survey() {
    MoveProbe("probe 20");
    for (const float gain : {24.0f, 30.0f}) {
        Set(Param::Gain, gain);
        Measure();
    }
    for (int position = 0; position <= 300 && m_connection.IsConnected(); position += 20) {
        MoveProbe("probe " + QString::number(position));
        Measure();
    }
}

bool Console::Obey(const QStringList& words) {
    const QString& order = words[0];
    const auto number = [&](int index) { return words.value(index).toFloat(); };
    if (order == "find")
        Find();
    else if (order == "connect")
        Connect(words.value(1, QStringLiteral("127.0.0.1")));
    else if (order == "range" && words.size() == 2)
        Set(Param::Range, number(1));
    else if (order == "gate" && words.size() == 4)
        SetGate(number(1), number(2), number(3));
    else if (order == "gain" && words.size() == 2)
        Set(Param::Gain, number(1));
    else if (order == "probe" && words.size() == 2)
        MoveProbe(words.join(' '));
    else if (order == "measure")
        Measure();
    else if (order == "survey")
        Survey();
    else {
        for (const auto& [name, arguments, effect] : Orders)
            std::printf("%-8s %-22s %s\n", name, arguments, effect);
        return false;
    }
    return true;
}

} // namespace

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    Console console;
    // Orders come from the command line ("pelvista-console connect survey"), or one in each line.
    for (const QString& order : application.arguments().mid(1))
        if (!console.Obey(order.simplified().split(' ')) || console.HasFailed())
            return 1;
    if (argc > 1)
        return 0;
    for (std::string line; std::getline(std::cin, line) && line != "quit";)
        console.Obey(QString::fromStdString(line).simplified().split(' '));
    return console.HasFailed() ? 1 : 0;
}
