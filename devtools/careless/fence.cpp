#include "devtools/careless/fence.h"

#include <QDir>

#include <fcntl.h>
#include <linux/landlock.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

static bool AllowChangesOnlyIn(const QString& folder) {
    constexpr uint64_t changes = LANDLOCK_ACCESS_FS_WRITE_FILE | LANDLOCK_ACCESS_FS_REMOVE_DIR |
                                 LANDLOCK_ACCESS_FS_REMOVE_FILE | LANDLOCK_ACCESS_FS_MAKE_DIR |
                                 LANDLOCK_ACCESS_FS_MAKE_REG | LANDLOCK_ACCESS_FS_MAKE_SOCK |
                                 LANDLOCK_ACCESS_FS_MAKE_FIFO | LANDLOCK_ACCESS_FS_MAKE_SYM;
    landlock_ruleset_attr handled{};
    handled.handled_access_fs = changes;
    const int rules = int(syscall(SYS_landlock_create_ruleset, &handled, sizeof(handled), 0));
    const landlock_path_beneath_attr allowed{
        changes, open(QFile::encodeName(folder).constData(), O_PATH | O_CLOEXEC)};
    const bool fenced =
        syscall(SYS_landlock_add_rule, rules, LANDLOCK_RULE_PATH_BENEATH, &allowed, 0) == 0 &&
        prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 &&
        syscall(SYS_landlock_restrict_self, rules, 0) == 0;
    close(allowed.parent_fd);
    close(rules);
    return fenced;
}

bool FenceIn(const QString& folder) {
    const QDir home(folder);
    qputenv("HOME", QFile::encodeName(folder));
    for (const char* variable : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME",
                                 "XDG_RUNTIME_DIR", "TMPDIR", "PATH", "CUPS_SERVER"}) {
        const QString empty = home.filePath(u'.' + QLatin1String(variable));
        home.mkpath(empty);
        QFile::setPermissions(empty, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        qputenv(variable, QFile::encodeName(empty));
    }
    qputenv("QT_QPA_PLATFORM", "offscreen");
    return QDir::setCurrent(folder) && AllowChangesOnlyIn(folder);
}
