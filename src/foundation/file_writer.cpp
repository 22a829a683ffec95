#include "foundation/file_writer.h"

#include "foundation/jobs.h"
#include "platform/drives.h"
#include "platform/safe_file.h"

#include <QtEndian>

// All that a drive has to do is done in Await.

/// One that was not put into place is deleted there.
static void EndFile(SafeFile* file) {
    try {
        WithoutJob().Await(file->Path(), [file] { delete file; });
    } catch (const ResultException&) { // nobody waits for a silent drive
    }
}

static std::shared_ptr<SafeFile> BeginFile(const QString& path, const JobContext& job) {
    return {job.Await(path, [path] { return std::make_unique<SafeFile>(path); }).release(),
            EndFile};
}

static void OnDrive(const std::shared_ptr<SafeFile>& file, const JobContext& job,
                    const std::function<bool(SafeFile&)>& step) {
    auto leave = qScopeGuard([&] { file->GiveUp(); });
    if (!job.Await(file->Path(), [file, step] { return step(*file); }))
        throw ResultException(ResultCode::SystemError, file->Error());
    leave.dismiss();
}

struct FileWriter::Stream {
    std::shared_ptr<SafeFile> File;
    const JobContext& Job;
    std::vector<std::pair<int64_t, QByteArray>> Patches = {}; ///< of what is on the disk already
};

FileWriter::FileWriter() = default;
FileWriter::FileWriter(FileWriter&&) noexcept = default;
FileWriter& FileWriter::operator=(FileWriter&&) noexcept = default;
FileWriter::~FileWriter() = default;

void FileWriter::PatchBytes(int64_t position, std::span<const std::byte> bytes) noexcept {
    const auto onDisk = size_t(std::clamp<int64_t>(m_streamed - position, 0, std::ssize(bytes)));
    if (onDisk)
        m_stream->Patches.emplace_back(
            position, QByteArray(reinterpret_cast<const char*>(bytes.data()), qsizetype(onDisk)));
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

ResultCode CommitFile(const std::shared_ptr<SafeFile>& file, const JobContext& context) {
    return GuardFileOperation([&] {
        OnDrive(file, context, &SafeFile::Commit);
        return ResultCode::Ok;
    });
}

ResultCode FileWriter::SaveTo(const QString& path) const {
    return SaveInJob(path, WithoutJob());
}

ResultCode FileWriter::SaveInJob(const QString& path, const JobContext& context) const {
    return GuardFileOperation([&] {
        FileWriter file;
        file.StreamTo(path, context);
        for (qsizetype done = 0; done < m_bytes.size(); done += PieceSize)
            file.WriteBytes(m_bytes.mid(done, PieceSize));
        file.Commit();
        return ResultCode::Ok;
    });
}

void FileWriter::StreamTo(const QString& path, const JobContext& context) {
    m_stream = std::make_unique<Stream>(BeginFile(path, context), context);
    WritePiece();
}

void FileWriter::WritePiece() {
    m_stream->Job.ThrowIfStopped();
    OnDrive(m_stream->File, m_stream->Job,
            [bytes = m_bytes, patches = std::exchange(m_stream->Patches, {})](SafeFile& file) {
                for (const auto& [position, patch] : patches)
                    file.Patch(position, std::as_bytes(std::span(patch)));
                // A stick may answer nobody until all that it was given is written.
                const bool waits = bytes.size() >= PieceSize && IsOnDrive(file.Path());
                return file.Write(bytes) && (!waits || file.Sync());
            });
    m_streamed += m_bytes.size();
    m_bytes.resize(0);
}

std::shared_ptr<SafeFile> FileWriter::Complete() {
    WritePiece();
    OnDrive(m_stream->File, m_stream->Job, &SafeFile::Sync);
    return m_stream->File;
}

void FileWriter::Commit() {
    OnDrive(Complete(), m_stream->Job, &SafeFile::Commit);
}
