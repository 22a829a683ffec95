#include "foundation/file_writer.h"

#include "foundation/jobs.h"
#include "platform/safe_file.h"

#include <QtEndian>

struct FileWriter::Stream {
    Stream(const QString& path, const JobContext& context)
        : File(std::make_shared<SafeFile>(path)), Context(context) {}
    void Check(bool succeeded) const {
        if (!succeeded)
            throw ResultException(ResultCode::SystemError, File->Error());
    }

    std::shared_ptr<SafeFile> File;
    const JobContext& Context;
};

FileWriter::FileWriter() = default;
FileWriter::FileWriter(FileWriter&&) noexcept = default;
FileWriter& FileWriter::operator=(FileWriter&&) noexcept = default;
FileWriter::~FileWriter() = default;

void FileWriter::PatchBytes(int64_t position, std::span<const std::byte> bytes) noexcept {
    const auto onDisk = size_t(std::clamp<int64_t>(m_streamed - position, 0, std::ssize(bytes)));
    if (onDisk)
        m_stream->File->Patch(position, bytes.first(onDisk)); // the next piece tells of a failure
    if (const auto rest = bytes.subspan(onDisk); !rest.empty())
        std::memcpy(m_bytes.data() + (position + int64_t(onDisk) - m_streamed), rest.data(),
                    rest.size());
}

int64_t FileWriter::ReservePosition() {
    const int64_t field = GetPosition();
    m_positions.push_back(field);
    Write(field);
    return field;
}

void FileWriter::WritePart(const FileWriter& part) {
    const int64_t start = GetPosition();
    QByteArray bytes = part.m_bytes;
    for (const int64_t field : part.m_positions) {
        qToUnaligned(qFromUnaligned<int64_t>(bytes.constData() + field) + start,
                     bytes.data() + field);
        m_positions.push_back(start + field);
    }
    WriteBytes(bytes);
}

ResultCode CommitFile(SafeFile& file) {
    if (file.Commit())
        return ResultCode::Ok;
    KeepResultDetail(ResultCode::SystemError, file.Error());
    return ResultCode::SystemError;
}

ResultCode FileWriter::SaveTo(const QString& path) const {
    SafeFile file(path);
    file.Write(m_bytes);
    return CommitFile(file);
}

void FileWriter::StreamTo(const QString& path, const JobContext& context) {
    m_stream = std::make_unique<Stream>(path, context);
    WritePiece();
}

void FileWriter::WritePiece() {
    m_stream->Context.ThrowIfStopped();
    m_stream->Check(m_stream->File->Write(m_bytes));
    m_streamed += m_bytes.size();
    m_bytes.resize(0);
}

std::shared_ptr<SafeFile> FileWriter::Complete() {
    WritePiece();
    return m_stream->File;
}

void FileWriter::Commit() {
    m_stream->Check(Complete()->Commit());
}
