#include "setup/devices/pulser_alarm.h"

#include "foundation/language.h"
#include "model/channel/pulrec.h"
#include "ui/screen_tools.h"

#include <utility>

void PulserAlarm::Take(bool on, const std::vector<CPulrec*>& channels, QWidget& screen) {
    if (on)
        for (CPulrec* channel : channels)
            channel->ResetPulseSettings();
    if (!std::exchange(m_on, on) && on)
        TellDeviceNewsSoon(screen, LangText(Text::PulserAlarmReset), MessageIcon::Warning);
}

QString PulserAlarm::Message() const {
    return m_on ? LangText(Text::PulserAlarm) : QString();
}
