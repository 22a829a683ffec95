#include "platform/serial_lines.h"

#include <QDir>
#include <QFile>
#include <QSerialPort>

#include <termios.h>

QStringList SerialAdaptersOf(uint16_t vendor, const QString& folder) {
    QStringList ports;
    for (const QFileInfo& port : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        // The port lies in an interface, and that in the device.
        QFile id(port.canonicalFilePath() + QLatin1String("/../../idVendor"));
        if (id.open(QIODevice::ReadOnly) && id.readLine().trimmed().toUShort(nullptr, 16) == vendor)
            ports << QLatin1String("/dev/") + port.fileName();
    }
    return ports;
}

SerialLines::SerialLines(std::function<void(const QByteArray&)> onLine)
    : m_onLine(std::move(onLine)), m_port(std::make_unique<QSerialPort>()) {
    QObject::connect(m_port.get(), &QSerialPort::readyRead, m_port.get(), [this] { ReadLines(); });
    QObject::connect(m_port.get(), &QSerialPort::errorOccurred, m_port.get(),
                     [this](QSerialPort::SerialPortError error) {
                         if (error == QSerialPort::ResourceError || error == QSerialPort::ReadError)
                             Close();
                     });
}

SerialLines::~SerialLines() {
    m_port->disconnect();
}

bool SerialLines::Open(const QString& port, int baud) {
    Close();
    m_port->setPortName(port);
    m_port->setBaudRate(baud);
    return m_port->open(QIODevice::ReadOnly) && m_port->clear(QSerialPort::Input);
}

/// Newer versions of Qt report no error for a line that has gone, and try to read from it without a
/// pause. So the line itself is asked.
bool SerialLines::IsOpen() {
    termios settings;
    if (m_port->isOpen() && tcgetattr(m_port->handle(), &settings) != 0)
        Close();
    return m_port->isOpen();
}

void SerialLines::Close() {
    if (m_port->isOpen())
        m_port->close();
}

void SerialLines::ReadLines() {
    while (m_port->isOpen() && m_port->canReadLine())
        m_onLine(m_port->readLine());
    constexpr qint64 LongestLine = 1024; // what comes at another baud rate may never end one
    if (m_port->isOpen() && m_port->bytesAvailable() > LongestLine)
        m_port->readAll();
}
