#include "platform/settings_store.h"
#include "support/full_disk.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QFile>
#include <QTemporaryDir>

#include <atomic>
#include <csignal>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

using testing::ElementsAre;
using Value = SettingsStore::Value;

class SettingsStoreTest : public testing::Test {
protected:
    QByteArray Bytes() const {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    void SetBytes(const QByteArray& bytes) const {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }
    QTemporaryDir folder;
    const QString path = folder.filePath("deeper/settings");
};

static std::vector<QString> Names(const std::vector<SettingsStore::KeyInfo>& keys) {
    std::vector<QString> names;
    for (const auto& key : keys)
        names.push_back(key.name);
    return names;
}

TEST_F(SettingsStoreTest, KeepsTypedValuesAndTheTreeOfKeys) {
    const std::pair<QString, Value> values[] = {
        {"Number", uint32_t(0xFFFFFFFF)},
        {"Large", uint64_t(1) << 63},
        {QString::fromUtf8("Prüfköpfe"), QString::fromUtf16(u"a\n\0b", 4)},
        {"Nothing", QString()},
        {"Bytes", QByteArray("\0\xff", 2)}};
    {
        SettingsStore store(path);
        for (const auto& [name, value] : values)
            store.Set("SOFTWARE\\KAVORN\\PELVISTA\\CH1", name, value);
        store.CreateKey("Software\\KAVORN\\PELVISTA 2");
        store.Set("software\\kavorn\\pelvista\\ch2\\", "Number", uint32_t(2));
    }
    SettingsStore store(path);
    for (const auto& [name, value] : values) {
        const Value* found = store.Find("Software\\Kavorn\\Pelvista\\\\ch1\\", name.toUpper());
        ASSERT_TRUE(found) << qPrintable(name);
        EXPECT_EQ(*found, value) << qPrintable(name);
    }
    EXPECT_THAT(Names(store.SubKeys("SOFTWARE\\KAVORN\\")), ElementsAre("PELVISTA", "PELVISTA 2"));
    EXPECT_THAT(Names(store.SubKeys("")), ElementsAre("SOFTWARE"));
    EXPECT_LT(store.SubKeys("")[0].written.secsTo(QDateTime::currentDateTime()), 60);

    EXPECT_TRUE(store.DeleteTree("SOFTWARE\\KAVORN\\PELVISTA"));
    EXPECT_FALSE(store.DeleteTree("SOFTWARE\\KAVORN\\PELVISTA"));
    EXPECT_FALSE(store.HasKey("SOFTWARE\\KAVORN\\PELVISTA\\CH1"));
    EXPECT_TRUE(store.HasKey("SOFTWARE\\KAVORN\\PELVISTA 2"));
}

TEST_F(SettingsStoreTest, SetsAFileAsideThatIsDamagedAnywhere) {
    {
        SettingsStore store(path);
        store.Set("Key", "Name", QString("text"));
        store.Set("Key\\Below", "Bytes", QByteArray(100, 'x'));
    }
    const QByteArray good = Bytes();
    std::vector<QByteArray> damaged = {"", "[General]\nName=text\n", QByteArray(5000, '\0')};
    for (qsizetype i = 0; i < good.size(); ++i) {
        damaged.push_back(good.left(i));
        damaged.push_back(good);
        damaged.back()[i] = char(~good[i]);
    }
    for (const QByteArray& bytes : damaged) {
        SetBytes(bytes);
        SettingsStore store(path);
        if (store.FileSetAside().isEmpty()) { // only what the content doesn't depend on
            EXPECT_EQ(*store.Find("Key", "Name"), Value(QString("text")));
            EXPECT_EQ(*store.Find("Key\\Below", "Bytes"), Value(QByteArray(100, 'x')));
            continue;
        }
        EXPECT_FALSE(store.HasKey("Key"));
        store.Set("Key", "Name", QString("new"));
        EXPECT_TRUE(store.Flush());
        QFile aside(store.FileSetAside());
        ASSERT_TRUE(aside.open(QIODevice::ReadOnly));
        EXPECT_EQ(aside.readAll(), bytes);
        EXPECT_TRUE(SettingsStore(path).FileSetAside().isEmpty());
    }
}

TEST_F(SettingsStoreTest, IsWholeAfterTheProgramWasKilledWhileWriting) {
    uint32_t last = 0;
    for (int round = 0; round < 20; ++round) {
        int reports[2]; // the program says what it has written, however slow the machine is
        ASSERT_EQ(pipe(reports), 0);
        const pid_t child = fork();
        if (child == 0) {
            close(reports[0]);
            SettingsStore store(path);
            for (uint32_t n = last + 1;; ++n) {
                store.Set("A", "n", n);
                store.Set("B", "filling", QByteArray(int(n % 7) * 10000, char(n)));
                store.Set("C", "n", n);
                if (!store.Flush() || write(reports[1], &n, sizeof(n)) != sizeof(n))
                    _exit(1);
            }
        }
        close(reports[1]);
        const auto readReport = [&] { return read(reports[0], &last, sizeof(last)); };
        for (int written = 0; written < 3; ++written)
            EXPECT_EQ(readReport(), ssize_t(sizeof(last)));
        usleep(useconds_t(round * 170)); // so that it is somewhere else in its work each time
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        while (readReport() > 0) {
        }
        close(reports[0]);

        SettingsStore store(path);
        ASSERT_TRUE(store.FileSetAside().isEmpty());
        const Value* n = store.Find("A", "n");
        ASSERT_TRUE(n);
        EXPECT_EQ(*n, *store.Find("C", "n"));
        EXPECT_GE(std::get<uint32_t>(*n), last); // what it had written is there
        last = std::get<uint32_t>(*n);
    }
}

TEST_F(SettingsStoreTest, WritesSoonAfterAChange) {
    SettingsStore store(path);
    store.Set("Key", "Name", uint32_t(1));
    const QDeadlineTimer limit(10000);
    while (!QFile::exists(path) && !limit.hasExpired())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 100);
    EXPECT_EQ(*SettingsStore(path).Find("Key", "Name"), Value(uint32_t(1)));
}

static std::atomic<bool> diskIsBusy = false, somebodyWaits = false;
/// In place of the system's, for the whole test program.
extern "C" int fsync(int file) {
    for (const QDeadlineTimer patience(5000); diskIsBusy && !patience.hasExpired(); usleep(1000))
        somebodyWaits = true;
    return int(syscall(SYS_fsync, file));
}

TEST_F(SettingsStoreTest, KeepsNobodyWaitingForABusyDisk) {
    const QDeadlineTimer limit(20'000);
    const auto goOnUntil = [&](const std::function<bool()>& condition) {
        while (!condition() && !limit.hasExpired())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 100);
    };
    SettingsStore store(path);
    store.Set("Key", "Name", uint32_t(1));
    diskIsBusy = true;
    goOnUntil([] { return somebodyWaits.load(); });
    EXPECT_FALSE(QFile::exists(path));
    store.Set("Key", "Name", uint32_t(2));
    diskIsBusy = false;
    const auto written = [&] {
        const SettingsStore file(path);
        const Value* value = file.Find("Key", "Name");
        return value && *value == Value(uint32_t(2));
    };
    goOnUntil(written);
    EXPECT_TRUE(written());
}

TEST_F(SettingsStoreTest, TellsWhenItCannotWriteAndTriesAgain) {
    QFile inTheWay(folder.filePath("deeper"));
    ASSERT_TRUE(inTheWay.open(QIODevice::WriteOnly));
    SettingsStore store(path);
    store.Set("Key", "Name", uint32_t(1));
    EXPECT_FALSE(store.Flush());
    inTheWay.remove();
    EXPECT_TRUE(store.Flush());
    EXPECT_TRUE(SettingsStore(path).HasKey("Key"));
}

TEST_F(SettingsStoreTest, OutlivesAFullDiskAndTriesAgain) {
    SettingsStore store(path);
    store.Set("Probe", "Angle", uint32_t(45));
    ASSERT_TRUE(store.Flush());
    const QByteArray before = Bytes();
    store.Set("Probe", "Angle", uint32_t(70));
    const bool flushed = [&] {
        const FullDisk full(10);
        return store.Flush();
    }();
    EXPECT_FALSE(flushed);
    EXPECT_EQ(Bytes(), before);
    EXPECT_TRUE(store.Flush());
    EXPECT_NE(Bytes(), before);
}
