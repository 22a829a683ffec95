#include "app/application.h"

#include "app/results_folders.h"
#include "foundation/crash.h"
#include "foundation/language.h"
#include "foundation/logger.h"
#include "foundation/path_functions.h"
#include "foundation/registry.h"
#include "foundation/result_info.h"
#include "link/identity_file.h"
#include "model/picture_folder.h"
#include "platform/drives.h"
#include "platform/refuge.h"
#include "platform/station.h"
#include "ui/message_box.h"
#include "ui/modal.h"
#include "ui/spoken.h"
#include "ui/unattended.h"

#include <QApplication>
#include <QSessionManager>

/// The log is wanted from the first line on.
static CZ8M1Settings LoadExternalSettings() {
    CZ8M1Settings settings;
    settings.Load();
    if (settings.outputDebugInfo) {
        Logger().AddHandler(std::make_unique<TraceLogHandler>());
        if (settings.logFile)
            Logger().AddHandler(
                std::make_unique<FileLogHandler>(QStringLiteral("log-"), Paths::Logs()));
    }
    InstallCrashHandlers(settings.createDump ? settings.dumpPath : QString());
    return settings;
}

static QString SettingsPath() {
    return Paths::Configuration() + QLatin1String("/settings");
}

CApplication::CApplication()
    : m_external(LoadExternalSettings()), m_settings(SettingsPath()),
      m_room(SettingsPath() + QLatin1String(".room"), 1 << 19),
      m_instrument({.NoDelay = m_external.socketNoDelay, .ShowRates = m_external.showAScansPerSec}),
      m_keys(qApp), m_stops(qApp), m_taps(qApp) {}

int CApplication::Run() {
    QApplication::setQuitOnLastWindowClosed(false); // the navigation decides
    if (!CheckInstallation())
        return 1;
    CurrentStation().IsInstrument = CheckIdentityFile().has_value();
    CurrentStation().LocalPrinters = 1; // the one that writes a PDF file is always there
    m_texts.LoadLanguageChoice();
    m_theme.Init();
    ApplyThemeToApplication();
    LetControlsSpeak();
    TellAboutLostSettings();
    TellAboutSavedWork();
    AskAboutCrashReports();
    PictureFolder::DeleteAbandoned();
    CreateResultsFolders();
    m_channels.Allocate(FewestChannelEntries, ChannelKind::Live);

    QObject::connect(&m_navigation, &CNavigation::Ended, qApp, [this] { End(); });
    const auto session = QObject::connect(
        qApp, &QGuiApplication::commitDataRequest, qApp, [this](QSessionManager& manager) {
            if (manager.isPhase2())
                EndUnattended();
            else // GNOME asks before the user has confirmed the logout
                manager.requestPhase2();
        });
    const auto leave = qScopeGuard([session] { QObject::disconnect(session); });
    if (CurrentStation().IsInstrument)
        m_navigation.OpenMainMenu();
    else
        m_navigation.OpenBrowser();
    const int result = m_signalled ? 0 : QApplication::exec();
    m_navigation.CloseAllScreens();
    SaveSettings();
    return result;
}

void CApplication::End() {
    AfterAllDialogs([] { QApplication::exit(); });
}

static CRegistry SavedWorkKey() {
    return CRegistry(QStringLiteral("KAVORN\\PELVISTA"));
}
static const QString SavedWorkName = QStringLiteral("SavedAtTheEnd");
/// Before the name of a file that could not be written.
static constexpr QChar NotWritten = u'!';

void CApplication::EndUnattended() {
    if (std::exchange(m_signalled, true))
        return;
    m_motor.SendMotorCode(MotorCode::Stop); // nobody watches it, and saving may take a while
    QStringList files = SaveUnattended();
    for (QString& file : files)
        if (Answers(file) && !QFileInfo::exists(file))
            file.prepend(NotWritten);
    if (!files.isEmpty())
        SavedWorkKey().WriteString(SavedWorkName, files.join(u'\n'));
    SaveSettings(); // the system may not wait for a window that still saves to a slow drive
    End();
}

void CApplication::EndWithoutDisplay() {
    EndUnattended();
    m_motor.AwaitLastStop();
    // Screens store their settings when they are deleted, but their dialogs may stand on the stack
    // of callers that never go on.
    for (QWidget* window : QApplication::topLevelWidgets())
        window->setParent(nullptr);
    m_navigation.CloseAllScreens();
    SaveSettings();
}

void CApplication::TellAboutSavedWork() {
    QStringList files = TakeNotes();
    if (QString known; SavedWorkKey().ReadString(SavedWorkName, known) == RegistryResult::Ok)
        files.prepend(known);
    if (files.isEmpty())
        return;
    files = files.join(u'\n').split(u'\n');
    files.removeDuplicates(); // each attempt to write the settings leaves a note
    SavedWorkKey().WriteString(SavedWorkName, files.join(u'\n'));
    QStringList saved, moved, lost;
    for (const QString& file : files)
        if (file.startsWith(NotWritten))
            lost << file.mid(1);
        else
            (!Answers(file) || QFileInfo::exists(file) ? saved : moved) << file;
    const auto tell = [](Text what, const QStringList& which, MessageIcon icon) {
        if (!which.isEmpty())
            ModalMessageBox(nullptr, LangText(what) + QLatin1String("\n\n") + which.join(u'\n'),
                            icon);
    };
    tell(Text::SavedAtTheEnd, saved, MessageIcon::Information);
    tell(Text::SavedAndMoved, moved, MessageIcon::Information);
    tell(Text::FileNotSaved, lost, MessageIcon::Error);
    if (!m_signalled) // else nobody has seen it
        SavedWorkKey().DeleteValue(SavedWorkName);
}

void CApplication::SaveSettings() {
    m_preferences.Save();
    if (m_settings.Flush())
        return;
    m_room.Release();
    if (m_settings.Flush())
        return;
    const QString why = FormatSystemError(m_settings.FlushError());
    if (!m_signalled)
        return TellFailure(nullptr, LangText(Text::SettingsNotSaved), SettingsPath(), why);
    Logger().Error("The settings were not saved: %s", qUtf8Printable(why));
    if (QString files; SavedWorkKey().ReadString(SavedWorkName, files) == RegistryResult::Ok)
        LeaveNote(files);
}

/// What the operator can do something about, in plain words: there are no texts yet.
bool CApplication::CheckInstallation() {
    const QString texts = Paths::DeliveredFile(QStringLiteral("Pelvista.klg"));
    QString trouble;
    if (texts.isEmpty() || Paths::DeliveredFile(QStringLiteral("dgs.bin")).isEmpty())
        trouble = QStringLiteral("Some files are missing, Try reinstalling the application.");
    else if (!m_texts.Load(texts))
        trouble = QStringLiteral("Language support file is missing or corrupted");
    if (trouble.isEmpty())
        return true;
    ModalMessageBox(nullptr, trouble, MessageIcon::Error);
    return false;
}

void CApplication::TellAboutLostSettings() {
    if (const QString aside = m_settings.FileSetAside(); !aside.isEmpty())
        ModalMessageBox(nullptr, LangText(Text::SettingsNotRead).arg(aside));
}

void CApplication::AskAboutCrashReports() {
    const QString folder = m_external.dumpPath;
    if (!HasPendingCrashReports(folder))
        return;
    const int answer = ModalMessageBox(nullptr, LangText(Text::SaveDiagnosticsQuestion).arg(folder),
                                       MessageIcon::Error, MessageButtons::OkCancel,
                                       LangText(Text::UnexpectedError));
    SettleCrashReports(folder, answer == IDOK);
}
