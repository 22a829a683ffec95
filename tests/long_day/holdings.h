#pragma once

#include "platform/paths.h"

#include <QApplication>
#include <QDirIterator>
#include <QFile>
#include <QThreadPool>

#include <malloc.h>
#include <ostream>

#ifdef __SANITIZE_ADDRESS__
extern "C" size_t __sanitizer_get_current_allocated_bytes();
#endif

/// What this process holds at one moment.
struct Holdings {
    /// On the GUI thread.
    static Holdings Now() {
        QThreadPool::globalInstance()->waitForDone(); // ends its idle threads, and their handles
        malloc_trim(0);
        return {.HeapKilobytes = long(HeapBytes() / 1024),
                .ResidentKilobytes = StatusKilobytes("RssAnon:"),
                .Threads = OwnThreads(),
                .Handles = Entries("/proc/self/fd"),
                .TemporaryFiles = Entries(Paths::Temporary(), QDirIterator::Subdirectories) +
                                  Entries(Paths::Runtime(), QDirIterator::Subdirectories),
                .Widgets = QApplication::allWidgets().size()};
    }

    long HeapKilobytes = 0;     ///< in use
    long ResidentKilobytes = 0; ///< also what doesn't come from the heap
    long Threads = 0, Handles = 0, TemporaryFiles = 0, Widgets = 0;

private:
    static size_t HeapBytes() {
#ifdef __SANITIZE_ADDRESS__
        return __sanitizer_get_current_allocated_bytes();
#else
        const struct mallinfo2 heap = mallinfo2();
        return heap.uordblks + heap.hblkhd;
#endif
    }
    static QByteArray Read(const QString& path) {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    /// Those of Qt's pool come and go as they like.
    static long OwnThreads() {
        const QDir tasks("/proc/self/task");
        return std::ranges::count_if(
            tasks.entryList(QDir::Dirs | QDir::NoDotAndDotDot), [&](const QString& task) {
                return !Read(tasks.filePath(task + "/comm")).contains("pooled");
            });
    }
    static long StatusKilobytes(const QByteArray& name) {
        const QByteArray text = Read("/proc/self/status");
        return std::atol(text.constData() + text.indexOf(name) + name.size());
    }
    static long Entries(const QString& folder, QDirIterator::IteratorFlags flags = {}) {
        const auto all = QDir::AllEntries | QDir::System | QDir::Hidden | QDir::NoDotAndDotDot;
        long count = 0;
        for (QDirIterator entries(folder, all, flags); entries.hasNext(); entries.next())
            ++count;
        return count;
    }
};

inline std::ostream& operator<<(std::ostream& out, const Holdings& held) {
    return out << "heap " << held.HeapKilobytes << " KB, resident " << held.ResidentKilobytes
               << " KB, " << held.Threads << " threads, " << held.Handles << " handles, "
               << held.TemporaryFiles << " temporary files, " << held.Widgets << " widgets";
}
