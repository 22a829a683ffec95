#include "simulator/long_specimen.h"
#include "simulator/simulated_instrument.h"

#include <QStringList>

#include <span>
#include <utility>

// What happens around the instrument, ordered in words.

struct CSimulatedInstrument::OrderInfo {
    /// The words behind the order's name, and what is said to them.
    struct Talk {
        QStringList Words;
        QString Answer = QStringLiteral("ok\n");

        bool On() const { return Words.value(0) == "on"; }
        double Number(int index = 0, double otherwise = 0) const {
            return index < Words.size() ? Words[index].toDouble() : otherwise;
        }
        /// The one whose number is the second word, or all.
        std::span<SimulatedEncoders::Wheel> Named(std::span<SimulatedEncoders::Wheel> all) const {
            const size_t number = Words.value(1).toUInt();
            return number >= 1 && number <= all.size() ? all.subspan(number - 1, 1) : all;
        }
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
             it.TakeProbe();
             it.m_hand.Put(talk.Number());
             if (talk.Words.size() > 1)
                 it.m_distance = talk.Number(1);
         }},
        {"sweep", "SPEED", "moves the probe back and forth, mm/s; 0 stops it",
         [](auto& it, auto& talk) {
             it.TakeProbe();
             it.m_hand.Sweep(talk.Number(), it.m_now);
         }},
        {"move", "SPEED [X]", "moves the probe one way: to X, or else to the end of the plate",
         [](auto& it, auto& talk) {
             const double end = talk.Number() < 0 ? 0 : it.m_hand.Reach;
             it.TakeProbe();
             it.m_hand.Move(talk.Number(), talk.Words.size() > 1 ? talk.Number(1) : end, it.m_now);
         }},
        {"pass", "SPEED", "leaves the probe to the hand again, which begins a pass with each scan",
         [](auto& it, auto& talk) {
             it.TakeProbe();
             it.m_hand.LeaveAlone(talk.Number());
         }},
        {"raster", "[X D LENGTH WIDTH STEP INDEX SWIVEL]",
         "leads the probe once over an area, one cell for each record; else over the patch",
         [](auto& it, auto& talk) {
             constexpr double least = 0.01;
             const double step = std::max(talk.Number(4, 1), least);
             it.m_hand.Put(it.ProbePosition());
             it.m_raster = RunningRaster{{{talk.Number(), talk.Number(1, Workbench::EdgeOfArea)},
                                          talk.Number(2, PatchLength),
                                          talk.Number(3, PatchWidth),
                                          step,
                                          std::max(talk.Number(5, step), least),
                                          talk.Number(6)}};
         }},
        {"hurry", "on|off", "a request for a record is answered at once, whatever the rate",
         [](auto& it, auto& talk) { it.m_hurrying = talk.On(); }},
        {"record", "X X ...",
         "the next record has its A-scans at these places; the probe then stays",
         [](auto& it, auto& talk) {
             it.TakeProbe();
             it.m_hand.Put(it.PositionAt(it.m_now));
             std::vector<double>& places = it.m_orderedRecords.emplace_back();
             for (int i = 0; i < std::max<qsizetype>(talk.Words.size(), 1); ++i)
                 places.push_back(talk.Number(i));
         }},
        {"specimen", "NAME [MM]",
         "plate, patch, tiles, floor, pipe [diameter], weld [probe separation]; auto suits the "
         "scan",
         [](auto& it, auto& talk) {
             if (!it.ChooseSpecimen(talk.Words.value(0), talk.Number(1)))
                 talk.Answer = "no such specimen\n";
         }},
        {"lay", "X D", "moves the specimen's origin there",
         [](auto& it, auto& talk) { it.m_bench.Lay(talk.Number(), talk.Number(1)); }},
        {"long", "on|off", "takes the plate of 5 m, or the short one again",
         [](auto& it, auto& talk) {
             it.ChangePlate(talk.On() ? LongPlate() : CSpecimen::Shape());
         }},
        {"habit", "NAME NUMBER", "has a habit of real instruments; these are listed below",
         [](auto& it, auto& talk) {
             if (!it.TakeHabit(talk.Words.join(' ')))
                 talk.Answer = "no such habit\n";
         }},
        {"perfect", "", "has none of them", [](auto& it, auto&) { it.m_options.With = {}; }},
        {"answer", "MS|hold [zero]",
         "answers a new rate, or the encoders' zero, so much later, or only with the next such "
         "order",
         [](auto& it, auto& talk) {
             const int32_t code = talk.Words.value(1) == "zero" ? 8200 : 4112;
             AnswerHabit& habit = it.m_answers[code];
             habit.Delay = talk.Words.value(0) == "hold" ? -1 : std::max(int(talk.Number()), 0);
             for (; habit.Delay >= 0 && habit.Held > 0; --habit.Held)
                 it.SendMessage(code);
         }},
        {"plate", "MM", "takes a plate of this thickness",
         [](auto& it, auto& talk) { it.Reshape(&CSpecimen::Shape::Thickness, talk.Number()); }},
        {"water", "MM", "puts water between probe and specimen",
         [](auto& it, auto& talk) { it.Reshape(&CSpecimen::Shape::WaterPath, talk.Number()); }},
        {"coarse", "FROM TO",
         "gives a stretch of the plate a coarse grain, which lowers the echoes' frequency",
         [](auto& it, auto& talk) {
             it.Reshape(&CSpecimen::Shape::CoarseFrom, talk.Number());
             it.Reshape(&CSpecimen::Shape::CoarseTo, talk.Number(1));
         }},
        {"offset", "CHANNEL MM", "mounts the probe of a channel so far ahead of the holder",
         [](auto& it, auto& talk) {
             it.m_options.ProbeOffsets[int(talk.Number())] = talk.Number(1);
         }},
        {"encoder", "on|off [INPUT]", "plugs all encoders in or out, or that of input 1 to 4",
         [](auto& it, auto& talk) {
             for (auto& wheel : talk.Named(it.m_encoders.Wheels))
                 wheel.Plugged = talk.On();
         }},
        {"backwards", "on|off [INPUT]", "the wheels count backwards",
         [](auto& it, auto& talk) {
             for (auto& wheel : talk.Named(it.m_encoders.Wheels))
                 wheel.Backwards = talk.On();
         }},
        {"roll", "MM [INPUT]", "rolls the wheels by hand; the probe stays",
         [](auto& it, auto& talk) {
             for (auto& wheel : talk.Named(it.m_encoders.Wheels))
                 wheel.Rolled += talk.Number();
         }},
        {"airborne", "on|off|none|code|zero",
         "the positioning signal is received; lost; has no status; has code -1; has no times",
         [](auto& it, auto& talk) {
             const QStringList names = {"on", "off", "none", "code", "zero"};
             const qsizetype index = names.indexOf(talk.Words.value(0));
             it.m_airborne.State =
                 index < 0 ? AirborneBar::Signal::Lost : AirborneBar::Signal(index);
         }},
        {"base", "MM", "puts the microphones so far apart",
         [](auto& it, auto& talk) { it.m_airborne.Base = talk.Number(); }},
        {"air", "VELOCITY", "of sound in air, m/s",
         [](auto& it, auto& talk) { it.m_airborne.Velocity = std::max(talk.Number(), 1.0); }},
        {"angle", "DEGREES [behind]", "swivels the probe; the microphones may stand behind it",
         [](auto& it, auto& talk) {
             it.m_angle = talk.Number();
             it.m_airborne.Behind = it.m_bench.MicrophonesBehind = talk.Words.value(1) == "behind";
         }},
        {"motor", "on|off", "plugs the motor's controller in or out",
         [](auto& it, auto& talk) {
             it.m_motorPresent = talk.On();
             it.SendMessage(8199, (Packer() << int32_t(talk.On())).Bytes);
         }},
        {"height", "MM", "moves the motor's Z axis",
         [](auto& it, auto& talk) { it.m_height = talk.Number(); }},
        {"drive", "X Y SPEED SPEED", "the motor goes towards X, Y for a moment; tells where it is",
         [](auto& it, auto& talk) {
             it.TakeProbe();
             const auto here = it.PulseAt(it.m_now);
             it.m_hand.Carry(here.Probe.Along);
             if (it.m_motorPresent && !it.IsMotorStuck())
                 it.m_motor.Drive({talk.Number(), talk.Number(1)}, {talk.Number(2), talk.Number(3)},
                                  it.m_now);
             talk.Answer = QString::asprintf("at %.17g %.17g\n", here.Probe.Along, here.Probe.Away);
         }},
        {"halt", "", "the motor stands at once", [](auto& it, auto&) { it.m_motor.Halt(); }},
        {"mount", "x|y", "puts the single encoder on this axis of the motor",
         [](auto& it, auto& talk) { it.m_motor.WheelOnY = talk.Words.value(0) == "y"; }},
        {"step", "POINT", "the motor heads for this point of its path",
         [](auto& it, auto& talk) {
             it.m_motorStep = int32_t(talk.Number());
             if (!it.IsMotorStuck())
                 it.TellOfMotor(8197, (Packer() << it.m_motorStep).Bytes);
         }},
        {"arrived", "", "the motor's move has ended",
         [](auto& it, auto&) { it.TellOfMotor(8198); }},
        {"where", "", "tells the probe's X and D, and the motor's height",
         [](auto& it, auto& talk) {
             const auto here = it.PulseAt(it.m_now);
             talk.Answer = QString::asprintf("%.9g %.9g %.9g\n", here.Probe.Along, here.Probe.Away,
                                             it.m_height);
         }},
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
        {"forget", "", "forgets them", [](auto& it, auto&) { it.m_commands = {}; }},
        {"shots", "", "tells how many A-scans it has sent",
         [](auto& it, auto& talk) { talk.Answer = QString::number(it.m_shot) + u'\n'; }},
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
        {"still", "MS", "the network stands still for so long; all arrives afterwards",
         [](auto& it, auto& talk) { it.StandStill(int(talk.Number())); }},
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
        help += QString::asprintf("%-10s %-36s %s\n", order.Name, order.Arguments, order.Effect);
    }
    for (const HabitInfo& habit : AllHabits())
        help += QString::asprintf("habit %-10s %s\n", habit.Name, habit.Effect);
    return help;
}

bool CSimulatedInstrument::TakeHabit(const QString& habit) {
    const QStringList words = habit.simplified().split(' ');
    const auto all = AllHabits();
    const auto found = std::ranges::find(all, words[0], &HabitInfo::Name);
    if (found == all.end())
        return false;
    m_options.With.*found->Value = words.value(1).toDouble();
    return true;
}

void CSimulatedInstrument::ChangePlate(CSpecimen::Shape plate) {
    plate.WaterPath = m_options.Plate.WaterPath;
    m_options.Plate = std::move(plate);
    Reshape(&CSpecimen::Shape::Length, m_options.Plate.Length);
}

void CSimulatedInstrument::Reshape(double CSpecimen::Shape::*measure, double millimetres) {
    m_options.Plate.*measure = std::max(millimetres, 0.0);
    m_bench.SetPlate(m_options.Plate);
    m_hand.Reach = m_options.Plate.Length;
}

/// Without a size, pipe and weld have their usual one.
bool CSimulatedInstrument::ChooseSpecimen(const QString& name, double size) {
    using Kind = Workbench::Specimen;
    struct Choice {
        std::optional<Kind> Specimen;
        double Away = Workbench::MiddleOfPlate;
        CSpecimen::Shape Plate = {};
    };
    const PipeSpecimen pipe;
    const std::map<QString, Choice> choices = {
        {"auto", {}},
        {"plate", {Kind::Plate}},
        {"patch", {Kind::Plate, Workbench::EdgeOfArea, PlatePatch()}},
        {"pipe", {Kind::Plate, Workbench::EdgeOfArea, pipe.Wall}},
        {"tiles", {Kind::Tiles, Workbench::EdgeOfArea}},
        {"floor", {Kind::Floor, Workbench::EdgeOfArea}},
        {"weld", {Kind::Weld}},
    };
    const auto found = choices.find(name);
    if (found == choices.end())
        return false;
    const Choice& choice = found->second;
    m_bench.Choose(choice.Specimen, choice.Away);
    m_airborne.Diameter = name != "pipe" ? 0 : size > 0 ? size : pipe.Diameter;
    m_bench.SetWeld(name == "weld" && size > 0 ? CWeldSpecimen::Shape{.Separation = size}
                                               : CWeldSpecimen::Shape());
    ChangePlate(choice.Plate);
    return true;
}

QString CSimulatedInstrument::Status() const {
    const auto yes = [](bool on) { return on ? "yes" : "no"; };
    QString text = QString::asprintf("connected: %s\nturbo: %s\nzero calibrations: %d\n",
                                     yes(IsConnected()), yes(m_turbo), m_zeroCalibrations);
    if (m_session.Active.size() > 1)
        text += m_session.Parallel ? "firing: parallel\n" : "firing: sequential\n";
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
