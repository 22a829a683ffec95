#pragma once

#include "link/motor_client.h"
#include "ui/notice_box.h"

#include <QPointer>

/// Where the motor-control client reaches the operator, whichever screen is open: its keys, its
/// question, and what becomes of it. The boxes block nothing; link and client go on behind them.
class MotorClientDesk : public QObject {
public:
    explicit MotorClientDesk(CMotorClient& client);

private:
    void Tell(Notice notice);
    void Ask();

    CMotorClient& m_client;
    QPointer<CNoticeBox> m_notice, m_question;
};
