// CARELESS_SEED=7 CARELESS_STEPS=20000 test_careless gives him other ideas and more time.

#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <csignal>
#include <gtest/gtest.h>

static QString FromOutside(const char* variable, int otherwise) {
    return qEnvironmentVariable(variable, QString::number(otherwise));
}

/// The last of his numbered steps, and all that came after them: the trace of a crash, whole.
static std::string EndOf(const QByteArray& output) {
    constexpr qsizetype StepsShown = 8000; // bytes
    const qsizetype last = QString::fromLatin1(output).lastIndexOf(
        QRegularExpression(QStringLiteral(R"(\n[ \d-]{4}\d+ \S)")));
    return output.mid(std::max<qsizetype>(last - StepsShown, 0)).toStdString();
}

/// `output` stays empty where he cannot be kept in.
static void LetHimWork(const QStringList& work, int steps, QByteArray& output) {
    constexpr int NoFence = 77;
    constexpr int LongestSilence = 90'000; // milliseconds; he tells each step
    const QTemporaryDir folder;
    const QString seed = FromOutside("CARELESS_SEED", 1);
    QProcess program;
    program.setProcessChannelMode(QProcess::MergedChannels);
    program.start(QStringLiteral(BINARY_DIR "/bin/pelvista-careless"),
                  QStringList{folder.path(), seed, FromOutside("CARELESS_STEPS", steps)} + work);
    ASSERT_TRUE(program.waitForStarted());
    while (program.waitForReadyRead(LongestSilence)) {
    }
    if (program.state() == QProcess::Running) // its crash report says where it hangs
        kill(pid_t(program.processId()), SIGABRT);
    program.waitForFinished();
    if (program.exitCode() == NoFence)
        GTEST_SKIP() << "this kernel has no Landlock to keep him from other files";
    output = program.readAll();
    EXPECT_TRUE(program.state() == QProcess::NotRunning &&
                program.exitStatus() == QProcess::NormalExit && program.exitCode() == 0)
        << "seed " << seed.toStdString() << ", his last steps:\n"
        << EndOf(output);
}

TEST(CarelessOperator, NeitherCrashesNorLocksTheProgram) {
    QByteArray output;
    LetHimWork({}, 1500, output);
}

TEST(CarelessOperator, NorOnTheLiveScreensOfAnInstrumentInTrouble) {
    QByteArray output;
    LetHimWork({"scanning"}, 240, output);
    if (IsSkipped())
        return;
    for (const QByteArray screen :
         {"BScan", "Tofd", "Fdb", "Strips", "Views", "XY", "FloorMap", "Motor"})
        EXPECT_TRUE(output.contains("arrives at " + screen)) << screen.toStdString();
}
