#include "views/scan/instrument_watch.h"

#include "ui/file_work.h"
#include "ui/screen.h"

#include <QTimer>

InstrumentWatch::InstrumentWatch(QWidget& screen) : m_screen(screen) {
    m_listening.emplace(static_cast<MessageTarget*>(this));
}

intptr_t InstrumentWatch::OnMessage(const Message& message) {
    // One that names a file answers a calibration of before.
    if (message.id == MessageId::InstrumentReady && message.code == 0) {
        m_listening.reset();
        ReturnWhenFree();
    }
    return 0;
}

void InstrumentWatch::ReturnWhenFree() {
    constexpr int LookAgain = 100; // ms
    if (IsBusy(&m_screen))
        QTimer::singleShot(LookAgain, &m_screen, [this] { ReturnWhenFree(); });
    else
        BeforeLoss(&m_screen, [this] { LeaveScreen(&m_screen, StageResult::Back); });
}
