#include "platform/refuge.h"

#include <QDir>
#include <QTemporaryFile>

#include <unistd.h>

static const QString NotePrefix = QStringLiteral("pelvista-note-");

QStringList Refuges() {
    return {QStringLiteral("/var/tmp"), QDir::tempPath()};
}

bool LeaveNote(const QString& note, const QStringList& folders) {
    return std::ranges::any_of(folders, [bytes = note.toUtf8()](const QString& folder) {
        QTemporaryFile file(folder + u'/' + NotePrefix + QLatin1String("XXXXXX"));
        const bool named = file.open() && !file.fileName().isEmpty(); // it has none before
        const bool written = named && file.write(bytes) == bytes.size() && file.flush();
        file.setAutoRemove(!written);
        return written;
    });
}

QStringList TakeNotes(const QStringList& folders) {
    constexpr qint64 Longest = 1 << 20;
    QStringList notes;
    for (const QString& folder : folders) {
        // In a folder that all share, only its owner can put something else in a file's place.
        for (const QFileInfo& entry :
             QDir(folder).entryInfoList({NotePrefix + u'*'}, QDir::Files | QDir::NoSymLinks)) {
            QFile file(entry.filePath());
            if (entry.ownerId() != geteuid() || !file.open(QIODevice::ReadOnly))
                continue;
            notes << QString::fromUtf8(file.read(Longest));
            file.remove();
        }
    }
    return notes;
}
