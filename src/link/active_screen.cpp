#include "link/active_screen.h"

#include "link/devices/alarm_output.h"
#include "link/instrument_connection.h"
#include "model/channel/channel_list.h"

/// The latest is in force.
static std::vector<const ActiveScreenScope*> activeScreenScopes;

/// The alarm output follows the channels of these entries, and no others.
static void FeedAlarmOutput(const std::vector<int>& entries) {
    ChannelsSettingsManager* channels = ChannelList();
    for (int n = 1; channels && AlarmOutput() && n <= channels->Count(); ++n) {
        CPulrec* channel = channels->GetChannelSettings(n);
        if (!channel)
            continue;
        if (channel->Alerter)
            channel->Alerter->SetState(false, false);
        channel->Alerter = std::ranges::count(entries, n) ? &AlarmOutput()->Input(n) : nullptr;
    }
}

ActiveScreenScope::ActiveScreenScope(TargetRef screen, std::vector<int> entries)
    : m_screen(std::move(screen)), m_entries(std::move(entries)) {
    activeScreenScopes.push_back(this);
    ActivateEntries();
    if (CInstrumentConnection* connection = InstrumentConnection())
        connection->SetActiveScreen(m_screen);
}

ActiveScreenScope::~ActiveScreenScope() {
    std::erase(activeScreenScopes, this);
    if (!m_entries.empty()) {
        FeedAlarmOutput({});
        for (const ActiveScreenScope* scope : activeScreenScopes)
            scope->ActivateEntries();
    }
    if (CInstrumentConnection* connection = InstrumentConnection())
        connection->SetActiveScreen(
            activeScreenScopes.empty() ? TargetRef() : activeScreenScopes.back()->m_screen);
}

void ActiveScreenScope::ActivateEntries() const {
    ChannelsSettingsManager* channels = ChannelList();
    if (!channels || m_entries.empty())
        return;
    channels->DeactivateAll();
    FeedAlarmOutput(m_entries);
    for (const int n : m_entries)
        if (CChannelSettingsEntry* entry = channels->GetChannel(n))
            entry->Active = true;
}
