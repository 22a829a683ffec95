#include "simulator/simulated_instrument.h"

#include <QStringList>

// What happens around the instrument, ordered in words.

struct CSimulatedInstrument::OrderInfo {
    /// The words behind the order's name, and what is said to them.
    struct Talk {
        QStringList Words;
        QString Answer = QStringLiteral("ok\n");

        bool On() const { return Words.value(0) == "on"; }
        double Number(int index = 0) const { return Words.value(index).toDouble(); }
    };
    const char* Name;
    const char* Arguments;
    const char* Effect;
    void (*Do)(CSimulatedInstrument& instrument, Talk& talk);
};

QString CSimulatedInstrument::Order(const QString& line) {
    static const OrderInfo orders[] = {
        {"probe", "X [D]", "puts the probe at X mm on the plate, D mm from the microphones",
         [](auto& it, auto& talk) {
             it.m_position = talk.Number();
             it.m_speed = 0;
             if (talk.Words.size() > 1)
                 it.m_distance = talk.Number(1);
         }},
        {"sweep", "SPEED", "moves the probe back and forth, mm/s; 0 stops it",
         [](auto& it, auto& talk) { it.Sweep(talk.Number()); }},
        {"plate", "MM", "takes a plate of this thickness",
         [](auto& it, auto& talk) { it.Reshape(&CSpecimen::Shape::Thickness, talk.Number()); }},
        {"water", "MM", "puts water between probe and plate",
         [](auto& it, auto& talk) { it.Reshape(&CSpecimen::Shape::WaterPath, talk.Number()); }},
        {"encoder", "on|off", "plugs the encoder in or out",
         [](auto& it, auto& talk) { it.m_encoders.Connected = talk.On(); }},
        {"airborne", "on|off", "positioning signal received or lost",
         [](auto& it, auto& talk) { it.m_airborneLost = !talk.On(); }},
        {"alarm", "STATE", "raises an alarm of the pulser; 0 ends it",
         [](auto& it, auto& talk) {
             it.SendMessage(8196, (Packer() << int32_t(talk.Number())).Bytes);
         }},
        {"unlock", "", "releases a locked pulse rate",
         [](auto& it, auto&) {
             for (auto& [number, channel] : it.m_session.Channels)
                 channel.PRFLocked = false;
             it.SendMessage(4104);
         }},
        {"refuse", "on|off", "calibrations are refused",
         [](auto& it, auto& talk) { it.m_refusing = talk.On(); }},
        {"confirm", "on|off", "a new length of the traces is confirmed, not only a gate view",
         [](auto& it, auto& talk) { it.m_confirming = talk.On(); }},
        {"compatible", "on|off", "what the answer to a search says",
         [](auto& it, auto& talk) { it.m_options.Compatible = talk.On(); }},
        {"status", "", "tells the instrument's state",
         [](auto& it, auto& talk) { talk.Answer = it.Status(); }},
        {"commands", "", "tells the last commands that were received",
         [](auto& it, auto& talk) { talk.Answer = it.LastCommands(); }},
        {"send", "CODE [HEX]", "sends any message, for example: send 4100 2C01",
         [](auto& it, auto& talk) {
             it.SendMessage(int(talk.Number()),
                            QByteArray::fromHex(talk.Words.value(1).toLatin1()));
         }},
        {"silence", "on|off", "the instrument neither answers nor sends",
         [](auto& it, auto& talk) { it.m_silent = talk.On(); }},
        {"slow", "BYTES", "lets through so many bytes a second; 0 is a good network again",
         [](auto& it, auto& talk) {
             it.m_bytesPerSecond = int(talk.Number());
             it.m_slowTimer.start(10);
         }},
        {"lose", "", "cuts the connection",
         [](auto& it, auto&) {
             if (it.m_client)
                 it.m_client->abort();
         }},
        {"damage", "frame|message|length|count",
         "half a frame and the end; a data message cut short; impossible lengths",
         [](auto& it, auto& talk) { it.SendDamaged(talk.Words.value(0)); }},
        {"flood", "MESSAGES", "sends prepared data messages as fast as they are taken",
         [](auto& it, auto& talk) { it.StartFlood(int(talk.Number())); }},
    };

    OrderInfo::Talk talk{line.simplified().split(' ')};
    const QString name = talk.Words.takeFirst();
    QString help;
    for (const OrderInfo& order : orders) {
        if (name == order.Name) {
            order.Do(*this, talk);
            return talk.Answer;
        }
        help += QString::asprintf("%-10s %-27s %s\n", order.Name, order.Arguments, order.Effect);
    }
    return help;
}

void CSimulatedInstrument::Reshape(double CSpecimen::Shape::*measure, double millimetres) {
    m_options.Plate.*measure = std::max(millimetres, 0.0);
    m_specimen = CSpecimen(m_options.Plate, m_options.Seed);
}

QString CSimulatedInstrument::Status() const {
    const auto yes = [](bool on) { return on ? "yes" : "no"; };
    QString text = QString::asprintf("connected: %s\nturbo: %s\nzero calibrations: %d\n",
                                     yes(IsConnected()), yes(m_turbo), m_zeroCalibrations);
    for (const int number : m_session.Active)
        text += QString::asprintf(
            "channel %d: %g dB, %g Hz%s\n", number, Channel(number).At(ChannelSetup::Gain),
            Channel(number).At(ChannelSetup::PRF), Channel(number).PRFLocked ? " (locked)" : "");
    return text;
}

QString CSimulatedInstrument::LastCommands() const {
    constexpr size_t most = 30, bytes = 16;
    QString text;
    for (size_t i = m_commands.size() - std::min(m_commands.size(), most); i < m_commands.size();
         ++i)
        text += QString::asprintf("%d %s\n", m_commands[i].Code,
                                  m_commands[i].Payload.left(bytes).toHex().constData());
    return text;
}
