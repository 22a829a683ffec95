#pragma once

#include "foundation/file_reader.h"
#include "foundation/file_writer.h"

/// How an object's archive part was read or written.
enum class ArchiveResult {
    Ok = 0,
    ReadError = 1,
    WriteError = 2,
    OtherClass = 3,
    NewerVersion = 4,
};

/// A sequence of untagged values inside a file, either being written or being read. The same
/// lines of code serve both directions, so that they cannot disagree:
///
///     archive.Fields(m_zoom, m_offset, m_title);
class Archive {
public:
    explicit Archive(FileWriter& file) : m_writer(&file) {}
    explicit Archive(FileReader& file) : m_reader(&file) {}

    /// Writes the values, or replaces them by those read. Numbers take their own width, a bool
    /// one byte; texts are UTF-16, and are understood in 8 bits as well.
    template <class... T>
    void Fields(T&... values) {
        (Field(values), ...);
    }

private:
    template <PlainValue T>
    void Field(T& value) {
        if (m_writer)
            m_writer->Write(value);
        else
            m_reader->Read(value);
    }
    void Field(QString& text);
    void WriteText(const QString& text);
    QString ReadText();

    FileWriter* m_writer = nullptr;
    FileReader* m_reader = nullptr;
};

/// Opens an object's part of an archive: class name and version. `version` is the one that this
/// program writes, and becomes the stored one when reading.
ArchiveResult SerializeClassHeader(Archive& archive, const QString& className, int32_t& version);
