#pragma once

#include <QByteArray>
#include <QString>

#include <cstdint>
#include <type_traits>

/// A byte buffer that is either written or read front to back, for its whole life: the payload
/// of a command to the instrument, or a small block in the settings store. Reading beyond the
/// end leaves the destination as it was and warns in the debug output.
class DataVector {
public:
    /// A writer with a buffer of its own.
    DataVector() = default;
    /// A writer that appends to the caller's buffer.
    explicit DataVector(QByteArray* borrowed)
        : m_borrowed(borrowed), m_position(borrowed->size()) {}
    /// A reader of these bytes.
    explicit DataVector(QByteArray bytes) : m_own(std::move(bytes)), m_writer(false) {}
    DataVector(const DataVector&) = delete;
    DataVector& operator=(const DataVector&) = delete;

    DataVector& Write(const void* bytes, qsizetype count);
    template <class T>
    requires std::is_arithmetic_v<T> || std::is_enum_v<T> DataVector& Write(T value) {
        return Write(&value, sizeof(T));
    }
    DataVector& WriteInt32(int32_t value) { return Write(value); }
    DataVector& WriteString(const QString& text);

    DataVector& Read(void* destination, qsizetype count);
    template <class T>
    requires std::is_arithmetic_v<T> || std::is_enum_v<T> DataVector& Read(T& value) {
        return Read(&value, sizeof(T));
    }
    DataVector& ReadInt16(int16_t& value) { return Read(value); }
    DataVector& ReadInt32(int32_t& value) { return Read(value); }
    /// A negative length throws FormatSizeManagerException; missing characters give no text.
    DataVector& ReadString(QString& text);

    /// Leaves a borrowed buffer to its owner and starts one of its own.
    void ReleaseBuffer();

    const QByteArray& Bytes() const { return m_borrowed ? *m_borrowed : m_own; }

private:
    bool Holds(qsizetype count) const; ///< warns when not

    QByteArray m_own;
    QByteArray* m_borrowed = nullptr;
    qsizetype m_position = 0;
    bool m_writer = true;
};
