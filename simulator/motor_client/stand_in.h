#pragma once

#include <QElapsedTimer>
#include <QFile>
#include <QHostAddress>
#include <QPointF>
#include <QSocketNotifier>
#include <QTimer>
#include <QUdpSocket>

#include <deque>
#include <optional>
#include <vector>

/// Stands in for the motor-control client. It announces itself, is ready once a simulated
/// instrument answers, and runs point lists by ordering that instrument's probe about. Of every
/// message that it gets it writes a line: the code, and what follows it.
class MotorStandIn : public QObject {
public:
    struct Options {
        QHostAddress Instrument;
        QByteArray ProgramSlot, OwnSlot; ///< files of sockets
        QString Record;                  ///< a file to append to; empty for the standard output
    };
    explicit MotorStandIn(const Options& options) : m_options(options) {}
    ~MotorStandIn() override;

    bool Start();

private:
    void OnMessage();
    void OnAnswer();
    void Drive();
    void Say(int16_t type);
    void Order(const QString& order);

    Options m_options;
    int m_socket = -1;
    std::optional<QSocketNotifier> m_notifier;
    QUdpSocket m_orders;
    QFile m_record;
    bool m_ready = false;

    std::vector<QPointF> m_list;
    QPointF m_speed;             ///< of each axis, mm/s
    std::deque<QPointF> m_ahead; ///< of the list that is being run
    QPointF m_place;
    QTimer m_driving;
    QElapsedTimer m_lastStep;
};
