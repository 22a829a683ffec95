#include "foundation/zip.h"

#include <gtest/gtest.h>

static std::span<const std::byte> Bytes(const QByteArray& bytes) {
    return std::as_bytes(std::span(bytes));
}

/// "MA.temp", packed by another program with the old password scheme.
static const QByteArray OthersZip = QByteArray::fromHex(
    "504b03040a0009000000642e9a5dbfe92fac1e00000012000000070000004d412e74656d706323a967d8b058"
    "eed501d1d2bff0f1aba040195cc6e2193a7067dd7ad592504b0708bfe92fac1e00000012000000504b01021e"
    "030a0009000000642e9a5dbfe92fac1e00000012000000070000000000000001000000a481000000004d412e"
    "74656d70504b0506000000000100010035000000530000000000");

TEST(Zip, ReadsTheOldPasswordScheme) {
    const ZipArchive archive(Bytes(OthersZip), "Grid5");
    EXPECT_EQ(archive.Names(), QStringList("MA.temp"));
    EXPECT_EQ(archive.Open("ma.TEMP").ReadAll(), "sound path 12.5 mm");
    EXPECT_THROW(archive.Open("../MA.temp"), FormatSizeManagerException);

    const ZipArchive locked(Bytes(OthersZip), "grid5");
    EXPECT_THROW(locked.OpenFirst().ReadAll(), FormatSizeManagerException);
}

TEST(Zip, MembersComeBackUnderTheirNames) {
    const ZipContent members[] = {{"MA.temp", QByteArray(200000, 'm')}, {"Übersicht.png", {}}};
    for (const QByteArray password : {"", "PaneBox"}) {
        const QByteArray packed = ZipFiles(members, password);
        EXPECT_LT(packed.size(), 2000);
        const ZipArchive archive(Bytes(packed), password);
        EXPECT_EQ(archive.Names(), (QStringList{"MA.temp", "Übersicht.png"}));
        EXPECT_EQ(archive.Open("MA.temp").ReadAll(), members[0].bytes);
        EXPECT_EQ(archive.Open("Übersicht.png").ReadAll(), "");
    }
    const QByteArray protectedArchive = ZipFiles(members, "PaneBox");
    EXPECT_FALSE(ZipFiles(members).contains("mmmmmm"));
    EXPECT_THROW(ZipArchive(Bytes(protectedArchive)).Open("MA.temp"), FormatSizeManagerException);
}
