#include "model/camera_frames.h"

#include "foundation/logger.h"
#include "foundation/path_functions.h"
#include "foundation/persistence.h"
#include "foundation/zip.h"
#include "model/end_offset.h"
#include "model/picture_folder.h"

#include <QFileInfo>

#include <algorithm>
#include <cerrno>
#include <optional>

namespace {

constexpr qint64 PieceSize = 1 << 20;

/// What playback can show; a small archive can unpack to any size.
constexpr qint64 FrameSize = 320 * 240 * 2;
constexpr int MostCameras = 2, MostFrames = INT16_MAX;

/// Unpacks recordings into the private folder of one inspection.
class Unpacker {
public:
    explicit Unpacker(int frames)
        : m_folder(PictureFolder::Make()),
          m_mostFiles(MostCameras * std::clamp(frames, 1, MostFrames)),
          m_bytesLeft(m_mostFiles * FrameSize) {
        if (!m_folder)
            throw ResultException(ResultCode::SystemError, errno);
    }

    /// A damaged recording is kept as far as it goes, one that is too long as far as it may.
    template <class Open>
    void Add(const QString& storedName, Open&& open) {
        if (m_images.Paths.size() == m_mostFiles)
            throw ResultException(ResultCode::Damaged);
        QFile file(FreePath(storedName));
        if (!file.open(QIODevice::WriteOnly))
            throw ResultException(ResultCode::SystemError, errno);
        m_images.Paths += file.fileName();
        try {
            Copy(open(), file);
        } catch (const FormatSizeManagerException& e) {
            Logger().Warning("Camera picture %s: %s", qPrintable(file.fileName()), e.what());
        }
    }

    CameraImages Take() {
        m_images.Folder = m_folder;
        return std::move(m_images);
    }

private:
    /// Playback finds a recording by its name. Only a name that is taken, or is none ("", ".."),
    /// gets a number.
    QString FreePath(const QString& storedName) const {
        const QString name = GetFileNameFromPath(storedName).remove(QChar(0)).right(60);
        QString path = m_folder->Path() + u'/' + name;
        for (auto number = m_images.Paths.size() + 1; QFileInfo::exists(path); ++number)
            path = m_folder->Path() + u'/' + QString::number(number) + u'-' + name;
        return path;
    }

    /// A probe that goes back and forth leaves frames beyond the last A-scan, without limit. Nobody
    /// can ever see those, and they are no reason to refuse the inspection.
    void Copy(ZipMember member, QFile& file) {
        QByteArray piece(PieceSize, Qt::Uninitialized);
        while (const auto read = qint64(member.Read(std::as_writable_bytes(std::span(piece))))) {
            const qint64 size = std::min(read, m_bytesLeft);
            m_bytesLeft -= size;
            if (file.write(piece.constData(), size) != size || !file.flush())
                throw ResultException(ResultCode::SystemError, errno);
            if (size < read)
                throw FormatSizeManagerException("More frames than A-scans");
        }
    }

    std::shared_ptr<PictureFolder> m_folder;
    CameraImages m_images;
    int m_mostFiles; ///< older files may have one for each frame
    qint64 m_bytesLeft;
};

} // namespace

void WriteCameraFrameBlock(FileWriter& file, const CameraFrameSet* frames) {
    const bool present = frames && !frames->Frames.empty();
    file.Write(int32_t(present));
    if (!present)
        return;
    const EndOffset end(file);
    file.Write(frames->Format);
    file.Write(int32_t(frames->Frames.front().size()));
    file.Write(frames->Width);
    file.Write(frames->Height);
    file.Write(int32_t(frames->Frames.size()));
    for (const QByteArray& frame : frames->Frames)
        file.WriteBytes(frame);
}

void ReadCameraFrameBlock(FileReader& file, CameraFrameSet* frames) {
    CameraFrameSet read;
    if (file.Read<int32_t>()) {
        const EndOffset end(file);
        file.Read(read.Format);
        const auto frameSize = file.Read<int32_t>();
        file.Read(read.Width);
        file.Read(read.Height);
        const auto count = file.Read<int32_t>();
        if (frameSize != 0) {
            if (read.Width <= 0 || read.Height <= 0 ||
                frameSize != int64_t(read.Width) * read.Height * 2)
                throw FormatSizeManagerException("Camera frame of another size than its picture");
            file.CheckCount(count, frameSize);
            for (int i = 0; i < count; ++i) {
                const auto bytes = file.Take(frameSize);
                if (frames)
                    read.Frames.emplace_back(reinterpret_cast<const char*>(bytes.data()),
                                             bytes.size());
            }
        }
    }
    if (frames)
        *frames = std::move(read);
}

QStringList WriteCameraImages(FileWriter& file, const CameraImages& images) {
    const ObjectSizeFrame frame(file);
    file.Write(uint16_t(1));
    file.Write(images.Paths.isEmpty() ? images.EmptyCount : int32_t(images.Paths.size()));
    QStringList unreadable;
    for (const QString& path : images.Paths) {
        WriteCountedString(file, GetFileNameFromPath(path));
        const ObjectSizeFrame imageFrame(file);
        QFile source(path);
        if (source.open(QIODevice::ReadOnly))
            WriteZipStream(file, [&source, before = images.Before](FileWriter& content) mutable {
                if (before > 0) {
                    --before;
                    content.WriteBytes(QByteArray("\x10\x80").repeated(FrameSize / 2)); // black
                    return true;
                }
                const QByteArray piece = source.read(PieceSize);
                content.WriteBytes(piece);
                return !piece.isEmpty() && source.error() == QFileDevice::NoError;
            });
        if (source.error() != QFileDevice::NoError)
            unreadable += path;
    }
    return unreadable;
}

CameraImages ReadCameraImages(FileReader& file, int frames) {
    const ObjectSizeFrame frame(file);
    file.Skip(sizeof(uint16_t)); // version, always 1
    const auto count = file.Read<int32_t>();
    if (count <= 0)
        return {.EmptyCount = count};
    file.CheckCount(count, 10 + 16); // a name and a frame, both empty
    Unpacker unpacker(frames);
    for (int i = 0; i < count; ++i) {
        const QString name = ReadCountedString(file);
        const FileSection packed = TakeFramed(file);
        std::optional<ZipArchive> archive;
        unpacker.Add(name, [&] {
            archive.emplace(packed);
            return archive->OpenFirst();
        });
    }
    return unpacker.Take();
}

CameraImages ReadLegacyCameraImages(FileReader& file, int frames) {
    const auto count = file.Read<int32_t>();
    if (count < -1 || count == 0)
        return {.EmptyCount = count};
    const EndOffset end(file);
    if (count == -1) // raw frames, which nothing shows
        return {.EmptyCount = count};
    file.CheckCount(count, sizeof(int64_t));
    Unpacker unpacker(frames);
    for (int i = 0; i < count; ++i) {
        const FileSection packed = file.TakeSection(file.Read<int64_t>());
        try {
            const ZipArchive archive(packed);
            for (const QString& name : archive.Names())
                unpacker.Add(name, [&] { return archive.Open(name); });
        } catch (const FormatSizeManagerException& e) {
            Logger().Warning("Camera pictures: %s", e.what());
        }
    }
    return unpacker.Take();
}
