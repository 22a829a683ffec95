#include "foundation/compressor.h"
#include "foundation/parallel.h"
#include "foundation/persistence.h"
#include "foundation/zip.h"

#include <QProcess>
#include <QTemporaryDir>

#include <algorithm>
#include <gtest/gtest.h>
#include <oneapi/tbb/global_control.h>
#include <random>
#include <zlib.h>

using Chunks = std::vector<QByteArray>;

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

static QByteArray Packed(const Chunks& chunks, ChunkFormat format = {}) {
    format.Count = chunks.size();
    FileWriter file;
    JobContext context;
    DataStructureCompressor(format, context).Compress(file, [&](size_t number, FileWriter& chunk) {
        chunk.WriteBytes(chunks[number]);
    });
    return file.Bytes();
}

/// Throws for damage.
static Chunks Unpacked(FileReader& file, const ChunkFormat& format) {
    Chunks chunks(format.Count);
    JobContext context;
    const auto keep = [&](size_t number, FileReader& chunk) {
        const auto bytes = chunk.Take(chunk.BytesLeft());
        chunks.at(number).append(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
    };
    chunks.resize(DataStructureCompressor(format, context).Decompress(file, keep));
    return chunks;
}

static Chunks Unpacked(const QByteArray& block, const ChunkFormat& format = {.Count = 10}) {
    FileReader file(block);
    return Unpacked(file, format);
}

/// More than is ever under way at once.
static Chunks ManyRecords() {
    Chunks chunks;
    for (uint32_t i = 0; i < 10000; i++)
        chunks.push_back(Record(1600, i));
    return chunks;
}

TEST(Compressor, RecordsComeBackUnderTheirNumbersAndTheFileGoesOnBehindThem) {
    const Chunks alike = ManyRecords();
    // Longer than any buffer on the way.
    Chunks differing = {"", Record(5 << 20, 1), Noise(5 << 20), "x"};
    differing.insert(differing.end(), alike.begin(), alike.end());
    const std::pair<const Chunks&, ChunkFormat> cases[] = {
        {differing, {.Count = differing.size(), .Longest = 5 << 20}},
        {alike, {.Count = alike.size(), .Length = 1600}}};
    for (const auto& [chunks, format] : cases) {
        FileReader file(Packed(chunks, format) + 'Z');
        EXPECT_TRUE(Unpacked(file, format) == chunks);
        EXPECT_EQ(file.Read<char>(), 'Z');
    }
}

TEST(Compressor, OneCoreWritesAndReadsTheSame) {
    const Chunks chunks = ManyRecords();
    const QByteArray byAll = Packed(chunks);
    const tbb::global_control one(tbb::global_control::max_allowed_parallelism, 1);
    // Not always the same bytes: where ISA-L has its memory makes a difference.
    for (const QByteArray& packed : {byAll, Packed(chunks)})
        EXPECT_TRUE(Unpacked(packed, {.Count = chunks.size()}) == chunks);
}

TEST(Compressor, UnzipReadsWhatWeWriteAndWeReadWhatZipWrites) {
    const QTemporaryDir folder;
    const auto shell = [&](const QString& command) {
        QProcess process;
        process.setWorkingDirectory(folder.path());
        process.start("sh", {"-c", command});
        EXPECT_TRUE(process.waitForFinished(-1) && process.exitCode() == 0)
            << command.toStdString() << ": " << process.readAllStandardError().toStdString();
        return process.readAllStandardOutput();
    };
    Chunks chunks = ManyRecords();
    chunks.resize(1000);
    const QByteArray noise = Noise(1600 * 1000);
    for (qsizetype i = 0; i < noise.size(); i += 1600)
        chunks.push_back(noise.mid(i, 1600));
    const ChunkFormat format{.Count = chunks.size(), .Length = 1600};
    FileWriter ours;
    ours.WriteBytes(Packed(chunks, format).mid(16));
    ASSERT_EQ(ours.SaveTo(folder.filePath("ours.zip")), ResultCode::Ok);
    shell("unzip ours.zip");
    const QByteArray content = FileReader::LoadBytes(folder.filePath("ASCANS"));
    ASSERT_TRUE(content == QByteArrayList(chunks.begin(), chunks.end()).join());

    // Into a pipe zip writes the sizes behind the data.
    for (const QString command : {"zip -q -0 z ASCANS; cat z.zip", "zip -q -9 z ASCANS; cat z.zip",
                                  "zip -q -1 - ASCANS | cat"})
        EXPECT_TRUE(Unpacked(Framed(shell(command)), format) == chunks) << command.toStdString();
    const QByteArray locked = shell("zip -q -P Grid5 locked ASCANS; cat locked.zip");
    const auto open = [&](const QByteArray& password) {
        return ZipArchive(std::as_bytes(std::span(locked)), password).OpenFirst().ReadAll();
    };
    EXPECT_TRUE(open("Grid5") == content);
    EXPECT_THROW(open("grid5"), FormatSizeManagerException);
}

TEST(Compressor, WritesOneMemberThatAnyUnzipperReads) {
    const QByteArray archive = Packed({"ab", "c"}).mid(16);
    ASSERT_EQ(archive.first(6).toHex(), "504b03041400"); // needs version 2.0: no 64-bit sizes
    EXPECT_EQ(archive.mid(10, 4).toHex(), "00002100") << "a date that never changes";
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
    EXPECT_EQ(Unpacked(Framed(OthersArchive)), (Chunks{"ab", "", "c"}));
}

TEST(Compressor, NothingToWriteGivesAnEmptyBlock) {
    EXPECT_EQ(Packed({}).toHex(), "0000000000000000ffffffffffffffff");
    EXPECT_EQ(Unpacked(Packed({})), Chunks());
}

TEST(Compressor, DamageIsReported) {
    const auto content = OthersArchive.indexOf(QByteArray("\x02\0\0\0ab", 6));
    ASSERT_GT(content, 0);
    QByteArray wrongCheck = OthersArchive, cutOff = OthersArchive.chopped(30);
    wrongCheck[content + 4] = 'x';
    for (const auto& archive : {wrongCheck, cutOff, QByteArray("PK")})
        EXPECT_THROW(Unpacked(Framed(archive)), FormatSizeManagerException);
}

TEST(Compressor, NoFlippedBitGivesOtherRecords) {
    const Chunks chunks = {Record(300, 1), Record(300, 1), Record(300, 2)};
    const QByteArray block = Packed(chunks);
    for (qsizetype bit = 0; bit < block.size() * 8; ++bit) {
        QByteArray flipped = block;
        flipped[bit / 8] ^= char(1 << bit % 8);
        try {
            ASSERT_TRUE(Unpacked(flipped, {.Count = 3}) == chunks) << "bit " << bit;
        } catch (const FormatSizeManagerException&) {
        }
    }
}

TEST(Compressor, HoldsTheStreamToItsFormat) {
    const struct {
        const char* Digits;
        ChunkFormat Format;
        std::optional<Chunks> Expected = {}; ///< none: damage
    } cases[] = {
        {"050000006162", {.Count = 2}}, // these end inside a chunk
        {"6162", {.Count = 2}},
        {"616263", {.Count = 2, .Length = 2}},
        {"ffffffff6162", {.Count = 2}}, // too long
        {"03000000616263", {.Count = 2, .Longest = 2}},
        {"010000006100000000", {.Count = 1}}, // too many
        {"61626364", {.Count = 1, .Length = 2, .SpareBytes = 1}},
        {"61626364", {.Count = 1, .Length = 2, .SpareBytes = 2}, Chunks{"ab"}},
        {"61626364", {.Count = 3, .Length = 2}, Chunks{"ab", "cd"}},
        {"", {.Count = 0, .Length = 2}, Chunks{}},
    };
    for (const auto& [digits, format, expected] : cases) {
        FileWriter archive;
        WriteZipStream(archive, [&](FileWriter& stream) {
            stream.WriteBytes(QByteArray::fromHex(digits));
            return false;
        });
        std::optional<Chunks> read;
        try {
            read = Unpacked(Framed(archive.Bytes()), format);
        } catch (const FormatSizeManagerException&) {
        }
        EXPECT_EQ(read, expected) << digits;
    }
    EXPECT_THROW(Packed({"abc"}, {.Length = 2}), ResultException);
}

/// By them a scan is known again.
TEST(Compressor, AFileThatWasCutShortHasNotTheChecksumsOfTheWhole) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("scan");
    FileWriter archive;
    WriteZipStream(archive, [](FileWriter& stream) {
        for (uint32_t i = 0; i < 100'000; ++i)
            stream.Write(i * 2654435761U);
        return false;
    });
    ASSERT_EQ(archive.SaveTo(path), ResultCode::Ok);
    EXPECT_EQ(ChecksumsOfStreams(FileSection::Open(path)).size(), 1u);
    ASSERT_TRUE(QFile::resize(path, QFileInfo(path).size() / 2));
    EXPECT_EQ(ChecksumsOfStreams(FileSection::Open(path)).size(), 0u);
}

TEST(Compressor, WhatAConsumerThrowsEndsTheReading) {
    const QByteArray block = Packed(ManyRecords());
    for (const size_t refused : {0, 9999}) {
        FileReader file(block);
        JobContext context;
        const auto refuse = [refused](size_t number, FileReader& chunk) {
            chunk.Skip(number == refused ? 1601 : 1600);
        };
        EXPECT_THROW(DataStructureCompressor({.Count = 10000}, context).Decompress(file, refuse),
                     FormatSizeManagerException);
    }
}

TEST(Compressor, BesideAMemberThatFailedNothingIsGivenAsDone) {
    const Chunks chunks = ManyRecords();
    const QByteArray block = Packed(chunks);
    const auto besideAFailure = [](const std::function<void()>& work) {
        bool returned = false;
        tbb::task_group members;
        members.run_and_wait([&] {
            members.cancel(); // what an exception in another one does
            work();
            returned = true;
        });
        return returned;
    };
    EXPECT_FALSE(besideAFailure([&] { EXPECT_TRUE(Unpacked(block, {.Count = 10000}) == chunks); }));
    EXPECT_FALSE(besideAFailure([&] { EXPECT_TRUE(Packed(chunks) == block); }));
    EXPECT_FALSE(besideAFailure([] { ParallelFor(1000, [](size_t) {}); }));
}
