#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <functional>
#include <memory>

class QSerialPort;

/// The serial ports of the USB adapters of this vendor. Cheap enough for every second.
QStringList SerialAdaptersOf(uint16_t vendor,
                             const QString& folder = QStringLiteral("/sys/bus/usb-serial/devices"));

/// A serial port (8 bits, no parity, one stop bit) from which lines of text are read as they come.
/// An adapter that is pulled closes it, at the latest when somebody asks whether it is open.
class SerialLines {
public:
    explicit SerialLines(std::function<void(const QByteArray& line)> onLine);
    ~SerialLines();

    bool Open(const QString& port, int baud);
    bool IsOpen();
    void Close();

private:
    void ReadLines();

    std::function<void(const QByteArray&)> m_onLine;
    std::unique_ptr<QSerialPort> m_port;
};
