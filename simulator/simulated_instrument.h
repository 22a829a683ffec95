#pragma once

#include "simulator/airborne_bar.h"
#include "simulator/channel_setup.h"
#include "simulator/encoders.h"
#include "simulator/hand.h"
#include "simulator/motor.h"
#include "simulator/workbench.h"

#include <QElapsedTimer>
#include <QHostAddress>
#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>
#include <QUdpSocket>

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

/// An instrument whose probe moves over a virtual specimen. It answers the search, takes one
/// program at a time and behaves as that program asks. What happens around an instrument (the
/// probe moves, the network fails) is ordered in words; see Order.
class CSimulatedInstrument : public QObject {
public:
    static constexpr uint16_t TcpPort = 2035, UdpPort = 3500;
    /// Takes orders as datagrams of text, from this computer only.
    static constexpr uint16_t OrderPort = 3501;

    struct Options {
        /// Null for all of this computer's. Tests use one of their own, such as 127.1.2.3.
        QHostAddress Address = {};
        QString Name = QStringLiteral("SIMULATOR");
        int16_t Generation = 2; ///< below 2: the older data format
        int16_t HardwareType = 8;
        int16_t ChannelCount = 1;
        /// Millimetres by which a channel's probe stands ahead of the holder; channels from 1.
        std::map<int, double> ProbeOffsets = {};
        CSpecimen::Shape Plate = {};
        uint64_t Seed = 1;
        Habits With = {};
        bool Compatible = true; ///< generation 0 has no way to say no
    };
    struct Command {
        int32_t Code = 0;
        QByteArray Payload;
    };

    explicit CSimulatedInstrument(const Options& options);

    /// False, with the reason, when a port is taken.
    bool Start(QString* error = nullptr);

    /// Carries out one order; gives an answer for whoever typed it. "help" lists them.
    QString Order(const QString& line);
    /// Such as "cycles 2.5"; false if there is none of that name.
    bool TakeHabit(const QString& habit);

    const CSpecimen& Specimen() const { return m_bench.Plate(); }
    const CWeldSpecimen& Weld() const { return m_bench.Weld(); }
    /// Records until an ordered raster has been through its area.
    int64_t RasterLeft() const { return m_raster ? m_raster->Path.Count() - m_raster->Done : 0; }
    bool FiresInParallel() const { return m_session.Parallel; }
    double ProbePosition() const { return PositionAt(m_now); }
    /// By the order that holds now, at a time stamp before or after it.
    double ProbePositionAt(int64_t stamp) const { return PositionAt(stamp); }
    /// Microseconds for which its time has stood still.
    int64_t TimeLost() const { return m_timeLost; }
    bool Drives() const { return m_motor.IsDriving(m_now); }
    bool IsConnected() const;
    /// What was received, oldest first; without keep-alives and requests for the next record.
    const std::deque<Command>& Commands() const { return m_commands; }
    /// As the connected program has set it up; from 1.
    ChannelSetup Channel(int number) const;
    int ZeroCalibrations() const { return m_zeroCalibrations; }

private:
    struct OrderInfo;
    struct Pulse {
        int64_t Time = 0; ///< microseconds
        ProbePose Probe;
    };
    struct RunningRaster {
        Raster Path;
        int64_t Done = 0;
        int64_t From = 0;     ///< microseconds; until then the probe waits at the first place
        bool Endless = false; ///< the hand's own, which lasts as long as the scan
    };
    /// What the connected program has told so far.
    struct Session {
        std::map<int, ChannelSetup> Channels;
        std::set<int> Active = {1};
        bool ChannelsSettled = false; ///< else the next whole channel replaces the active ones
        int Target = 1;               ///< the channel that was named last
        int Kind = 1;                 ///< of the last calibration; 0 has ended it
        bool Streaming = false;
        int Requests = 0;
        int RateLimit = 0; ///< pulses per second, 0 for none
        int TrackingMode = 0;
        bool SeveralEncoders = false;
        bool MotorOn = false;
        bool Parallel = true; ///< else the active channels fire one after another
        int CalibrationFile = 0;
        bool ScanComes = false; ///< a screen has asked for records, and no set-up page followed
    };

    // Talking (simulated_instrument.cpp)
    void OnSearch();
    void OnConnection(QTcpServer& server);
    void OnReceived();
    uint8_t ProtocolFlags() const;
    void Remember(const Command& command);
    void OnCalibration(const QByteArray& payload);
    void OnCommand(int32_t code, const QByteArray& payload);
    void OnChannelCommand(int32_t code, const QByteArray& payload);
    void OnFullChannel(int number, Unpacker& fields);
    void OnTrackingMode(int mode);
    void OnRateLimit(int rate, bool answered);
    void BeginPass();
    void SendMessage(int32_t code, const QByteArray& payload = {});
    void Later(int milliseconds, const std::function<void()>& act);
    /// As late as was ordered for this code.
    void Answer(int32_t code);
    void Set(int channel, uint32_t param, float value);
    void TakeEffect(std::function<void()> act, double rest = 0);
    /// As late as its client is.
    void TellOfMotor(int32_t code, const QByteArray& payload = {});
    void StandStill(int milliseconds);
    void Write(const QByteArray& bytes);
    void WriteSlowly();

    // Orders (simulated_orders.cpp)
    /// The water stays between it and the probe.
    void ChangePlate(CSpecimen::Shape plate);
    void Reshape(double CSpecimen::Shape::*measure, double millimetres);
    bool ChooseSpecimen(const QString& name, double size);
    void TakeProbe();
    QString Status() const;
    QString LastCommands() const;

    // Measuring (simulated_data.cpp)
    double PositionAt(int64_t time) const { return m_hand.PositionAt(time); }
    /// Where the holder is at that time.
    Pulse PulseAt(int64_t time) const;
    /// Where the probe of a channel is when its turn in this pulse has come.
    ProbePose ProbePlace(int channel, const Pulse& pulse) const;
    double PulseRate() const;
    void SendOrderedRecord(int64_t from, int64_t to);
    void AdvanceRaster();
    /// What the wheels at the encoder inputs have rolled along.
    SimulatedEncoders::Places WheelPlaces(const Pulse& pulse) const;
    SimulatedEncoders::Places WheelPlacesNow() const {
        return WheelPlaces({m_now, PositionAt(m_now), m_distance});
    }
    Pulse AdvanceMotor(int64_t time, double seconds, double most);
    void SendWhileDriving(std::vector<Pulse> pulses, double rate);
    void OnPulseTimer();
    void SendData(std::vector<Pulse> pulses);
    std::optional<double> InterfaceEcho(const ProbePose& place, const ChannelSetup& channel) const;
    QByteArray DataMessage(const Pulse& pulse);
    QByteArray DataMessageV2(const std::vector<Pulse>& pulses);
    QByteArray Positioning(const Pulse& pulse);
    /// Flags of what the next record has.
    int Parts() const;
    bool IsMotorStuck() const {
        return m_options.With.StuckAt > 0 && m_motorStep > m_options.With.StuckAt;
    }
    std::vector<int16_t> Packed(const std::vector<int32_t>& samples) const;
    void StartFlood(int messages);
    void ContinueFlood();
    void SendDamaged(const QString& how);

    Options m_options;
    Workbench m_bench;
    std::vector<std::unique_ptr<QTcpServer>> m_servers;
    QUdpSocket m_search;
    QUdpSocket m_orders;
    QPointer<QTcpSocket> m_client;
    QByteArray m_received;
    Session m_session;
    std::deque<std::function<void()>> m_coming; ///< settings that are not in force yet

    std::deque<Command> m_commands;
    int m_zeroCalibrations = 0;
    bool m_turbo = false;
    bool m_refusing = false;
    bool m_confirming = true;
    struct AnswerHabit {
        int Delay = 0; ///< ms; -1 holds the answers back
        int Held = 0;
    };
    std::map<int32_t, AnswerHabit> m_answers; ///< by code
    SimulatedEncoders m_encoders;

    SimulatedHand m_hand;
    double m_distance = Workbench::MiddleOfPlate; ///< of the probe from the microphones
    double m_angle = 0;
    std::optional<RunningRaster> m_raster;
    std::deque<std::vector<double>> m_orderedRecords; ///< the places of their A-scans
    bool m_hurrying = false;
    AirborneBar m_airborne;
    SimulatedMotor m_motor;
    bool m_motorPresent = true;
    int32_t m_motorStep = 0;
    double m_height = 12.5; ///< of the motor's Z axis

    QTimer m_pulseTimer;
    QElapsedTimer m_sinceTick;
    int64_t m_now = 0; ///< microseconds; stands still while a busy machine keeps it from its work
    int64_t m_timeLost = 0;
    double m_due = 0;        ///< pulses that were not sent yet
    int64_t m_lastPulse = 0; ///< when the last one was that was sent
    uint64_t m_shot = 0;
    uint64_t m_records = 0; ///< that were made for sending

    bool m_silent = false;
    bool m_standingStill = false; ///< the network, for a while
    int m_bytesPerSecond = 0;     ///< of a slow network; 0 for a good one
    QTimer m_slowTimer;
    QByteArray m_waiting;
    QByteArray m_flood;
    int m_floodRounds = 0;
};
