#pragma once

#include "foundation/data_vector.h"
#include "foundation/file_reader.h"

#include <span>

// The fields of a message to or from the instrument: packed without gaps, little-endian.

template <PlainValue T>
void AppendField(DataVector& payload, T value) {
    payload.Write(value);
}
template <PlainValue T>
void AppendField(DataVector& payload, std::span<const T> values) {
    payload.Write(values.data(), qsizetype(values.size_bytes()));
}
inline void AppendField(DataVector& payload, std::span<const std::byte> bytes) {
    payload.Write(bytes.data(), qsizetype(bytes.size()));
}
inline void AppendField(DataVector& payload, const QByteArray& bytes) {
    payload.Write(bytes.constData(), bytes.size());
}
inline void AppendField(DataVector& payload, const QString& text) {
    payload.WriteString(text);
}

/// The fields one behind the other. Pass each with the type that the message has.
template <class... Fields>
QByteArray MakePayload(const Fields&... fields) {
    QByteArray bytes;
    DataVector payload(&bytes);
    (AppendField(payload, fields), ...);
    return bytes;
}

inline std::span<const std::byte> AsBytes(const QByteArray& bytes) {
    return std::as_bytes(std::span(bytes.constData(), size_t(bytes.size())));
}

/// A text with its count in front and a NUL behind, as DataVector writes it. Throws when it is
/// not there.
inline QString ReadPayloadString(FileReader& payload) {
    const int64_t length = payload.Read<int32_t>();
    payload.CheckCount(length + 1, sizeof(char16_t));
    QString text(length, Qt::Uninitialized);
    std::memcpy(text.data(), payload.Take(length * 2).data(), size_t(length) * 2);
    payload.Skip(2);
    return text;
}
