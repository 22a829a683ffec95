#pragma once

#include "foundation/current.h"
#include "foundation/language.h"
#include "link/instrument_connection.h"
#include "link/instrument_startup.h"
#include "model/channel/channel_list.h"
#include "model/preferences.h"
#include "platform/paths.h"
#include "platform/settings_store.h"
#include "support/box_reader.h"
#include "ui/theme.h"

#include <QApplication>
#include <QTimer>

/// The process-wide objects that screens count on, with settings that nobody keeps.
struct AppHouse {
    AppHouse() {
        texts.Load(Paths::DeliveredFile(QStringLiteral("Pelvista.klg")));
        channels.Allocate(FewestChannelEntries, ChannelKind::Live);
    }
    SettingsStore settings;
    Provide<SettingsStore> provideSettings{settings};
    CAppPreferences preferences;
    Provide<CAppPreferences> providePreferences{preferences};
    CLDBReader texts;
    Provide<CLDBReader> provideTexts{texts};
    ChannelsSettingsManager channels;
    Provide<ChannelsSettingsManager> provideChannels{channels};
    SearchRange range; ///< no search leaves the test
    Provide<SearchRange> provideRange{range};
    CInstrumentConnection connection;
    CInstrumentStartup startup{connection};
};
