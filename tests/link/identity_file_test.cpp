#include "link/identity_file.h"
#include "simulator/wire.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

Packer& AddText(Packer& file, const QString& text) {
    file << int32_t(text.size()) << ~int32_t(text.size());
    for (const QChar character : text)
        file << character.unicode();
    return file;
}

QByteArray IdentityFile(int16_t version, int16_t model) {
    Packer file;
    AddText(AddText(file, "XVER"), "PVIDNT") << version << int64_t(0) << int16_t(2) << model;
    AddText(AddText(AddText(file, "Serial"), QString::fromUtf8("cut\0off", 7)), "");
    int32_t sum = 0;
    for (const char byte : file.Bytes)
        sum += static_cast<signed char>(byte);
    return (file << (sum ^ 0x5A3C)).Bytes;
}

std::optional<InstrumentIdentity> Check(const QByteArray& bytes) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("identity");
    QFile file(path);
    EXPECT_TRUE(file.open(QFile::WriteOnly));
    file.write(bytes);
    file.close();
    return CheckIdentityFile(path);
}

TEST(IdentityFile, TellsTheInstrument) {
    struct Case {
        int16_t Version, Stored;
        int Model;
    };
    for (const Case& c : {Case{0, 0, 5}, Case{1, 1, 8}, Case{1, 2, 10}, Case{1, 3, -1},
                          Case{1, -1, -1}, Case{2, 1, -1}, Case{2, 7, 7}}) {
        const auto identity = Check(IdentityFile(c.Version, c.Stored));
        ASSERT_TRUE(identity);
        EXPECT_EQ(identity->Model, c.Model) << c.Version << ", " << c.Stored;
        EXPECT_EQ(identity->Generation, 2);
        EXPECT_EQ(identity->Texts, (std::array<QString, 3>{"Serial", "cut", ""}));
    }
}

TEST(IdentityFile, AnyDamageMakesItInvalid) {
    const QByteArray whole = IdentityFile(2, 8);
    for (qsizetype i = 0; i < whole.size(); ++i) {
        QByteArray damaged = whole;
        damaged[i] = char(damaged[i] ^ 0x20);
        EXPECT_FALSE(Check(damaged)) << i;
        EXPECT_FALSE(Check(whole.left(i))) << i;
    }
    EXPECT_FALSE(CheckIdentityFile("/no/such/file"));
}

} // namespace
