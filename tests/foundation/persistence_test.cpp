#include "foundation/archive.h"
#include "foundation/persistence.h"
#include "foundation/result_info.h"
#include "support/full_disk.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

static QByteArray Hex(const char* digits) {
    return QByteArray::fromHex(digits);
}

TEST(Persistence, FieldsHaveTheirExactBytes) {
    FileWriter file;
    {
        ObjectSizeFrame frame(file);
        WriteVersionHeader(file, "Ab", -2);
        WriteCountedString(file, {});
    }
    { ObjectSizeFrame empty(file); }
    EXPECT_EQ(file.Bytes().toHex().toStdString(), "2c00000000000000d3ffffffffffffff" // frame
                                                  "05000000faffffff58005600450052000000"
                                                  "03000000fcffffff410062000000"
                                                  "feff"
                                                  "01000000feffffff0000"
                                                  "0000000000000000ffffffffffffffff");
}

TEST(Persistence, CountedStringsThatAreNotWhatTheyClaim) {
    QString text = "before";
    const struct {
        const char* bytes;
        bool read;
        const char* text;
    } cases[] = {
        {"03000000fcffffff610000006200", true, "a"}, // ends at the first NUL
        {"02000000ffffffff61006200", true, "ab"},    // a check with more bits than needed
        {"0200000002000000610062006300", false, "before"},
    };
    for (const auto& [bytes, read, expected] : cases) {
        text = "before";
        FileReader file(Hex(bytes));
        EXPECT_EQ(ReadCountedString(file, text), read) << bytes;
        EXPECT_EQ(text, expected) << bytes;
        if (!read) {
            EXPECT_EQ(file.GetPosition(), 8);
        }
    }
    for (const char* tooLong : {"ffffff7f00000080", "ffffffff00000000", "03000000fcffffff6100"}) {
        FileReader file(Hex(tooLong));
        EXPECT_THROW(ReadCountedString(file, text), FormatSizeManagerException) << tooLong;
    }
}

TEST(Persistence, VersionHeaderTellsWhoWroteTheBlock) {
    FileWriter written;
    WriteVersionHeader(written, "CPulrec", 7);
    FileWriter otherCase;
    WriteVersionHeader(otherCase, "CPulREC", 7);
    const struct {
        QByteArray bytes;
        HeaderResult result;
        int version;
        int64_t position;
    } cases[] = {
        {written.Bytes(), HeaderResult::Ok, 7, 44},
        {otherCase.Bytes(), HeaderResult::OtherClass, 7, 44},
        {Hex("05000000"), HeaderResult::NoHeader, -1, 0},
        {Hex("ffffff7f00000080") + QByteArray(40, 'x'), HeaderResult::NoHeader, -1, 0},
    };
    for (const auto& c : cases) {
        FileReader file(c.bytes);
        int16_t version = -1;
        EXPECT_EQ(ReadVersionHeader(file, "CPulrec", version), c.result);
        EXPECT_EQ(version, c.version);
        EXPECT_EQ(file.GetPosition(), c.position);
    }
}

TEST(Persistence, ReaderContinuesBehindAFrameWhateverItReadOfIt) {
    FileWriter written;
    {
        ObjectSizeFrame outer(written);
        {
            ObjectSizeFrame inner(written);
            written.Write(1);
            written.Write(2);
        }
        written.Write(3);
    }
    written.Write(4);

    FileReader file(written.Bytes());
    {
        ObjectSizeFrame outer(file);
        {
            ObjectSizeFrame inner(file);
            EXPECT_EQ(inner.Size(), 8);
            EXPECT_EQ(file.Read<int>(), 1);
        }
        EXPECT_EQ(file.Read<int>(), 3);
        EXPECT_THROW(file.Read<int>(), FormatSizeManagerException); // 4 lies outside the frame
    }
    EXPECT_EQ(file.Read<int>(), 4);
}

TEST(Persistence, DamagedFramesAndCountsAreRefusedBeforeTheySizeAnything) {
    for (const char* frame : {
             "0400000000000000fbffffffffffffffaabbcc",   // one byte short of the file's end
             "0400000000000000fbffffffffffffefaabbccdd", // wrong check
             "ffffffffffffffff0000000000000000",         // negative
             "04000000",                                 // cut off
         }) {
        FileReader file(Hex(frame));
        EXPECT_EQ(GuardFileOperation([&] {
                      ObjectSizeFrame block(file);
                      return ResultCode::Ok;
                  }),
                  ResultCode::Damaged)
            << frame;
    }
    FileReader file(QByteArray(64, 'x'));
    EXPECT_THROW(file.ReadVector<double>(9), FormatSizeManagerException);
    EXPECT_THROW(file.ReadVector<double>(int64_t(1) << 61), FormatSizeManagerException);
    EXPECT_THROW(file.ReadVector<double>(-1), FormatSizeManagerException);
    EXPECT_EQ(file.ReadVector<double>(8).size(), 8u);
}

TEST(Persistence, FailedSaveKeepsTheEarlierFile) {
    QTemporaryDir folder;
    const QString path = folder.filePath("scan.lbsc");
    FileWriter first, longer;
    first.Write(1);
    ASSERT_EQ(first.SaveTo(path), ResultCode::Ok);
    longer.WriteBytes(QByteArray(100000, 'x'));

    const ResultCode result = [&] {
        const FullDisk full(50000);
        return longer.SaveTo(path);
    }();

    EXPECT_EQ(result, ResultCode::SystemError);
    EXPECT_EQ(GetResultText(result), "File too large (0x0000001b)");
    EXPECT_EQ(FileReader::LoadBytes(path), first.Bytes());
}

TEST(Persistence, MissingFileIsToldFromOneThatCannotBeRead) {
    const auto load = [](const QString& path) {
        return GuardFileOperation([&] {
            FileReader::LoadBytes(path);
            return ResultCode::Ok;
        });
    };
    QTemporaryDir folder;
    EXPECT_EQ(load(folder.filePath("none")), ResultCode::FileMissing);
    EXPECT_EQ(load(folder.path()), ResultCode::SystemError);
}

// ---- Archives

TEST(Archive, ValuesAndTextsHaveTheirExactBytes) {
    FileWriter file;
    Archive archive(file);
    int32_t number = 1;
    int16_t small = -2;
    float real = 1;
    QString text = "a\u20ac";
    archive.Fields(number, small, real, text);
    EXPECT_EQ(file.Bytes().toHex().toStdString(), "01000000feff0000803f"
                                                  "fffeff026100ac20");
}

TEST(Archive, TextsOfEveryLengthComeBack) {
    for (const int length : {0, 254, 255, 0xFFFD, 0xFFFE, 0x10001}) {
        FileWriter file;
        Archive out(file);
        QString text(length, u'\u00e4');
        if (length > 0)
            text[0] = QChar::ByteOrderMark; // a character like others
        out.Fields(text);
        const int lengthBytes = length < 255 ? 1 : length < 0xFFFE ? 3 : 7;
        EXPECT_EQ(file.GetPosition(), 3 + lengthBytes + 2 * length);

        FileReader reader(file.Bytes());
        Archive in(reader);
        QString read;
        in.Fields(read);
        EXPECT_EQ(read, text);
    }
}

TEST(Archive, EightBitTextsAreReadToo) {
    for (const auto& [bytes, expected] :
         {std::pair(Hex("0380e461"), QString("€äa")),
          {Hex("ff0001") + QByteArray(256, 'x'), QString(256, 'x')}}) {
        FileReader file(bytes);
        Archive archive(file);
        QString text;
        archive.Fields(text);
        EXPECT_EQ(text, expected);
    }
}

TEST(Archive, ClassHeaderDecidesWhatIsRead) {
    FileWriter file;
    Archive stored(file);
    int32_t version = 2;
    ASSERT_EQ(SerializeClassHeader(stored, "CCTL_Ruler", version), ArchiveResult::Ok);

    const auto read = [&](const char* name, int32_t& known) {
        FileReader reader(file.Bytes());
        Archive archive(reader);
        return SerializeClassHeader(archive, name, known);
    };
    int32_t same = 2, older = 1, other = 2;
    EXPECT_EQ(read("CCTL_Ruler", same), ArchiveResult::Ok);
    EXPECT_EQ(read("CCTL_Ruler", older), ArchiveResult::NewerVersion);
    EXPECT_EQ(older, 2);
    EXPECT_EQ(read("CCTL_ruler", other), ArchiveResult::OtherClass);
}
