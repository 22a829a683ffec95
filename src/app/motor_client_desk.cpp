#include "app/motor_client_desk.h"

#include "app/screens.h"
#include "foundation/language.h"
#include "foundation/logger.h"
#include "ui/modal.h"
#include "ui/modeless_notice.h"

static QWidget* WindowInFront() {
    QWidget* screen = NavigationScreen();
    return screen ? FrontDialogOf(screen) : nullptr;
}

static void PressForClient(int key) {
    const QWidget* window = WindowInFront();
    if (!window || !window->isEnabled() || IsBlocked(window))
        return;
    // A dialog that takes no keys keeps them from the screen below it all the same.
    const TargetRef target = KeyTargetOf(window);
    if (window == NavigationScreen() || target != TargetRef(NavigationScreen()))
        Post(target, {MessageId::InstrumentKey, key});
}

MotorClientDesk::MotorClientDesk(CMotorClient& client) : m_client(client) {
    connect(&client, &CMotorClient::Silent, this,
            [this] { Tell({.Text = LangText(Text::MotorProgramSilent)}); });
    connect(&client, &CMotorClient::Ended, this, [this] {
        delete m_question;
        Tell({.Text = LangText(Text::MotorProgramEnded)});
    });
    connect(&client, &CMotorClient::NotStarted, this,
            [this](const QString& program, const QString& why) {
                Tell({.Text = LangText(Text::MotorProgramNotStarted),
                      .Path = program,
                      .Reason = why,
                      .Icon = MessageIcon::Error});
            });
    connect(&client, &CMotorClient::Ready, this, [this] { delete m_notice; });
    connect(&client, &CMotorClient::Asked, this, &MotorClientDesk::Ask);
    connect(&client, &CMotorClient::KeyPressed, this, PressForClient);
    connect(&client, &CMotorClient::FrontWanted, this, [] {
        if (QWidget* window = WindowInFront()) {
            window->raise();
            window->activateWindow();
        }
    });
}

void MotorClientDesk::Tell(Notice notice) {
    delete m_notice;
    m_notice = TellDeviceNews(NavigationScreen(), std::move(notice));
}

/// It comes unasked: an Enter that was meant for something else must not move the scanner.
void MotorClientDesk::Ask() {
    delete m_question;
    m_question = ShowModelessNotice(
        NavigationScreen(), {.Text = LangText(Text::MotorProgramQuestion),
                             .Buttons = {{IDYES, LangText(Text::Yes)}, {IDNO, LangText(Text::No)}},
                             .Default = 1});
    connect(m_question, &QDialog::finished, this, [this](int answer) {
        if (answer == IDYES)
            m_client.SendMotorCode(MotorCode::Confirmed);
    });
}
