#include "foundation/persistence.h"

void WriteCountedString(FileWriter& file, const QString& text) {
    const auto count = uint32_t(text.size()) + 1;
    file.Write(count);
    file.Write(~count);
    file.Write(std::span(text.utf16(), count)); // QString ends in a NUL unit
}

bool ReadCountedString(FileReader& file, QString& text) {
    const auto count = file.Read<uint32_t>();
    const auto check = file.Read<uint32_t>();
    if ((count | check) != 0xFFFFFFFF)
        return false;
    text = ReadCharacters(file, count);
    if (const auto end = text.indexOf(QChar::Null); end >= 0)
        text.truncate(end);
    return true;
}

QString ReadCountedString(FileReader& file) {
    QString text;
    if (!ReadCountedString(file, text))
        throw FormatSizeManagerException("Text length verification failed");
    return text;
}

static const QString VersionTag = QStringLiteral("XVER");

void WriteVersionHeader(FileWriter& file, const QString& className, int16_t version) {
    WriteCountedString(file, VersionTag);
    WriteCountedString(file, className);
    file.Write(version);
}

/// The tag is always the same 18 bytes: comparing them all keeps other data from being taken for
/// a text and its length.
static bool StartsWithTag(FileReader& file) {
    static const QByteArray tag = [] {
        FileWriter bytes;
        WriteCountedString(bytes, VersionTag);
        return bytes.Bytes();
    }();
    return file.BytesLeft() >= tag.size() &&
           std::memcmp(file.Take(tag.size()).data(), tag.constData(), size_t(tag.size())) == 0;
}

HeaderResult ReadVersionHeader(FileReader& file, const QString& className, int16_t& version) {
    const int64_t start = file.GetPosition();
    if (!StartsWithTag(file)) {
        file.Seek(start);
        return HeaderResult::NoHeader;
    }
    const QString name = ReadCountedString(file);
    file.Read(version);
    return name == className ? HeaderResult::Ok : HeaderResult::OtherClass;
}

ObjectSizeFrame::ObjectSizeFrame(FileWriter& file) : m_writer(&file) {
    file.Write(int64_t(0));
    file.Write(int64_t(0));
    m_bound = file.GetPosition();
}

ObjectSizeFrame::ObjectSizeFrame(FileReader& file) {
    file.Read(m_size);
    const auto check = file.Read<int64_t>();
    if (check != ~m_size || m_size < 0 || m_size > file.BytesLeft())
        throw FormatSizeManagerException(
            "File size verification failed - file is damaged or wrong type");
    m_bound = file.GetPosition() + m_size;
    m_outerLimit = std::exchange(file.m_limit, m_bound);
    m_reader = &file;
}

int64_t ObjectSizeFrame::Detach() noexcept {
    if (FileWriter* file = std::exchange(m_writer, nullptr)) {
        const int64_t end = file->GetPosition();
        m_size = end - m_bound;
        file->Patch(m_bound - 16, m_size);
        file->Patch(m_bound - 8, ~m_size);
        return end;
    }
    if (FileReader* file = std::exchange(m_reader, nullptr)) {
        file->m_limit = m_outerLimit;
        file->m_position = m_bound;
        return m_bound;
    }
    return 0;
}

FileSection TakeFramed(FileReader& file) {
    const ObjectSizeFrame frame(file);
    return file.TakeSection(frame.Size());
}

static bool LeadsOn(FileReader& file, int64_t size) {
    if (size < 0 || size > file.BytesLeft())
        return false;
    const int64_t start = file.GetPosition();
    file.Skip(size);
    const int64_t left = file.BytesLeft();
    const bool found = left == 0 || (left >= 16 && file.Read<int64_t>() == ~file.Read<int64_t>());
    file.Seek(start);
    return found;
}

FileSection TakeWhatIsFramed(FileReader& file) {
    if (file.BytesLeft() >= 16) {
        const auto size = file.Read<int64_t>(), other = ~file.Read<int64_t>();
        if (size == other && size >= 0 && size <= file.BytesLeft())
            return file.TakeSection(size);
        for (const int64_t possible : {size, other})
            if (LeadsOn(file, possible))
                return file.TakeSection(possible);
    }
    return file.TakeSection(file.BytesLeft());
}
