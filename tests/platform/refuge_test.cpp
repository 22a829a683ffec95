#include "platform/refuge.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>
#include <unistd.h>

TEST(Refuge, GivesANoteToTheNextStartOfItsUser) {
    const QTemporaryDir shared;
    const QStringList folders = {shared.filePath("missing"), shared.path()};
    const auto put = [&](const QString& name) {
        QFile file(shared.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write("theirs"));
        return file.fileName();
    };
    ASSERT_TRUE(LeaveNote("/var/tmp/Müller.lbsi", folders));
    const QString other = put("diary");
    ASSERT_TRUE(QFile::link(other, shared.filePath("pelvista-note-link")));
    const bool asRoot = chown(qPrintable(put("pelvista-note-foreign")), 1, 1) == 0;
    if (!asRoot)
        QFile::remove(shared.filePath("pelvista-note-foreign"));

    EXPECT_EQ(TakeNotes(folders), QStringList{"/var/tmp/Müller.lbsi"});
    EXPECT_EQ(TakeNotes(folders), QStringList()) << "told once";
    EXPECT_EQ(QDir(shared.path()).entryList(QDir::Files).size(), asRoot ? 3 : 2);
    EXPECT_FALSE(LeaveNote("lost", folders.first(1)));
}
