#include "foundation/persistence.h"
#include "foundation/zip.h"
#include "model/camera_frames.h"
#include "model/picture_folder.h"
#include "platform/paths.h"
#include "support/byte_writer.h"
#include "support/full_disk.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class CameraPictures : public testing::Test {
protected:
    QString Make(const char* name, const QByteArray& content) const {
        QFile file(m_folder.filePath(QLatin1String(name)));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        return file.fileName();
    }
    static std::vector<QByteArray> Contents(const CameraImages& images) {
        std::vector<QByteArray> contents;
        for (const QString& path : images.Paths) {
            EXPECT_EQ(QFileInfo(path).canonicalPath(),
                      QFileInfo(images.Folder->Path()).canonicalFilePath());
            QFile file(path);
            contents.push_back(file.open(QIODevice::ReadOnly) ? file.readAll() : "(none)");
        }
        return contents;
    }
    QTemporaryDir m_folder;
};

TEST_F(CameraPictures, TravelInTheInspectionFile) {
    const QByteArray large = QByteArray("picture ").repeated(400'000);
    const CameraImages recorded{.Paths = {Make("a.avi", large),
                                          m_folder.filePath(QStringLiteral("gone.avi")),
                                          Make("b.avi", "small")}};
    FileWriter file;
    EXPECT_THAT(WriteCameraImages(file, recorded), ElementsAre(recorded.Paths[1]));
    file.Write(int32_t(1234));

    FileReader reader(file.Bytes());
    CameraImages images = ReadCameraImages(reader, 600);
    EXPECT_EQ(reader.Read<int32_t>(), 1234);
    EXPECT_EQ(images.Paths[0], images.Folder->FilePath(QStringLiteral("a.avi")));
    EXPECT_THAT(Contents(images), ElementsAre(large, "", "small"));

    const QString folder = images.Folder->Path();
    images = {};
    EXPECT_FALSE(QFileInfo::exists(folder));
}

TEST_F(CameraPictures, GoWithTheNextStartOnlyWhenNobodyHasThemOpen) {
    FileWriter file;
    WriteCameraImages(file, {.Paths = {Make("a.avi", "picture")}});
    FileReader reader(file.Bytes());
    const CameraImages open = ReadCameraImages(reader, 600);
    const QStringList crashed = {Paths::Temporary() + "/pictures-crash",
                                 Paths::Temporary() + "/camera-crash"};
    for (const QString& folder : crashed)
        QDir().mkpath(folder + "/of an inspection");
    PictureFolder::DeleteAbandoned();
    EXPECT_THAT(Contents(open), ElementsAre("picture"));
    for (const QString& folder : crashed)
        EXPECT_FALSE(QFileInfo::exists(folder));
}

TEST_F(CameraPictures, TakeNoMoreRoomThanPlaybackCanUse) {
    constexpr int Frames = 3, FrameSize = 153'600;
    const auto framesKept = [this](int files, int frames) {
        FileWriter file;
        const QString recording = Make("a", QByteArray(frames * FrameSize, 0));
        WriteCameraImages(file, {.Paths = QStringList(files, recording)});
        FileReader reader(file.Bytes());
        std::vector<double> kept;
        for (const QByteArray& content : Contents(ReadCameraImages(reader, Frames)))
            kept.push_back(double(content.size()) / FrameSize);
        return kept;
    };
    EXPECT_THAT(framesKept(2, Frames), ElementsAre(3, 3));
    EXPECT_THAT(framesKept(1, 20 * Frames), ElementsAre(6)) << "the probe went back and forth";
    EXPECT_THROW(framesKept(100, 0), ResultException);
}

TEST_F(CameraPictures, ThatFindNoRoomAreNoDamage) {
    FileWriter file;
    WriteCameraImages(file, {.Paths = {Make("a", QByteArray(100'000, 'x'))}});
    const FullDisk full(1000);
    EXPECT_EQ(GuardFileOperation([&] {
                  FileReader reader(file.Bytes());
                  ReadCameraImages(reader, 600);
                  return ResultCode::Ok;
              }),
              ResultCode::SystemError);
}

TEST_F(CameraPictures, OfNoneKeepTheirCount) {
    for (const int32_t count : {0, -1}) {
        FileWriter file;
        WriteCameraImages(file, {.EmptyCount = count});
        FileReader reader(file.Bytes());
        EXPECT_EQ(ReadCameraImages(reader, 600).EmptyCount, count);
        EXPECT_EQ(reader.BytesLeft(), 0);
    }
}

/// Names inside files are no paths, equal names do not meet, and one damaged picture does not take
/// the others with it.
TEST_F(CameraPictures, FromOutsideStayInTheirFolder) {
    const auto packed = [](const QByteArray& content) {
        const ZipContent member{QStringLiteral("x"), content};
        return ZipFiles(std::span(&member, 1));
    };
    ByteWriter out;
    out.Frame([&] {
        out.Put(uint16_t(1)).Put(int32_t(5));
        for (const char* name : {"../../evil", "..\\evil", "/evil", "..", ""}) {
            out.Text(QString::fromLatin1(name));
            out.Frame([&] { out.PutBytes(*name == '/' ? "no archive" : packed(name)); });
        }
    });
    FileReader reader(out.Bytes);
    const CameraImages images = ReadCameraImages(reader, 600);
    EXPECT_THAT(Contents(images), ElementsAre("../../evil", "..\\evil", "", "..", ""));

    QByteArray lie = out.Bytes;
    ByteWriter::Patch(lie, 18, int32_t(0x7FFFFFFF));
    FileReader damaged(lie);
    EXPECT_THROW(ReadCameraImages(damaged, 600), FormatSizeManagerException);
}

TEST_F(CameraPictures, OfOlderFilesAreRead) {
    const std::vector<ZipContent> members = {{QStringLiteral("one.bmp"), "1"},
                                             {QStringLiteral("../two.bmp"), "2"}};
    const QByteArray archive = ZipFiles(members);
    ByteWriter out;
    out.Put(int32_t(1)).Put(int64_t(4 + 8 + 8 + archive.size() + 3));
    out.Put(int64_t(archive.size())).PutBytes(archive).PutBytes("gap").Put(int32_t(1234));
    FileReader reader(out.Bytes);
    EXPECT_THAT(Contents(ReadLegacyCameraImages(reader, 600)), ElementsAre("1", "2"));
    EXPECT_EQ(reader.Read<int32_t>(), 1234);

    // Raw frames are skipped by their end.
    ByteWriter frames;
    frames.Put(int32_t(-1))
        .Put(int64_t(4 + 8 + 20))
        .PutBytes(QByteArray(20, 'x'))
        .Put(int32_t(1234));
    FileReader frameReader(frames.Bytes);
    EXPECT_EQ(ReadLegacyCameraImages(frameReader, 600).EmptyCount, -1);
    EXPECT_EQ(frameReader.Read<int32_t>(), 1234);
}

TEST(CameraFrameBlock, ReadsWhatItWrote) {
    const CameraFrameSet frames{
        .Width = 2, .Height = 2, .Frames = {QByteArray(8, 'a'), QByteArray(8, 'b')}};
    FileWriter file;
    WriteCameraFrameBlock(file, &frames);
    WriteCameraFrameBlock(file, nullptr);
    EXPECT_EQ(file.GetPosition(), 4 + 8 + 5 * 4 + 16 + 4);
    FileReader reader(file.Bytes());
    CameraFrameSet read;
    ReadCameraFrameBlock(reader, &read);
    EXPECT_EQ(read.Frames, frames.Frames);
    ReadCameraFrameBlock(reader, &read);
    EXPECT_TRUE(read.Frames.empty());

    // An end beyond the file is ignored; pictures that are not the size of their frame are not.
    QByteArray bytes = file.Bytes();
    ByteWriter::Patch(bytes, 4, int64_t(1) << 40);
    FileReader farEnd(bytes);
    ReadCameraFrameBlock(farEnd, &read);
    EXPECT_EQ(farEnd.BytesLeft(), 4);
    ByteWriter::Patch(bytes, 20, int32_t(200));
    FileReader wide(bytes);
    EXPECT_THROW(ReadCameraFrameBlock(wide, &read), FormatSizeManagerException);
}

} // namespace
