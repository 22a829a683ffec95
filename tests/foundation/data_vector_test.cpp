#include "foundation/data_vector.h"
#include "foundation/exceptions.h"

#include <gtest/gtest.h>

TEST(DataVector, WritesValuesBackToBack) {
    DataVector data;
    data.WriteInt32(-2).Write(uint8_t(7)).Write(1.0f).WriteString("a").WriteString({});
    EXPECT_EQ(data.Bytes().toHex(), "feffffff"
                                    "07"
                                    "0000803f"
                                    "0100000061000000"
                                    "000000000000");
}

TEST(DataVector, ShortReadsLeaveValueAndPosition) {
    DataVector data(QByteArray("\x01\x02\x03", 3));
    int32_t wide = 77;
    int16_t narrow = 0;
    data.ReadInt32(wide).ReadInt16(narrow);
    EXPECT_EQ(wide, 77);
    EXPECT_EQ(narrow, 0x0201);
}

TEST(DataVector, TextsThatAreNotThere) {
    QString text = "before";
    DataVector(QByteArray("\x01\x00", 2)).ReadString(text);
    EXPECT_EQ(text, "before");
    DataVector(QByteArray("\xff\xff\xff\x7f", 4)).ReadString(text);
    EXPECT_EQ(text, "");
    DataVector negative(QByteArray("\xff\xff\xff\xff", 4));
    EXPECT_THROW(negative.ReadString(text), FormatSizeManagerException);
}

TEST(DataVector, AppendsToABorrowedBufferUntilReleased) {
    QByteArray buffer("0123456789");
    DataVector data(&buffer);
    data.Write('x');
    data.ReleaseBuffer();
    data.Write('y');
    EXPECT_EQ(buffer, "0123456789x");
}
