#include "foundation/current.h"
#include "foundation/data_vector.h"
#include "foundation/registry.h"
#include "model/channel/channel_list.h"
#include "model/preferences.h"

#include <gtest/gtest.h>

namespace {

class PreferencesTest : public testing::Test {
protected:
    SettingsStore m_store;
    Provide<SettingsStore> m_provide{m_store};
    CRegistry m_key{QStringLiteral("KAVORN\\PELVISTA\\")};
};

TEST_F(PreferencesTest, StayBetweenTwoRuns) {
    CAppPreferences before;
    before.FFTLogDB = -100;
    before.AScanLogic = 1;
    before.Increment = 5;
    before.GainStepIndex = 4;
    before.MeasUnit = LengthUnit::Inches;
    before.ScanSettingsColorIndex3 = -7;
    before.SetDefaultFolder(ScanStage::TofdChannel, QStringLiteral("/welds/Süd"));
    before.SetDefaultFolder(ScanStage::Browser, QStringLiteral("/pipes"));
    before.SetDefaultFolder(ScanStage(-3), QStringLiteral("/nowhere"));
    before.Save();

    const CAppPreferences after;
    EXPECT_EQ(after.FFTLogDB, -100);
    EXPECT_EQ(after.AScanLogic, 1);
    EXPECT_EQ(after.Increment, 5);
    EXPECT_EQ(after.GetGainStep(), 6);
    EXPECT_EQ(after.MeasUnit, LengthUnit::Inches);
    EXPECT_EQ(after.ScanSettingsColorIndex3, -7);
    EXPECT_EQ(after.DefaultFolders.size(), 2);
    EXPECT_EQ(after.GetDefaultFolder(ScanStage::TofdChannel), QStringLiteral("/welds/Süd"));
    EXPECT_EQ(after.GetDefaultFolder(ScanStage::None), QString());
}

TEST_F(PreferencesTest, ReplaceWhatIsOutOfRange) {
    m_key.WriteInt(QStringLiteral("FFTLogDB"), -60);
    m_key.WriteString(QStringLiteral("AScanLogic"), QStringLiteral("1"));
    m_key.WriteInt(QStringLiteral("PeakCorrectionPercent"), 401);
    m_key.WriteInt(QStringLiteral("Increment"), -1);
    m_key.WriteInt(QStringLiteral("GainStepIndex"), 5);
    const CAppPreferences preferences;
    EXPECT_EQ(preferences.FFTLogDB, -40);
    EXPECT_EQ(preferences.AScanLogic, 3) << "a text is no number";
    EXPECT_EQ(preferences.PeakCorrectionPercent, 50);
    EXPECT_EQ(preferences.Increment, 0);
    EXPECT_EQ(preferences.GetGainStep(), 0.5F);
}

TEST_F(PreferencesTest, KeepTheFoldersBeforeADamagedOne) {
    DataVector folders;
    folders.WriteInt32(1).WriteString(QStringLiteral("/a"));
    const qsizetype whole = folders.Bytes().size();
    folders.WriteInt32(2).WriteString(QStringLiteral("/b"));
    QByteArray bytes = folders.Bytes();
    for (qsizetype size = whole; size < bytes.size(); ++size) {
        m_key.WriteBinary(QStringLiteral("DefaultFolders"), bytes.first(size));
        const CAppPreferences preferences;
        EXPECT_EQ(preferences.DefaultFolders.size(), 1) << size;
        EXPECT_EQ(preferences.GetDefaultFolder(ScanStage::BScanChannel), QStringLiteral("/a"));
    }
    bytes.replace(whole + 4, 4, QByteArray("\xff\xff\xff\x7f", 4)); // a text of 2^31 characters
    m_key.WriteBinary(QStringLiteral("DefaultFolders"), bytes);
    EXPECT_EQ(CAppPreferences().DefaultFolders.size(), 1);
}

TEST_F(PreferencesTest, ReachEveryChannel) {
    CAppPreferences preferences;
    const Provide<CAppPreferences> provide(preferences);
    ChannelsSettingsManager channels;
    const Provide<ChannelsSettingsManager> provideChannels(channels);
    channels.Allocate(2, ChannelKind::Offline);
    preferences.SetAScanLogic(2);
    preferences.SetFFTLogDB(-20);
    for (const int n : {1, 2}) {
        EXPECT_EQ(channels.GetChannelSettings(n)->AScanLogic, 2);
        EXPECT_EQ(channels.GetChannelSettings(n)->Spectrum.FFTLogDB, -20);
    }
    preferences.SetAScanLogic(7);
    EXPECT_EQ(channels.GetChannelSettings(2)->AScanLogic, 3);

    // Another unit of length: a range of 100 mm is no range of 100 inches.
    preferences.MeasUnit = LengthUnit::Inches;
    channels.GetChannelSettings(1)->ApplyAppSettings();
    EXPECT_FLOAT_EQ(channels.GetChannelSettings(1)->GetParamFloat(Param::Range), 3.937F);
}

} // namespace
