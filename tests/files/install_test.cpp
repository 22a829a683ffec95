#include "platform/paths.h"
#include "platform/settings_store.h"

#include <QDirIterator>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

#include <gtest/gtest.h>

static QStringList EverythingIn(const QDir& folder) {
    QStringList names;
    for (QDirIterator each(folder.path(), QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot,
                           QDirIterator::Subdirectories);
         each.hasNext();)
        names << folder.relativeFilePath(each.next());
    names.sort();
    return names;
}

static bool Install(const QStringList& options) {
    return QProcess::execute(CMAKE_COMMAND, QStringList{"--install", BINARY_DIR} + options) == 0;
}

TEST(Installed, StartsFromAnywhereAndWritesNothingBesideItself) {
    const QTemporaryDir folder;
    ASSERT_TRUE(Install({"--prefix", folder.filePath("first")}));
    const QDir prefix(folder.filePath("moved here"));
    ASSERT_TRUE(QDir().rename(folder.filePath("first"), prefix.path()));
    ASSERT_TRUE(QFile::link(prefix.filePath("bin/pelvista"), folder.filePath("link")));
    QFile ini(prefix.filePath("share/pelvista/kz8xx.ini"));
    ASSERT_TRUE(ini.open(QIODevice::ReadWrite));
    EXPECT_TRUE(ini.readAll().contains("\nCreateDump=1\n"));
    ini.write("dumpPath=" + folder.filePath("dumps").toUtf8());
    ini.close();
    const QStringList installed = EverythingIn(prefix);

    QProcess program;
    program.setWorkingDirectory(prefix.filePath("share/icons"));
    program.start(folder.filePath("link"));
    // Without its language file or its probe table it doesn't get as far as its colours.
    EXPECT_TRUE(QTest::qWaitFor(
        [] {
            return SettingsStore(Paths::Configuration() + "/settings")
                .HasKey("SOFTWARE\\KAVORN\\PELVISTA\\Theme Color");
        },
        30000));
    program.terminate();
    ASSERT_TRUE(program.waitForFinished());
    EXPECT_EQ(program.exitCode(), 0);
    EXPECT_TRUE(QFile::exists(folder.filePath("dumps"))) << "the ini was not read";
    EXPECT_EQ(EverythingIn(prefix), installed);

    ASSERT_TRUE(Install({"--prefix", prefix.path()}));
    ASSERT_TRUE(ini.open(QIODevice::ReadOnly));
    EXPECT_TRUE(ini.readAll().contains("\ndumpPath=")) << "the technician's options were replaced";

    EXPECT_FALSE(prefix.exists("bin/MotionAgent"));
    ASSERT_TRUE(Install({"--prefix", prefix.path(), "--component", "simulator"}));
    EXPECT_TRUE(QFileInfo(prefix.filePath("bin/MotionAgent")).isExecutable());
}
