#include "foundation/external_settings.h"

#include <QFileInfo>
#include <QTemporaryDir>

#include <gtest/gtest.h>

class ExternalSettingsTest : public testing::Test {
protected:
    CZ8M1Settings Loaded(const QByteArray& text) {
        QFile file(folder.filePath("settings.ini"));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
        file.close();
        CZ8M1Settings settings(file.fileName());
        EXPECT_TRUE(settings.Load());
        return settings;
    }
    QTemporaryDir folder;
};

TEST_F(ExternalSettingsTest, ReadsWhatPeopleWrite) {
    const CZ8M1Settings settings = Loaded("  ; LogFile=0\r\n"
                                          " LogFile = 1 \r\n"
                                          "OutputDebugInfo=1\n"
                                          "createdump=1\n"
                                          "=5\nno equals sign\n"
                                          "ClientFilter=-12 (the second one)\n"
                                          "SocketNoDelay=0\nSocketNoDelay=off\n"
                                          "RedrawRefreshRate=25");
    EXPECT_TRUE(settings.logFile);
    EXPECT_TRUE(settings.outputDebugInfo);
    EXPECT_FALSE(settings.createDump);
    EXPECT_EQ(settings.clientFilter, -12);
    EXPECT_FALSE(settings.socketNoDelay);
    EXPECT_FLOAT_EQ(settings.RedrawPeriod(), 0.04f);
}

TEST_F(ExternalSettingsTest, ReplacesValuesOutsideTheirRange) {
    const CZ8M1Settings settings =
        Loaded("HideWindows=7\nSocketNoDelay=-3\nLogLevel=9\nRedrawRefreshRate=99999999999999\n"
               "RedrawRefreshRateXY=0\ndumpType=4194304\n");
    EXPECT_FALSE(settings.hideWindows);
    EXPECT_TRUE(settings.socketNoDelay);
    EXPECT_EQ(settings.logLevel, 2);
    EXPECT_EQ(settings.redrawRefreshRate, 50);
    EXPECT_EQ(settings.redrawRefreshRateXY, 0);
    EXPECT_EQ(settings.dumpType, 0);
    EXPECT_EQ(Loaded("RedrawRefreshRate=0").RedrawPeriod(), 0);
}

TEST_F(ExternalSettingsTest, FallsBackToTheLogFolderForDumps) {
    const QString wanted = folder.filePath("a/b");
    EXPECT_EQ(Loaded("dumpPath=" + wanted.toUtf8() + "/").dumpPath, wanted);
    EXPECT_TRUE(QFileInfo(wanted).isDir());
    for (const char* unusable : {"", "D:\\Dumps", "/dev/null/dumps"})
        EXPECT_EQ(Loaded(QByteArray("dumpPath=") + unusable).dumpPath, Paths::Logs()) << unusable;

    CZ8M1Settings withoutFile(folder.filePath("missing.ini"));
    EXPECT_FALSE(withoutFile.Load());
    EXPECT_EQ(withoutFile.dumpPath, Paths::Logs());
}
