#include "ui/screen_tools.h"

#include "foundation/result_info.h"
#include "platform/drives.h"
#include "platform/station.h"
#include "ui/file_dialog.h"
#include "ui/message_box.h"
#include "ui/modal.h"
#include "ui/modeless_notice.h"

#include <QDir>
#include <QTimer>

void FillDisplay(QWidget& window) {
    window.setWindowState(CurrentStation().IsInstrument ? Qt::WindowFullScreen
                                                        : Qt::WindowMaximized);
}

void AfterKey(QWidget& screen, std::function<void()> command) {
    QTimer::singleShot(0, &screen, [&screen, command = std::move(command)] {
        if (screen.isEnabled() && !HasModalDialog(&screen))
            command();
    });
}

void TellSoon(QWidget& screen, const QString& text, MessageIcon icon) {
    QTimer::singleShot(
        0, &screen, [&screen, text, icon] { ModalMessageBox(FrontDialogOf(&screen), text, icon); });
}

void TellDeviceNewsSoon(QWidget& screen, const QString& text, MessageIcon icon) {
    QTimer::singleShot(0, &screen, [&screen, text, icon] {
        TellDeviceNews(&screen, {.Text = text, .Icon = icon});
    });
}

void TellIfNewer(QWidget* owner, const FileState& file, ResultCode read) {
    if (read != ResultCode::NewerVersion)
        return;
    NotePartlyRead(file);
    ModalMessageBox(owner, GetResultText(read), MessageIcon::Information);
}

QString UsableFolder(const QString& folder, const QString& otherwise) {
    const bool isOurs = folder.startsWith(Paths::ResultsRoot() + u'/');
    // A file dialog waits for a drive that doesn't answer.
    return !Answers(folder) || QFileInfo(folder).isDir() || (isOurs && QDir().mkpath(folder))
               ? folder
               : otherwise;
}

FocusGuard::~FocusGuard() {
    if (m_screen.focusWidget() != m_focus)
        m_screen.setFocus();
}
