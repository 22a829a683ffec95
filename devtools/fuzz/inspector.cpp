#include "devtools/fuzz/inspector.h"

#include "app/file_types.h"
#include "devtools/careless/windows.h"
#include "foundation/language.h"
#include "platform/paths.h"
#include "report/print_dialogs.h"
#include "ui/modal.h"
#include "views/scan/recorded_screen.h"

#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QTemporaryDir>
#include <QTest>

namespace {

void WaitFor(const std::function<bool()>& condition) {
    QApplication::processEvents();
    while (!condition())
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

void WaitForWork() {
    WaitFor([] { return !IsAtWork(); });
}

void AddCommands(const QWidget& menu, QList<QAction*>& commands) {
    for (QAction* entry : menu.actions()) {
        if (!entry->isVisible() || !entry->isEnabled() || entry->isSeparator())
            continue;
        if (entry->menu())
            AddCommands(*entry->menu(), commands);
        else
            commands << entry;
    }
}

void End(QDialog& dialog) {
    const QPointer open(&dialog);
    dialog.reject();
    if (open && open->isVisible())
        open->done(IDCANCEL);
}

void SaveSomewhere(QFileDialog& dialog) {
    static const QTemporaryDir folder(Paths::Temporary() + "/saved-XXXXXX");
    for (const QFileInfo& earlier : QDir(folder.path()).entryInfoList(QDir::Files))
        QFile::remove(earlier.filePath());
    dialog.findChild<QLineEdit*>("fileNameEdit")->setText(folder.filePath("saved"));
    QMetaObject::invokeMethod(&dialog, "accept");
}

} // namespace

QList<QAction*> CommandsOf(const QWidget& window) {
    QList<QAction*> commands;
    for (const QMenuBar* bar : window.findChildren<QMenuBar*>())
        if (bar->window() == &window)
            AddCommands(*bar, commands);
    return commands;
}

Inspector::Inspector(Zeal zeal, uint32_t whim) : m_zeal(zeal), m_dice(whim) {
    m_watch.callOnTimeout([this] {
        const QPointer dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (!dialog || dialog->inherits("CProgressDlg") || m_answering.contains(dialog))
            return;
        m_answering << dialog;
        // Not from this timer's own event: it has to tick on for the dialogs over this one.
        QTimer::singleShot(0, &m_watch, [this, dialog] {
            if (dialog)
                Answer(*dialog);
            m_answering.removeAll(dialog);
        });
    });
    m_watch.start(2);
}

ResultCode Inspector::Open(const QString& path) {
    const FileType& type = *FindFileType(path);
    return Open(
        type.Screen,
        {.Path = path, .DefectList = type.DefectList, .Kind = type.Kind, .Scan = type.Scan});
}

ResultCode Inspector::Open(ScreenId screen, const ScreenSetup& setup) {
    if (IsAbsent())
        return ResultCode::Ok;
    const std::unique_ptr<CBaseDialog> window = Screens().at(screen)();
    std::optional<ResultCode> opened;
    if (auto* withFile = dynamic_cast<IScreen*>(window.get())) {
        withFile->SetUp(setup);
        withFile->OpenFile([&](ResultCode result) { opened = result; });
    } else {
        opened = ResultCode::Ok;
    }
    if (!opened)
        WaitFor([&] { return opened.has_value(); });
    if (opened == ResultCode::Ok)
        Examine(*window);
    window->hide();
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return *opened;
}

void Inspector::Examine(CBaseDialog& screen) {
    screen.show();
    // A list of defects lies over its screen.
    if (auto* over = qobject_cast<CBaseDialog*>(QApplication::activeModalWidget());
        over && over != &screen && !IsAtWork() && !m_answering.contains(over)) {
        m_answering << over;
        return Examine(*over);
    }
    const QPointer alive(&screen);
    Try(screen, 4);
    WaitFor([&] { return !alive || !IsBlocked(alive); });
    if (!alive)
        return;
    // A report takes longer than all the rest.
    if (m_zeal == OnlyLooks || m_dice() % 3 || !screen.isVisible())
        return;
    for (QAction* command : CommandsOf(screen))
        if (command->data() == CmdPrint)
            return command->trigger(), WaitForWork();
    for (const Aim& aim : AimsIn(&screen))
        if (aim.Commands && aim.Name.endsWith(LangText(Text::Print), Qt::CaseInsensitive))
            return QTest::mouseClick(aim.Widget, Qt::LeftButton), WaitForWork();
}

void Inspector::Try(QWidget& window, int things) {
    const QPointer alive(&window);
    WaitForWork(); // which draws what is to be seen
    for (; m_zeal == TriesThings && things > 0 && alive && alive->isVisible(); --things) {
        WaitFor([&] { return !alive || !IsBlocked(alive); });
        if (alive && alive->isVisible())
            TrySomething(window);
        WaitForWork();
    }
}

void Inspector::TrySomething(QWidget& window) {
    QList<QAction*> commands = CommandsOf(window);
    commands.removeIf([](const QAction* command) {
        return command->data() == CmdExit || command->data() == CmdOpen;
    });
    std::vector<Aim> aims = AimsIn(&window);
    std::erase_if(aims, [](const Aim& aim) {
        return aim.Widget->inherits("QMenuBar") || aim.Place.isEmpty();
    });
    const bool hasMenu = !commands.empty();
    if (hasMenu && m_dice() % 2)
        return commands[m_dice() % commands.size()]->trigger();
    if (aims.empty())
        return;
    // Where there is a menu, the picture is what is clicked on.
    std::vector<double> weights;
    for (const Aim& aim : aims)
        weights.push_back(hasMenu ? aim.Place.width() * aim.Place.height() : 1);
    const Aim& aim =
        aims[std::discrete_distribution<size_t>(weights.begin(), weights.end())(m_dice)];
    for (int clicks = hasMenu ? 3 : 1; clicks > 0 && aim.Widget; --clicks) {
        const QPoint point = aim.Place.topLeft() + QPoint(int(m_dice() % aim.Place.width()),
                                                          int(m_dice() % aim.Place.height()));
        QMouseEvent move(QEvent::MouseMove, point, aim.Widget->mapToGlobal(point), {}, {}, {});
        QApplication::sendEvent(aim.Widget, &move);
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {},
                          aim.Widget->mapTo(&window, point));
        while (QWidget* popup = QApplication::activePopupWidget())
            popup->close();
        WaitForWork();
    }
}

void Inspector::Answer(QDialog& dialog) {
    const QPointer open(&dialog);
    if (auto* files = qobject_cast<QFileDialog*>(&dialog)) {
        if (files->acceptMode() == QFileDialog::AcceptSave)
            SaveSomewhere(*files);
    } else if (auto* output = qobject_cast<CDLG_PrintTypeSel*>(&dialog)) {
        output->Choice = m_dice() % 2 ? CDLG_PrintTypeSel::Printer : CDLG_PrintTypeSel::Word;
        output->done(IDOK);
    } else {
        const int things = std::min(m_patience, 2);
        m_patience -= things;
        Try(dialog, things);
        if (open && open->isVisible() && m_dice() % 2)
            QTest::keyClick(dialog.windowHandle(), Qt::Key_Return);
    }
    if (open && open->isVisible())
        End(dialog);
}
