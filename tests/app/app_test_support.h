#pragma once

#include "foundation/current.h"
#include "foundation/language.h"
#include "model/channel/channel_list.h"
#include "model/preferences.h"
#include "platform/paths.h"
#include "platform/settings_store.h"
#include "ui/theme.h"

#include <QApplication>
#include <QMessageBox>
#include <QTimer>

/// The process-wide objects that screens count on, with settings that nobody keeps.
struct AppHouse {
    AppHouse() {
        texts.Load(Paths::DeliveredFile(QStringLiteral("Pelvista.klg")));
        channels.Allocate(1, ChannelKind::Live);
    }
    SettingsStore settings;
    Provide<SettingsStore> provideSettings{settings};
    CAppPreferences preferences;
    Provide<CAppPreferences> providePreferences{preferences};
    CLDBReader texts;
    Provide<CLDBReader> provideTexts{texts};
    ChannelsSettingsManager channels;
    Provide<ChannelsSettingsManager> provideChannels{channels};
};

/// Answers the message boxes that come up while it lives, and keeps what they said.
class BoxReader : public QTimer {
public:
    BoxReader() {
        callOnTimeout([this] {
            if (auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
                Texts << box->text();
                box->buttons().first()->click();
            }
        });
        start(5);
    }
    QStringList Texts;
};
