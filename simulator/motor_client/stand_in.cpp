#include "simulator/motor_client/stand_in.h"

#include "simulator/simulated_instrument.h"
#include "simulator/wire.h"

#include <QNetworkDatagram>
#include <QNetworkProxy>

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

enum Heard : int16_t {
    PointList = 0,
    Go = 1,
    Pause = 2,
    Stop = 3,
    Resume = 10,
    Seen = 13,
    GoToZ = 17
};
enum Said : int16_t { Ready = 5, Announced = 6, Paused = 8, Stopped = 11, OnFirstPoint = 12 };

constexpr size_t MostPointsShown = 6; ///< on a terminal

struct SlotAddress : sockaddr_un {
    explicit SlotAddress(const QByteArray& file) : sockaddr_un{AF_UNIX, {}} {
        qstrncpy(sun_path, file.constData(), sizeof sun_path);
    }
    const sockaddr* Get() const { return reinterpret_cast<const sockaddr*>(this); }
};

} // namespace

MotorStandIn::~MotorStandIn() {
    m_notifier.reset();
    close(m_socket);
}

bool MotorStandIn::Start() {
    m_socket = socket(AF_UNIX, SOCK_DGRAM, 0);
    m_record.setFileName(m_options.Record);
    m_orders.setProxy(QNetworkProxy::NoProxy);
    if (bind(m_socket, SlotAddress(m_options.OwnSlot).Get(), sizeof(sockaddr_un)) != 0 ||
        !(m_options.Record.isEmpty() ? m_record.open(stdout, QIODevice::WriteOnly)
                                     : m_record.open(QIODevice::Append)))
        return false;
    m_notifier.emplace(m_socket, QSocketNotifier::Read);
    connect(&*m_notifier, &QSocketNotifier::activated, this, &MotorStandIn::OnMessage);
    connect(&m_orders, &QUdpSocket::readyRead, this, &MotorStandIn::OnAnswer);
    connect(&m_driving, &QTimer::timeout, this, &MotorStandIn::Drive);
    Say(Announced);
    Order("where");
    return true;
}

void MotorStandIn::Say(int16_t type) {
    sendto(m_socket, &type, sizeof type, 0, SlotAddress(m_options.ProgramSlot).Get(),
           sizeof(sockaddr_un));
}

/// A simulator that listens everywhere takes its orders at the loopback address only.
void MotorStandIn::Order(const QString& order) {
    const QHostAddress& address = m_options.Instrument;
    m_orders.writeDatagram(order.toUtf8(), address, CSimulatedInstrument::OrderPort);
    if (!address.isLoopback())
        m_orders.writeDatagram(order.toUtf8(), QHostAddress::LocalHost,
                               CSimulatedInstrument::OrderPort);
}

void MotorStandIn::OnMessage() {
    QByteArray message(1 << 20, Qt::Uninitialized);
    message.resize(std::max<ssize_t>(recv(m_socket, message.data(), size_t(message.size()), 0), 0));
    Unpacker fields(message);
    const auto code = fields.Take<int16_t>();
    QString line = QString::number(code);
    const bool underWay = !m_running.Points.empty();
    if (code == PointList) {
        m_next = {};
        m_next.Speed.rx() = fields.Take<int32_t>();
        m_next.Speed.ry() = fields.Take<int32_t>();
        line += QString::asprintf(" %g %g", m_next.Speed.x(), m_next.Speed.y());
        for (qsizetype left = (message.size() - 10) / 20; left > 0; --left) {
            const auto x = fields.Take<double>(), y = fields.Take<double>();
            const auto flag = fields.Take<int32_t>();
            if (m_next.Points.size() < MostPointsShown || !m_options.Record.isEmpty())
                line += QString::asprintf(" (%g %g %d)", x, y, flag);
            else if (left == 1)
                line += " ...";
            m_next.Points.emplace_back(x, y);
            m_next.IsScan |= flag == 1;
        }
    } else if (code == Go) {
        Begin();
    } else if (code == Pause && underWay) {
        m_paused = true;
        Halt();
        Say(Paused);
    } else if (code == Resume && underWay && std::exchange(m_paused, false)) {
        HeadFor(m_point);
        m_backing = m_running.IsScan && m_point > 0;
        if (!m_backing)
            HeadFor(m_point);
    } else if (code == Stop) {
        m_running = {};
        Halt();
    } else if (code == Seen && underWay && std::exchange(m_awaiting13, false)) {
        GoOn();
    } else if (code == GoToZ) {
        const QString z = QString::number(fields.Take<double>());
        line += ' ' + z;
        Order("height " + z);
    } else if (message.size() > 2) {
        line += ' ' + fields.Rest().toHex();
    }
    if (m_options.Record.isEmpty()) // among the lines of the program that started it
        line.prepend("MotionAgent: ");
    m_record.write(line.toUtf8() + '\n');
    m_record.flush();
    if (code == Stop) // last of all: the program may end the client on this answer
        Say(Stopped);
}

void MotorStandIn::OnAnswer() {
    while (m_orders.hasPendingDatagrams()) {
        const QByteArrayList words = m_orders.receiveDatagram().data().simplified().split(' ');
        m_ticksUnanswered = 0;
        if (!std::exchange(m_ready, true))
            Say(Ready);
        if (words.size() != 3 || words[0] != "at" || !m_driving.isActive() ||
            QPointF(words[1].toDouble(), words[2].toDouble()) != Goal())
            continue;
        if (std::exchange(m_backing, false)) {
            HeadFor(m_point);
            continue;
        }
        m_driving.stop();
        m_awaiting13 = m_running.IsScan && m_point == 0;
        if (m_awaiting13)
            Say(OnFirstPoint);
        else
            GoOn();
    }
}

/// A list is run once.
void MotorStandIn::Begin() {
    Halt();
    m_running = std::exchange(m_next, {});
    m_paused = m_awaiting13 = m_backing = false;
    const std::vector<QPointF>& points = m_running.Points;
    if (m_running.IsScan && points.size() > 1)
        Order(points[1].x() == points[0].x() ? "mount y" : "mount x");
    if (!points.empty())
        HeadFor(0);
}

void MotorStandIn::HeadFor(size_t point) {
    m_point = point;
    if (m_paused)
        return;
    if (m_running.IsScan)
        Order(QString::asprintf("step %zu", point));
    if (!m_awaiting13)
        m_driving.start(5);
}

void MotorStandIn::GoOn() {
    if (m_point + 1 < m_running.Points.size())
        return HeadFor(m_point + 1);
    m_running = {};
    Order("arrived");
}

void MotorStandIn::Halt() {
    m_driving.stop();
    Order("halt");
}

/// Seldom while the last order is unanswered: a slow simulator would do nothing but take orders.
void MotorStandIn::Drive() {
    constexpr unsigned TicksToRepeat = 40;
    if (m_ticksUnanswered++ % TicksToRepeat != 0)
        return;
    const QPointF goal = Goal(), speed = m_running.Speed * m_options.Pace;
    Order(QString::asprintf("drive %.17g %.17g %g %g", goal.x(), goal.y(), speed.x(), speed.y()));
}
