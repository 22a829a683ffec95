#include "foundation/current.h"
#include "foundation/registry.h"

#include <gtest/gtest.h>

TEST(Registry, TellsMissingValuesFromThoseOfAnotherType) {
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    CRegistry key("KAVORN\\PELVISTA\\");
    key.WriteString("Text", "5");
    key.WriteShort("Short", -5);
    key.WriteFloat("Float", -0.5f);

    uint32_t number = 7;
    EXPECT_EQ(key.ReadDword("Text", number), RegistryResult::WrongType);
    EXPECT_EQ(key.ReadDword("None", number), RegistryResult::Missing);
    EXPECT_EQ(number, 7u);
    QString text = "unchanged";
    EXPECT_EQ(key.ReadString("Short", text), RegistryResult::WrongType);
    EXPECT_EQ(text, "unchanged");

    int16_t shortNumber = 0;
    EXPECT_EQ(key.ReadShort("Short", shortNumber), RegistryResult::Ok);
    EXPECT_EQ(shortNumber, -5);
    EXPECT_EQ(key.ReadDword("Short", number), RegistryResult::Ok);
    EXPECT_EQ(number, 0xFFFFFFFBu);
    float fraction = 0;
    EXPECT_EQ(key.ReadFloat("Float", fraction), RegistryResult::Ok);
    EXPECT_EQ(fraction, -0.5f);

    ASSERT_TRUE(store.HasKey("Software\\KAVORN\\PELVISTA"));
    EXPECT_TRUE(CRegistry("KAVORN").DeleteKeyTree());
    EXPECT_FALSE(key.Exists());
}
