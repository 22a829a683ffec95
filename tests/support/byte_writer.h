#pragma once

#include <QByteArray>
#include <QString>

#include <cstring>
#include <map>
#include <string>
#include <vector>

/// Builds files byte by byte from the layout tables, without any code of the program. It notes
/// where fields end, so that tests can cut files there, and where counts stand.
class ByteWriter {
public:
    QByteArray Bytes;
    std::vector<qsizetype> FieldEnds;
    std::map<std::string, qsizetype> Marks;

    template <class T>
    ByteWriter& Put(T value) {
        Bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
        FieldEnds.push_back(Bytes.size());
        return *this;
    }
    template <class T>
    ByteWriter& PutAll(const std::vector<T>& values) {
        for (const T& value : values)
            Bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
        FieldEnds.push_back(Bytes.size());
        return *this;
    }
    ByteWriter& PutBytes(const QByteArray& bytes) {
        Bytes.append(bytes);
        FieldEnds.push_back(Bytes.size());
        return *this;
    }
    /// A counted string.
    ByteWriter& Text(const QString& text) {
        const auto count = uint32_t(text.size() + 1);
        Put(count);
        Put(~count);
        Bytes.append(reinterpret_cast<const char*>(text.utf16()), qsizetype(count) * 2);
        FieldEnds.push_back(Bytes.size());
        return *this;
    }
    ByteWriter& Header(const QString& className, int version) {
        return Text(QStringLiteral("XVER")).Text(className).Put(int16_t(version));
    }
    /// What `fill` writes, with its size in front.
    template <class Fill>
    ByteWriter& Frame(Fill&& fill) {
        const qsizetype start = Bytes.size();
        Put(int64_t(0));
        Put(int64_t(0));
        fill();
        PatchFrame(Bytes, start, Bytes.size() - start - 16);
        return *this;
    }
    /// Remembers the place of the next field.
    ByteWriter& Mark(const std::string& name) {
        Marks[name] = Bytes.size();
        return *this;
    }

    template <class T>
    static void Patch(QByteArray& bytes, qsizetype position, T value) {
        std::memcpy(bytes.data() + position, &value, sizeof value);
    }
    static void PatchFrame(QByteArray& bytes, qsizetype start, int64_t size) {
        Patch(bytes, start, size);
        Patch(bytes, start + 8, ~size);
    }
};
