#pragma once

#include <QString>

#include <vector>

class CPulrec;
class QWidget;

/// What every screen that fires the pulser does about its alarm (MessageId::Alarm).
class PulserAlarm {
public:
    /// The channels' pulses are made safe at once. The warning comes once for each alarm, when the
    /// link has gone on, in front of the screen's dialogs.
    void Take(bool on, const std::vector<CPulrec*>& channels, QWidget& screen);
    /// What blinks in the screen's A-scans; empty without an alarm.
    QString Message() const;

private:
    bool m_on = false;
};
