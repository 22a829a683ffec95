#pragma once

#include <QFile>
#include <QHostAddress>
#include <QPointF>
#include <QSocketNotifier>
#include <QTimer>
#include <QUdpSocket>

#include <optional>
#include <vector>

/// Stands in for the motor-control client. It announces itself, is ready once a simulated
/// instrument answers, and runs point lists with that instrument's motor. Of every
/// message that it gets it writes a line: the code, and what follows it.
///
/// How a real client goes about a scan is not known. This one goes to the first point, reports 12
/// and waits for 13. A step is the point that the motor is heading for; a resume tells it, goes
/// back to the beginning of the line, and tells it again. A pause is answered with 8, a stop
/// with 11.
class MotorStandIn : public QObject {
public:
    struct Options {
        QHostAddress Instrument;
        QByteArray ProgramSlot, OwnSlot; ///< files of sockets
        QString Record;                  ///< a file to append to; empty for the standard output
        double Pace = 1;                 ///< times as fast as it is told
    };
    explicit MotorStandIn(const Options& options) : m_options(options) {}
    ~MotorStandIn() override;

    bool Start();

private:
    void OnMessage();
    void OnAnswer();
    void Begin();
    void HeadFor(size_t point);
    void GoOn();
    void Halt();
    void Drive();
    QPointF Goal() const { return m_running.Points[m_point - (m_backing ? 1 : 0)]; }
    void Say(int16_t type);
    void Order(const QString& order);

    Options m_options;
    int m_socket = -1;
    std::optional<QSocketNotifier> m_notifier;
    QUdpSocket m_orders;
    QFile m_record;
    bool m_ready = false;

    struct List {
        std::vector<QPointF> Points;
        QPointF Speed;       ///< of each axis, mm/s
        bool IsScan = false; ///< else a move, which has neither steps nor a handshake
    };
    List m_next, m_running; ///< the second has no points while the motor has nothing to do
    size_t m_point = 0;
    bool m_paused = false, m_awaiting13 = false;
    bool m_backing = false; ///< after a resume, to where the interrupted line began
    QTimer m_driving;
    unsigned m_ticksUnanswered = 0;
};
