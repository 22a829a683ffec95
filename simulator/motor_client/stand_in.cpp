#include "simulator/motor_client/stand_in.h"

#include "simulator/simulated_instrument.h"
#include "simulator/wire.h"

#include <QNetworkDatagram>
#include <QNetworkProxy>

#include <cmath>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

enum Heard : int16_t { PointList = 0, Go = 1, GoToZ = 17 };
enum Said : int16_t { Ready = 5, Announced = 6 };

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
    if (code == PointList) {
        m_speed.rx() = fields.Take<int32_t>();
        m_speed.ry() = fields.Take<int32_t>();
        line += QString::asprintf(" %g %g", m_speed.x(), m_speed.y());
        m_list.clear();
        for (qsizetype left = (message.size() - 10) / 20; left > 0; --left) {
            const auto x = fields.Take<double>(), y = fields.Take<double>();
            line += QString::asprintf(" (%g %g %d)", x, y, fields.Take<int32_t>());
            m_list.emplace_back(x, y);
        }
    } else if (code == Go) {
        m_driving.stop();
        m_ahead.assign(m_list.begin(), m_list.end());
        Order("where"); // somebody may have moved it meanwhile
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
}

void MotorStandIn::OnAnswer() {
    while (m_orders.hasPendingDatagrams()) {
        const QByteArrayList words = m_orders.receiveDatagram().data().simplified().split(' ');
        if (words.size() < 2 || m_driving.isActive())
            continue; // only "where" is answered with numbers
        m_place = {words[0].toDouble(), words[1].toDouble()};
        if (!std::exchange(m_ready, true))
            Say(Ready);
        if (!m_ahead.empty()) {
            m_lastStep.start();
            m_driving.start(10);
        }
    }
}

/// In straight lines, as fast as the slower axis allows.
void MotorStandIn::Drive() {
    double seconds = double(m_lastStep.restart()) / 1000;
    while (!m_ahead.empty()) {
        const QPointF way = m_ahead.front() - m_place;
        const double needed = std::max(std::abs(way.x()) / std::max(m_speed.x(), 1.0),
                                       std::abs(way.y()) / std::max(m_speed.y(), 1.0));
        if (needed > seconds) {
            m_place += way * (seconds / needed);
            break;
        }
        seconds -= needed;
        m_place = m_ahead.front();
        m_ahead.pop_front();
    }
    Order(QString::asprintf("probe %.9g %.9g", m_place.x(), m_place.y()));
    if (m_ahead.empty()) {
        m_driving.stop();
        Order("arrived");
    }
}
