// Files that are read and written in pieces, and all that can happen between two of them.

#include "foundation/compressor.h"
#include "foundation/parallel.h"
#include "foundation/persistence.h"
#include "support/full_disk.h"

#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>
#include <random>

namespace {

class LargeFile : public testing::Test {
protected:
    using Midway = std::function<void()>;
    static constexpr ChunkFormat Format{.Count = 12000, .Length = 4000};

    LargeFile() {
        std::ranges::generate(m_noise, std::mt19937());
        FileWriter old;
        old.WriteBytes(QByteArray("old"));
        EXPECT_EQ(old.SaveTo(m_path), ResultCode::Ok);
    }

    /// Each record is another stretch of the noise, which does not pack.
    std::span<const uint32_t> Content(size_t number) const {
        return std::span(m_noise).subspan(number * 1013 % 100'000, Format.Length / 4);
    }

    ResultCode Save(const Midway& midway = [] {}) {
        return GuardFileOperation([&] {
            FileWriter file;
            ObjectSizeFrame frame(file);
            file.Write(4711);
            file.StreamTo(m_path, m_context);
            DataStructureCompressor(Format, m_context).Compress(file, [&](size_t i, auto& chunk) {
                if (i == Format.Count * 3 / 4)
                    midway();
                chunk.Write(Content(i));
            });
            EXPECT_LT(file.Bytes().size(), 4 << 20) << "the rest is on the disk";
            file.Write(815);
            frame.Detach();
            file.Commit();
            return ResultCode::Ok;
        });
    }

    ResultCode Load(const Midway& midway = [] {}) {
        return GuardFileOperation([&] {
            FileReader file(FileSection::Open(m_path, &m_context));
            const ObjectSizeFrame frame(file);
            EXPECT_EQ(file.Read<int>(), 4711);
            const auto check = [&](size_t i, FileReader& chunk) {
                if (i == 100)
                    midway();
                EXPECT_TRUE(std::ranges::equal(chunk.ReadVector<uint32_t>(1000), Content(i)));
            };
            EXPECT_EQ(DataStructureCompressor(Format, m_context).Decompress(file, check),
                      Format.Count);
            EXPECT_EQ(file.Read<int>(), 815);
            return ResultCode::Ok;
        });
    }

    void ExpectOnlyTheOldFile() const {
        EXPECT_EQ(FileReader::LoadBytes(m_path), "old");
        EXPECT_EQ(QDir(m_folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList("scan"));
    }

    QTemporaryDir m_folder;
    QString m_path = m_folder.filePath("scan");
    JobContext m_context;
    std::vector<uint32_t> m_noise = std::vector<uint32_t>(101'000);
};

TEST_F(LargeFile, TakesTheOldOnesPlaceOnlyWhenItIsWhole) {
    ASSERT_EQ(Save([&] { EXPECT_EQ(FileReader::LoadBytes(m_path), "old"); }), ResultCode::Ok);
    EXPECT_EQ(Load(), ResultCode::Ok);
    EXPECT_EQ(m_context.Progress(), 1);
}

TEST_F(LargeFile, AStoppedSaveLeavesTheOldOne) {
    EXPECT_EQ(Save([&] { m_context.RequestStop(); }), ResultCode::Cancelled);
    ExpectOnlyTheOldFile();
}

TEST_F(LargeFile, AFullDiskEndsTheSaveAndLeavesTheOldOne) {
    const FullDisk disk(3 << 20);
    EXPECT_EQ(Save([] { ADD_FAILURE() << "it went on in vain"; }), ResultCode::SystemError);
    ExpectOnlyTheOldFile();
}

TEST_F(LargeFile, ReadingEndsWhenItIsStopped) {
    ASSERT_EQ(Save(), ResultCode::Ok);
    EXPECT_EQ(Load([&] { m_context.RequestStop(); }), ResultCode::Cancelled);
}

TEST_F(LargeFile, OneThatShrinksWhileItIsReadIsDamaged) {
    ASSERT_EQ(Save(), ResultCode::Ok);
    EXPECT_EQ(Load([&] { QFile::resize(m_path, 1 << 20); }), ResultCode::Damaged);
}

TEST_F(LargeFile, OneThatIsDeletedWhileItIsReadIsReadToItsEnd) {
    ASSERT_EQ(Save(), ResultCode::Ok);
    EXPECT_EQ(Load([&] { QFile::remove(m_path); }), ResultCode::Ok);
    EXPECT_EQ(Load(), ResultCode::FileMissing);
}

TEST_F(LargeFile, ItsMembersAreUnpackedSideBySide) {
    constexpr size_t Members = 4, Count = 1000;
    constexpr ChunkFormat format{.Count = Count, .Length = Format.Length};
    FileWriter writer;
    for (size_t member = 0; member < Members; ++member)
        DataStructureCompressor(format, m_context)
            .Compress(writer, [&](size_t i, FileWriter& chunk) {
                chunk.Write(Content(member * Count + i));
            });
    ASSERT_EQ(writer.SaveTo(m_path), ResultCode::Ok);

    FileReader file(FileSection::Open(m_path));
    std::vector<FileSection> archives;
    while (file.BytesLeft())
        archives.push_back(TakeFramed(file));
    std::atomic<size_t> right = 0;
    JobContext reading;
    const auto unpack = [&](size_t member) {
        JobContext part(reading, 1.0 / Members);
        const auto check = [&](size_t i, FileReader& chunk) {
            right +=
                std::ranges::equal(chunk.ReadVector<uint32_t>(1000), Content(member * Count + i));
        };
        DataStructureCompressor(format, part).Unpack(archives[member], check);
    };
    ParallelFor(Members - 1, unpack);
    EXPECT_NEAR(reading.Progress(), 0.75, 1e-9);
    unpack(Members - 1);
    EXPECT_EQ(right, Members * Count);

    archives[0] = archives[0].Part(0, 100);
    const auto unpackAll = [&] {
        ParallelFor(Members, unpack);
        return ResultCode::Ok;
    };
    EXPECT_EQ(GuardFileOperation(unpackAll), ResultCode::Damaged);
    reading.RequestStop();
    EXPECT_THROW(unpack(1), ResultException);
}

TEST_F(LargeFile, FieldsAndFramesLieAcrossThePieces) {
    constexpr int Blocks = 200'000;
    FileWriter writer;
    writer.StreamTo(m_path, m_context);
    for (int i = 0; i < Blocks; ++i) {
        const ObjectSizeFrame frame(writer);
        writer.Write(uint8_t(i));
        writer.Write(i);
    }
    writer.Write(std::span(m_noise));
    writer.Commit();

    FileReader file(FileSection::Open(m_path));
    for (int i = 0; i < Blocks; ++i) {
        const ObjectSizeFrame frame(file);
        ASSERT_EQ(file.Read<uint8_t>(), uint8_t(i));
        ASSERT_EQ(file.Read<int>(), i);
        ASSERT_EQ(file.BytesLeft(), 0);
    }
    EXPECT_TRUE(file.ReadVector<uint32_t>(std::ssize(m_noise)) == m_noise);
    EXPECT_THROW(file.Read<uint8_t>(), FormatSizeManagerException);
    file.Seek(21 * 7 + 17);
    EXPECT_EQ(file.Read<int>(), 7);
}

} // namespace
