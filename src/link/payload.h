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

/// A text with its count in front and a NUL behind, as DataVector writes it.
inline QString ReadPayloadString(FileReader& payload) {
    const QString text = ReadCharacters(payload, payload.Read<int32_t>());
    payload.Skip(2);
    return text;
}
