#include "views/scan/instrument_watch.h"

#include "ui/screen.h"
#include "ui/unsaved_work.h"

InstrumentWatch::InstrumentWatch(QWidget& screen) : m_screen(screen) {
    m_listening.emplace(static_cast<MessageTarget*>(this));
}

intptr_t InstrumentWatch::OnMessage(const Message& message) {
    if (message.id == MessageId::InstrumentReady) {
        m_listening.reset();
        BeforeLoss(&m_screen, [this] { LeaveScreen(&m_screen, StageResult::Back); });
    }
    return 0;
}
