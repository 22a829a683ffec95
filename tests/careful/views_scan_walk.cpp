#include "careful/views_scan_walk.h"

#include "support/plate_views.h"

std::span<const Habit> ViewsScanWalk::Habits() {
    static const Habit habits[] = {
        {"scan", 8, {}},       {"move", 30, {10, 20, 40, 60, -15}},
        {"end", 3, {}},        {"save", 10, {}},
        {"open", 12, {}},      {"logic", 3, {0, 1, 2, 3}},
        {"Gain", 1, {26, 30}}, OpensSettings(),
    };
    return habits;
}

ViewsScanWalk::ViewsScanWalk(const LiveCase& live)
    : StripsWalk("multi-A-scan", live, MultiAScanFormat) {
    m_probeOffsets = {0, 0, 0};
    m_placeInColumn = 0.25; // some hardware goes to the nearest column, some to the one before
    m_desk.House.channels.GetChannel(2)->Active = false;
    StorePlateViews();
    StripsDesk::Choices("MultiAScan").WriteInt("IsTimeMode", 0);
}

/// Before a scan the wide one, which the views follow in all that isn't their own.
std::vector<CPulrec*> ViewsScanWalk::Channels() {
    if (!m_desk.Screen)
        return {&GetActivePulrec()};
    std::vector<CPulrec*> views;
    for (const Strip& strip : m_desk.Screen->Inspection().Strips)
        views.push_back(&strip.Settings());
    return views;
}

QString ViewsScanWalk::NameOf(int file) const {
    return QString::asprintf("MA%06d.lmai", file);
}

void ViewsScanWalk::SetUpForKind() {
    ViewGateA(false);
    StorePlateViews();
}
