#include "foundation/compressor.h"
#include "foundation/persistence.h"
#include "foundation/zip.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>
#include <zlib.h>

namespace {
class Records : public DataStructureCompressor {
public:
    std::vector<QByteArray> records;
    size_t refused = SIZE_MAX;

private:
    bool NextChunk(FileWriter& chunk) override {
        if (m_next == records.size())
            return false;
        chunk.WriteBytes(records[m_next++]);
        return true;
    }
    bool ConsumeChunk(FileReader& chunk) override {
        const auto bytes = chunk.Take(chunk.BytesLeft());
        records.emplace_back(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        return records.size() <= refused;
    }
    size_t m_next = 0;
};
} // namespace

/// Bytes that pack about as well as samples do.
static QByteArray Record(qsizetype size, uint32_t seed) {
    QByteArray bytes(size, 0);
    for (char& byte : bytes)
        byte = char((seed = seed * 1664525 + 1013904223) >> 28);
    return bytes;
}

/// Bytes that don't pack at all.
static QByteArray Noise(qsizetype size) {
    std::mt19937 random;
    QByteArray bytes(size, 0);
    std::ranges::generate(bytes, [&] { return char(random()); });
    return bytes;
}

/// Chunks "ab", "" and "c" in an archive by another program: stored, under another name.
static const QByteArray OthersArchive = QByteArray::fromHex(
    "504b03040a0000000000682e9a5d9136c6d20f0000000f00000009000000737464696e2e6461"
    "74020000006162000000000100000063504b01021e030a0000000000682e9a5d9136c6d20f00"
    "00000f000000090000000000000000000000a48100000000737464696e2e646174504b050600"
    "0000000100010037000000360000000000");

static QByteArray Framed(const QByteArray& archive) {
    FileWriter file;
    ObjectSizeFrame frame(file);
    file.WriteBytes(archive);
    frame.Detach();
    return file.Bytes();
}

static ResultCode Read(Records& into, const QByteArray& block) {
    return GuardFileOperation([&] {
        FileReader file(block);
        return into.Decompress(file) ? ResultCode::Ok : ResultCode::Cancelled;
    });
}

TEST(Compressor, RecordsComeBackInOrderAndTheFileGoesOnBehindThem) {
    Records written;
    // Longer than any buffer on the way.
    written.records = {"", Record(5 << 20, 1), Noise(5 << 20), "x"};
    for (uint32_t i = 0; i < 10000; i++)
        written.records.push_back(Record(1600, i));
    FileWriter file;
    written.Compress(file);
    file.Write(4711);

    FileReader reader(file.Bytes());
    Records read;
    EXPECT_TRUE(read.Decompress(reader));
    EXPECT_EQ(read.records, written.records);
    EXPECT_EQ(reader.Read<int>(), 4711);
}

TEST(Compressor, WritesOneMemberThatAnyUnzipperReads) {
    Records written;
    written.records = {"ab", "c"};
    FileWriter file;
    written.Compress(file);

    const QByteArray archive = file.Bytes().mid(16);
    ASSERT_EQ(archive.first(4), "PK\x03\x04");
    const int nameLength = archive[26], extraLength = archive[28];
    EXPECT_EQ(archive.mid(30, nameLength), "ASCANS");

    QByteArray content(100, 0);
    z_stream stream{};
    ASSERT_EQ(inflateInit2(&stream, -MAX_WBITS), Z_OK);
    const QByteArray packed = archive.mid(30 + nameLength + extraLength);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
    stream.avail_in = uInt(packed.size());
    stream.next_out = reinterpret_cast<Bytef*>(content.data());
    stream.avail_out = uInt(content.size());
    EXPECT_EQ(inflate(&stream, Z_FINISH), Z_STREAM_END);
    EXPECT_EQ(content.first(qsizetype(stream.total_out)).toHex(), "02000000"
                                                                  "6162"
                                                                  "01000000"
                                                                  "63");
    inflateEnd(&stream);
}

TEST(Compressor, ReadsTheFirstMemberWhateverItsName) {
    Records read;
    EXPECT_EQ(Read(read, Framed(OthersArchive)), ResultCode::Ok);
    EXPECT_EQ(read.records, (std::vector<QByteArray>{"ab", "", "c"}));
}

TEST(Compressor, NothingToWriteGivesAnEmptyBlock) {
    Records none;
    FileWriter file;
    none.Compress(file);
    EXPECT_EQ(file.Bytes().toHex(), "0000000000000000ffffffffffffffff");
    EXPECT_EQ(Read(none, file.Bytes()), ResultCode::Cancelled); // false: an empty block
}

TEST(Compressor, DamageIsReported) {
    const auto content = OthersArchive.indexOf(QByteArray("\x02\0\0\0ab", 6));
    ASSERT_GT(content, 0);
    QByteArray wrongCheck = OthersArchive, cutOff = OthersArchive.chopped(30);
    wrongCheck[content + 4] = 'x';
    for (const auto& archive : {wrongCheck, cutOff, QByteArray("PK")}) {
        Records read;
        EXPECT_EQ(Read(read, Framed(archive)), ResultCode::Damaged);
    }

    Records refusing;
    refusing.refused = 1;
    EXPECT_EQ(Read(refusing, Framed(OthersArchive)), ResultCode::Damaged);
}

TEST(Compressor, StreamThatEndsInsideAChunkIsDamaged) {
    for (const char* digits : {"050000006162", "ffffffff6162", "6162"}) {
        FileWriter file;
        ObjectSizeFrame frame(file);
        WriteZipStream(file, [&](FileWriter& stream) {
            stream.WriteBytes(QByteArray::fromHex(digits));
            return false;
        });
        frame.Detach();
        Records read;
        EXPECT_EQ(Read(read, file.Bytes()), ResultCode::Damaged);
        EXPECT_TRUE(read.records.empty());
    }
}
