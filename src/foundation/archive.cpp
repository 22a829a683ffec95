#include "foundation/archive.h"

#include <QStringDecoder>

// A text's length takes one byte, or after 0xFF two, or after 0xFFFF four. 0xFFFE in place of
// the two-byte length announces that the length proper follows and counts UTF-16 units.
static constexpr uint8_t LongLength = 0xFF;
static constexpr uint16_t UnicodeMarker = 0xFFFE;
static constexpr uint16_t VeryLongLength = 0xFFFF;

void Archive::Field(QString& text) {
    if (m_writer)
        WriteText(text);
    else
        text = ReadText();
}

void Archive::WriteText(const QString& text) {
    m_writer->Write(LongLength);
    m_writer->Write(UnicodeMarker);
    const auto length = uint32_t(text.size());
    if (length < LongLength) {
        m_writer->Write(uint8_t(length));
    } else {
        m_writer->Write(LongLength);
        if (length < UnicodeMarker) {
            m_writer->Write(uint16_t(length));
        } else {
            m_writer->Write(VeryLongLength);
            m_writer->Write(length);
        }
    }
    m_writer->Write(std::span(text.utf16(), length));
}

/// Text in the code page of the Western European systems that wrote it.
static QString FromCodePage(std::span<const std::byte> bytes) {
    static constexpr char16_t upper[32] = {
        0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
        0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
        0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};
    QString text(qsizetype(bytes.size()), Qt::Uninitialized);
    std::transform(bytes.begin(), bytes.end(), text.begin(), [](std::byte byte) {
        const auto code = uint8_t(byte);
        return QChar(code >= 0x80 && code < 0xA0 ? upper[code - 0x80] : char16_t(code));
    });
    return text;
}

QString Archive::ReadText() {
    bool wide = false;
    uint32_t length = m_reader->Read<uint8_t>();
    if (length == LongLength) {
        length = m_reader->Read<uint16_t>();
        if (length == UnicodeMarker) {
            wide = true;
            length = m_reader->Read<uint8_t>();
            if (length == LongLength)
                length = m_reader->Read<uint16_t>();
        }
        if (length == VeryLongLength)
            length = m_reader->Read<uint32_t>();
    }
    if (!wide)
        return FromCodePage(m_reader->Take(length));
    // Taken as they are: a first character that looks like a byte order mark is one of the text.
    return ReadCharacters(*m_reader, length);
}

ArchiveResult SerializeClassHeader(Archive& archive, const QString& className, int32_t& version) {
    QString name = className;
    const int32_t known = version;
    archive.Fields(name, version);
    if (name != className)
        return ArchiveResult::OtherClass;
    return version > known ? ArchiveResult::NewerVersion : ArchiveResult::Ok;
}
