#include "foundation/persistence.h"
#include "model/gps_block.h"
#include "support/byte_writer.h"

#include <gtest/gtest.h>

/// Its end is counted from the beginning of the file, also where only a frame of it is read.
TEST(GpsBlock, EndsWhereItSays) {
    constexpr int16_t OurKind = 1, FutureKind = 2;
    constexpr int Position = 4 * 8 + 1 + 2 + 8, Before = 4 + 8 + 2 + 2;
    struct Case {
        int16_t Kind;
        int CountedFrom; ///< 0 for the file's beginning, as it should be
    };
    for (const auto& [kind, countedFrom] : {Case{OurKind, 0}, {OurKind, 50}, {FutureKind, 0}}) {
        ByteWriter out;
        out.PutBytes(QByteArray(100, 'x')).Frame([&] {
            const qsizetype end = out.Bytes.size() + Before + Position;
            out.Put(int32_t(1)).Put(int64_t(end - countedFrom)).Put(int16_t(1)).Put(kind);
            out.PutBytes(QByteArray(Position, 1)).Put(int32_t(1234)).PutBytes(QByteArray(200, 2));
        });
        FileReader file(out.Bytes);
        file.Skip(100);
        FileReader section(TakeFramed(file));
        EXPECT_EQ(ReadGPSBlock(section).has_value(), kind == OurKind);
        EXPECT_EQ(section.Read<int32_t>(), 1234) << kind << ' ' << countedFrom;
    }
}
