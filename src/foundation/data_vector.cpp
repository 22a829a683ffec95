#include "foundation/data_vector.h"

#include "foundation/exceptions.h"

#include <cstring>

DataVector& DataVector::Write(const void* bytes, qsizetype count) {
    if (!m_writer || count <= 0)
        return *this;
    QByteArray& buffer = m_borrowed ? *m_borrowed : m_own;
    if (buffer.size() < m_position + count)
        buffer.resize(m_position + count, '\0');
    std::memcpy(buffer.data() + m_position, bytes, size_t(count));
    m_position += count;
    return *this;
}

DataVector& DataVector::WriteString(const QString& text) {
    WriteInt32(int32_t(text.size()));
    return Write(text.utf16(), (text.size() + 1) * 2); // QString ends in a NUL unit
}

bool DataVector::Holds(qsizetype count) const {
    if (count <= m_own.size() - m_position)
        return true;
    qWarning("DataVector --> Warning - Buffer read exceeds total size");
    return false;
}

DataVector& DataVector::Read(void* destination, qsizetype count) {
    if (!m_writer && count > 0 && Holds(count)) {
        std::memcpy(destination, m_own.constData() + m_position, size_t(count));
        m_position += count;
    }
    return *this;
}

DataVector& DataVector::ReadString(QString& text) {
    if (m_writer || m_own.size() - m_position < 4)
        return *this;
    int32_t length = 0;
    ReadInt32(length);
    if (length < 0)
        throw FormatSizeManagerException("Text of negative length");
    text.clear();
    if (const qsizetype size = (qsizetype(length) + 1) * 2; Holds(size)) { // with the stored NUL
        text.resize(length);
        std::memcpy(text.data(), m_own.constData() + m_position, size_t(length) * 2);
        m_position += size;
    }
    return *this;
}

void DataVector::ReleaseBuffer() {
    m_borrowed = nullptr;
}
