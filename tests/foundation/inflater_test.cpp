#include "foundation/deflate.h"
#include "foundation/exceptions.h"
#include "foundation/inflater.h"

#include <gtest/gtest.h>
#include <random>
#include <zlib.h>

using Octets = std::vector<std::byte>;

/// Text-like bytes, in which much comes again from further up.
static Octets Content(size_t size) {
    std::minstd_rand random(7);
    Octets bytes(size);
    for (size_t i = 0; i < size; ++i) {
        const size_t back = 1 + random() % 20000;
        bytes[i] = i > 30000 && i % 64 > 8 ? bytes[i - 20000] : std::byte(random() % 97 + back % 3);
    }
    return bytes;
}

/// As zlib packs it, with a flush of this kind behind so many bytes each, or in turns two numbers.
static Octets Packed(const Octets& content, int flush, size_t every, int level = 1,
                     size_t inTurn = 0) {
    z_stream stream{};
    EXPECT_EQ(deflateInit2(&stream, level, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY), Z_OK);
    Octets packed(content.size() * 2 + (content.size() / every + 1) * 32 + 1000);
    stream.next_out = reinterpret_cast<Bytef*>(packed.data());
    stream.avail_out = uInt(packed.size());
    for (size_t done = 0, size = 0; done < content.size(); done += size) {
        if (inTurn > 0)
            std::swap(every, inTurn);
        size = std::min(every, content.size() - done);
        stream.next_in = reinterpret_cast<Bytef*>(const_cast<std::byte*>(&content[done]));
        stream.avail_in = uInt(size);
        deflate(&stream, done + size == content.size() ? Z_FINISH : flush);
        EXPECT_EQ(stream.avail_in, 0U);
    }
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    return packed;
}

static Inflater Unpacker(std::span<const std::byte> packed, size_t portion = SIZE_MAX) {
    return Inflater([packed, portion](std::span<std::byte> buffer) mutable {
        const size_t count = std::min({buffer.size(), packed.size(), portion});
        std::ranges::copy(packed.first(count), buffer.begin());
        packed = packed.subspan(count);
        return count;
    });
}

static Octets Unpacked(Inflater& inflater) {
    Octets content, buffer(100'000);
    while (const size_t count = inflater.Read(buffer))
        content.insert(content.end(), buffer.begin(), buffer.begin() + std::ptrdiff_t(count));
    return content;
}

TEST(Inflater, GivesTheContentOfAnyStreamWhateverMarksItHas) {
    const Octets content = Content(9'000'000);
    const auto crc =
        uint32_t(crc32(0, reinterpret_cast<const Bytef*>(content.data()), uInt(content.size())));
    const struct {
        const char* What;
        Octets Stream;
    } cases[] = {
        {"one long block after the other", Packed(content, Z_NO_FLUSH, 300'000)},
        {"pieces that refer to what came before", Packed(content, Z_SYNC_FLUSH, 300'000)},
        {"many of them", Packed(content, Z_SYNC_FLUSH, 700)},
        {"pieces that refer to what came before a short one",
         Packed(content, Z_SYNC_FLUSH, 100'000, 1, 6)},
        {"pieces that stand alone", Packed(content, Z_FULL_FLUSH, 500'000)},
        {"many of them", Packed(content, Z_FULL_FLUSH, 3000)},
        {"with more content than there is room for", Packed(content, Z_FULL_FLUSH, 4'000'000)},
        {"stored", Packed(content, Z_FULL_FLUSH, 500'000, 0)},
        {"no bytes at all", Packed(Octets(9'000'000), Z_FULL_FLUSH, 500'000)},
    };
    for (const auto& [what, stream] : cases) {
        SCOPED_TRACE(what);
        for (const size_t portion : {size_t(1001), SIZE_MAX}) {
            Inflater inflater = Unpacker(stream, portion);
            const Octets unpacked = Unpacked(inflater);
            if (&stream != &std::end(cases)[-1].Stream) {
                EXPECT_TRUE(unpacked == content);
                EXPECT_EQ(inflater.Crc(), crc);
            } else {
                EXPECT_TRUE(unpacked == Octets(9'000'000));
            }
            EXPECT_EQ(inflater.Size(), content.size());
        }
    }
}

/// Samples that look like the end of a block: packed or stored, they are content like any other.
TEST(Inflater, TakesNoContentForAMark) {
    constexpr std::byte Mark[] = {std::byte(0), std::byte(0), std::byte(0xff), std::byte(0xff)};
    Octets content = Content(6'000'000);
    for (size_t i = 10'000; i < content.size(); i += 77'777)
        std::ranges::copy(Mark, content.begin() + std::ptrdiff_t(i));
    for (const size_t every : {400'000U, 6'000'000U}) {
        const Octets stored = Packed(content, Z_FULL_FLUSH, every, 0);
        Inflater inflater = Unpacker(stored);
        EXPECT_TRUE(Unpacked(inflater) == content);
    }
}

/// What zlib, one byte after the other, finds wrong, or unpacks to something else, is never given
/// as the true content.
TEST(Inflater, DamageNeverGivesTheTrueChecksumOfFalseContent) {
    const Octets content = Content(3'000'000);
    const Octets whole = Packed(content, Z_FULL_FLUSH, 200'000);
    const auto crc =
        uint32_t(crc32(0, reinterpret_cast<const Bytef*>(content.data()), uInt(content.size())));
    std::minstd_rand random(3);
    int refused = 0;
    for (int round = 0; round < 300; ++round) {
        Octets damaged = whole;
        if (round % 10 == 0)
            damaged.resize(random() % whole.size());
        else
            damaged[random() % whole.size()] ^= std::byte(1 << random() % 8);
        Inflater inflater = Unpacker(damaged);
        try {
            const Octets unpacked = Unpacked(inflater);
            if (inflater.Size() == content.size() && inflater.Crc() == crc)
                EXPECT_TRUE(unpacked == content);
            else
                ++refused;
        } catch (const FormatSizeManagerException&) {
            ++refused;
        }
    }
    EXPECT_GT(refused, 290);
}

TEST(Inflater, IsOnlyAFewPiecesAhead) {
    const Octets stream = Packed(Octets(200'000'000), Z_FULL_FLUSH, 500'000, 0);
    size_t taken = 0;
    Inflater inflater([&, rest = std::span(stream)](std::span<std::byte> buffer) mutable {
        const size_t count = std::min(buffer.size(), rest.size());
        std::ranges::copy(rest.first(count), buffer.begin());
        rest = rest.subspan(count);
        taken += count;
        return count;
    });
    Octets buffer(1000);
    inflater.Read(buffer);
    EXPECT_LT(taken, 60'000'000U);
}
