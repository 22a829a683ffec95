#include "link/active_screen.h"

#include "link/instrument_connection.h"
#include "model/channel/channel_list.h"

/// The latest is in force.
static std::vector<const ActiveScreenScope*> activeScreenScopes;

ActiveScreenScope::ActiveScreenScope(TargetRef screen, std::vector<int> entries)
    : m_screen(std::move(screen)), m_entries(std::move(entries)) {
    activeScreenScopes.push_back(this);
    ActivateEntries();
    if (CInstrumentConnection* connection = InstrumentConnection())
        connection->SetActiveScreen(m_screen);
}

ActiveScreenScope::~ActiveScreenScope() {
    std::erase(activeScreenScopes, this);
    if (!m_entries.empty())
        for (const ActiveScreenScope* scope : activeScreenScopes)
            scope->ActivateEntries();
    if (CInstrumentConnection* connection = InstrumentConnection())
        connection->SetActiveScreen(
            activeScreenScopes.empty() ? TargetRef() : activeScreenScopes.back()->m_screen);
}

void ActiveScreenScope::ActivateEntries() const {
    ChannelsSettingsManager* channels = ChannelList();
    if (!channels || m_entries.empty())
        return;
    channels->DeactivateAll();
    for (const int n : m_entries)
        if (CChannelSettingsEntry* entry = channels->GetChannel(n))
            entry->Active = true;
    if (const CChannelSettingsEntry* first = channels->GetChannel(m_entries.front()))
        InstrumentLink().SetTargetChannel(first->Channel);
}
