// CARELESS_SEED=7 CARELESS_STEPS=20000 test_careless gives him other ideas and more time.

#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

static QString FromOutside(const char* variable, int otherwise) {
    return qEnvironmentVariable(variable, QString::number(otherwise));
}

TEST(CarelessOperator, NeitherCrashesNorLocksTheProgram) {
    constexpr int NoFence = 77;
    const QTemporaryDir folder;
    const QString seed = FromOutside("CARELESS_SEED", 1);
    QProcess program;
    program.setProcessChannelMode(QProcess::MergedChannels);
    program.start(QStringLiteral(BINARY_DIR "/bin/pelvista-careless"),
                  {folder.path(), seed, FromOutside("CARELESS_STEPS", 1500)});
    ASSERT_TRUE(program.waitForFinished(-1));
    if (program.exitCode() == NoFence)
        GTEST_SKIP() << "this kernel has no Landlock to keep him from other files";
    EXPECT_TRUE(program.exitStatus() == QProcess::NormalExit && program.exitCode() == 0)
        << "seed " << seed.toStdString() << ", his last steps:\n"
        << program.readAll().right(20000).toStdString();
}
