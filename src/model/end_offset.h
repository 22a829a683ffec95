#pragma once

#include "foundation/file_writer.h"

/// A block with the position of its end in the file in front, as older parts of the formats have
/// it. Writing fills the position in when this scope ends. Reading then moves there, whatever was
/// read of the block; a position that is not ahead in the file is ignored. (Some files of C-scans
/// and TOFD scans count from a later place than the file's beginning.)
class EndOffset {
public:
    explicit EndOffset(FileWriter& file) : m_writer(&file), m_position(file.ReservePosition()) {}
    explicit EndOffset(FileReader& file) : m_reader(&file), m_position(file.Read<int64_t>()) {}
    ~EndOffset() {
        if (m_writer)
            m_writer->Patch(m_position, m_writer->GetPosition());
        else if (const int64_t left = m_position - m_reader->PositionInFile();
                 left > 0 && left <= m_reader->BytesLeft())
            m_reader->Skip(left);
    }
    EndOffset(const EndOffset&) = delete;
    EndOffset& operator=(const EndOffset&) = delete;

private:
    FileWriter* m_writer = nullptr;
    FileReader* m_reader = nullptr;
    int64_t m_position; ///< writing: of the field; reading: of the block's end
};
