#include "views/scan/instrument_watch.h"

#include "foundation/language.h"
#include "ui/message_box.h"
#include "ui/screen.h"
#include "ui/unsaved_work.h"

#include <QTimer>

InstrumentWatch::InstrumentWatch(QWidget& screen) : m_screen(screen) {
    m_listening.emplace(static_cast<MessageTarget*>(this));
}

intptr_t InstrumentWatch::OnMessage(const Message& message) {
    if (message.id == MessageId::InstrumentReady) {
        m_listening.reset();
        BeforeLoss(&m_screen, [this] { LeaveScreen(&m_screen, StageResult::Back); });
    } else if (message.id == MessageId::CalibrationNotStored) {
        m_listening.reset();
        QTimer::singleShot(0, &m_screen, [screen = &m_screen] {
            ModalMessageBox(screen, LangText(Text::CalibrationNotWritten), MessageIcon::Error);
            BeforeLoss(screen, [screen] { LeaveScreen(screen, StageResult::ToMainMenu); });
        });
    }
    return 0;
}
