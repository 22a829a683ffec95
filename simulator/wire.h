#pragma once

#include <QByteArray>
#include <QString>

#include <cstring>
#include <type_traits>

// The instrument's side of the wire format, written for itself: it must not repeat a mistake of
// the program that is tested against it.

/// Puts little-endian fields one behind the other.
class Packer {
public:
    template <class T>
    requires std::is_arithmetic_v<T> Packer& operator<<(T value) {
        Bytes.append(reinterpret_cast<const char*>(&value), sizeof(T));
        return *this;
    }
    template <class T>
    Packer& operator<<(const std::vector<T>& values) {
        Bytes.append(reinterpret_cast<const char*>(values.data()),
                     qsizetype(values.size() * sizeof(T)));
        return *this;
    }
    Packer& operator<<(const QByteArray& bytes) {
        Bytes.append(bytes);
        return *this;
    }
    /// Count, characters, and a zero behind them.
    Packer& operator<<(const QString& text) {
        *this << int32_t(text.size());
        for (const QChar character : text)
            *this << character.unicode();
        return *this << uint16_t(0);
    }

    QByteArray Bytes;
};

/// Takes fields from the front; zeros once the bytes are used up.
class Unpacker {
public:
    explicit Unpacker(QByteArray bytes) : m_bytes(std::move(bytes)) {}

    template <class T>
    T Take() {
        T value{};
        if (m_bytes.size() - m_position >= qsizetype(sizeof(T)))
            std::memcpy(&value, m_bytes.cbegin() + m_position, sizeof(T));
        m_position = std::min(m_position + qsizetype(sizeof(T)), m_bytes.size());
        return value;
    }
    QString TakeText() {
        QString text;
        for (auto left = Take<int32_t>(); left > 0 && m_position < m_bytes.size(); --left)
            text += QChar(Take<uint16_t>());
        Take<uint16_t>();
        return text;
    }
    QByteArray Rest() const { return m_bytes.mid(m_position); }

private:
    QByteArray m_bytes;
    qsizetype m_position = 0;
};
